import { fitTrack } from "../../live-set/fitTrack.ts";
import type { IdSource } from "../../live-set/ids.ts";
import { describeOutput, type OutputRouting, outputEdits } from "../../live-set/outputRouting.ts";
import { readAttrInt } from "../../live-set/tagBlocks.ts";
import { applyEdits, cutsOf, type TextEdit } from "../../live-set/textEdits.ts";
import { findTrackByName, parseTrackId, readTrackGroupId, type TrackEntry } from "../../live-set/tracks.ts";
import { buildMidiClipXml } from "../clips/midiClipXml.ts";
import { appendClips } from "../clips/trackClips.ts";
import { readDonor } from "../donors.ts";
import { setValues } from "../donorValues.ts";
import { controllerIndexForCc } from "./profiles.ts";
import type { SceneClip } from "./sceneClips.ts";

export interface MidiDeviceTrack {
	name: string;
	output: OutputRouting;
	/** The controller whose value is the scene. */
	cc: number;
	sceneClips: readonly SceneClip[];
}

const DEVICE_GROUP = "MIDI DEVICES";
const TOP_LEVEL = -1;

/** The devices stand between the tracks that steer the show and those that play it. */
const STEM_GROUP = /BACKINGTRACKS|DRUMS|INSTRUMENTAL/i;

/** Where a track reaches its device. Without a port the user picks one in Live. */
export function portRouting(port: string, channel: number): OutputRouting {
	const name = port.trim();
	if (!name) return { target: "MidiOut/None", upper: "None", lower: "" };
	return { target: `MidiOut/External.Dev:${name}/${channel - 1}`, upper: name, lower: `Ch. ${channel}` };
}

/**
 * The edits that give a set a track for each device, in a group of their own. It takes the place of an earlier
 * group, whose tracks would send too. Throws when there is no place for it.
 */
export function writeMidiDeviceTracks(
	tracks: readonly TrackEntry[],
	devices: readonly MidiDeviceTrack[],
	allocId: IdSource,
): TextEdit[] {
	const oldGroup = findTrackByName(tracks, DEVICE_GROUP, "GroupTrack");
	const oldTracks = tracks.filter((track) =>
		[track, ...groupsAround(track, tracks)].some((group) => group === oldGroup),
	);
	const start = oldGroup?.start ?? findInsertIndex(tracks);
	if (start === undefined) throw new Error("The set has no tracks.");

	const group = buildMidiDeviceGroupXml(oldGroup && readTrackGroupId(oldGroup.xml), tracks, allocId);
	const groupId = parseTrackId(group, "GroupTrack") ?? TOP_LEVEL;
	const members = devices.map((device) => buildMidiDeviceTrackXml(device, groupId, tracks, allocId));
	return [{ start, end: start, text: [group, ...members].join("") }, ...cutsOf(oldTracks)];
}

/** The groups that a track lies in, from the inside out. Each comes before its members. */
function groupsAround(track: TrackEntry, tracks: readonly TrackEntry[]): TrackEntry[] {
	const groupId = readTrackGroupId(track.xml);
	const group = tracks.find(
		({ type, xml, start }) =>
			type === "GroupTrack" && start < track.start && parseTrackId(xml, type) === groupId,
	);
	return group ? [group, ...groupsAround(group, tracks)] : [];
}

/** Where there is room between two tracks, not inside a group. */
function findInsertIndex(tracks: readonly TrackEntry[]): number | undefined {
	const stems = tracks.find(({ type, name = "" }) => type === "GroupTrack" && STEM_GROUP.test(name));
	const next = stems
		? (groupsAround(stems, tracks).at(-1) ?? stems)
		: tracks.find(({ type }) => type === "ReturnTrack");
	return next?.start ?? tracks.at(-1)?.end;
}

function buildMidiDeviceGroupXml(
	parentId = TOP_LEVEL,
	tracks: readonly TrackEntry[],
	allocId: IdSource,
): string {
	const values = { EffectiveName: DEVICE_GROUP, UserName: DEVICE_GROUP, TrackGroupId: parentId };
	const xml = fitTrack(setValues(readDonor("midi_device_group_donor.xml"), values), tracks, allocId);
	const output = describeOutput(parentId === TOP_LEVEL ? "Main" : "Group");
	return applyEdits(xml, output ? outputEdits({ xml, start: 0 }, "AudioOutputRouting", output) : []);
}

function buildMidiDeviceTrackXml(
	{ name, output, cc, sceneClips }: MidiDeviceTrack,
	groupId: number,
	tracks: readonly TrackEntry[],
	allocId: IdSource,
): string {
	const values = { EffectiveName: name, UserName: name, TrackGroupId: groupId };
	const xml = fitTrack(setValues(readDonor("midi_device_track_donor.xml"), values), tracks, allocId);
	const controllerId = readAttrInt(xml, `ControllerTargets.${controllerIndexForCc(cc)}`, "Id");
	if (controllerId === undefined) throw new Error(`The donor of MIDI tracks has no controller ${cc}.`);
	const track = { xml, start: 0 };
	const clips = sceneClips.map((clip) => buildMidiCcClipXml(clip, controllerId, allocId));
	const edits = [outputEdits(track, "MidiOutputRouting", output), appendClips(track, clips) ?? []];
	return applyEdits(xml, edits.flat());
}

function buildMidiCcClipXml({ scene, ...clip }: SceneClip, controllerId: number, allocId: IdSource): string {
	return buildMidiClipXml({ ...clip, notes: [] }, allocId).replace(
		"<Envelopes />",
		`<Envelopes><ClipEnvelope Id="0"><EnvelopeTarget><PointeeId Value="${controllerId}" /></EnvelopeTarget>` +
			`<Automation><Events><FloatEvent Id="0" Time="-63072000" Value="${scene}" />` +
			`<FloatEvent Id="1" Time="0" Value="${scene}" /></Events><AutomationTransformViewState>` +
			'<IsTransformPending Value="false" /><TimeAndValueTransforms /></AutomationTransformViewState></Automation>' +
			'<LoopSlot><Value /></LoopSlot><ScrollerTimePreserver><LeftTime Value="0" /><RightTime Value="0" />' +
			"</ScrollerTimePreserver></ClipEnvelope></Envelopes>",
	);
}
