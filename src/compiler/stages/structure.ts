/*
 * Derives a show's set from the text of a reference set by running a fixed list of steps for the
 * named stage. Each step takes the whole text and returns new text with its part of the report,
 * and compileStructure chains them and merges the parts. Positions found in one text are not valid
 * in the next, so each step searches again in what it was given. Most removals go through
 * removeElements, which counts what it takes out.
 */
import { routeTracks } from "../../live-set/outputRouting.ts";
import {
	findTagBlock,
	findTagBlocks,
	stripSelfClosing,
	stripTagBlocks,
	type TagBlock,
	writeAttrValue,
} from "../../live-set/tagBlocks.ts";
import { applyEdits, type TextEdit } from "../../live-set/textEdits.ts";
import { collectTopLevelTracks, playArrangement, readTrackGroupId } from "../../live-set/tracks.ts";
import { resetClipTimeSignatures } from "../automation/automationCleanup.ts";
import { LIVE_VOLUME_MIN } from "../automation/stemFaderMutePlan.ts";
import type { CompileOptions, EditedSet } from "../compileStage.ts";
import { FORBIDDEN_DEVICE_TAGS, removeGroupAndChildrenByName } from "../structure.ts";

/** Each works on the text that the one before it left. */
type Step = (xml: string, options: CompileOptions) => EditedSet;

/** The names that stand beside a target are labels only. */
const PLAIN_ROUTINGS = new Map([
	["AudioInputRouting", "AudioIn/None"],
	["AudioOutputRouting", "AudioOut/Main"],
	["MidiInputRouting", "MidiIn/External.All/-1"],
	["MidiOutputRouting", "MidiOut/None"],
]);

/**
 * These consts can name functions that stand further down because function declarations are
 * hoisted.
 */
const CLEANING: readonly Step[] = [removeDevices, removeEnvelopes, removeSoundcheck, removeTiming];

/**
 * Repairing leaves out removeExamples, so clips and locators stay in a repaired set.
 */
const STEPS: ReadonlyMap<string, readonly Step[]> = new Map([
	["structure_clone", [removeExamples]],
	["structure_clean", [removeExamples, ...CLEANING, routeOutputs]],
	["structure_repair", [...CLEANING, resetRouting]],
]);

/**
 * Makes the show's set from the reference set: its groups, tracks, routing and mixer stay, its own content
 * goes. Under any other name the set is taken over as it is.
 */
export function compileStructure(stage: string, reference: string, options: CompileOptions): EditedSet {
	let set: EditedSet = { xml: reference, report: {} };
	// An unknown stage has no steps, so the reference text comes back unchanged with an empty
	// report.
	for (const step of STEPS.get(stage) ?? []) {
		const { xml, report } = step(set.xml, options);
		// If two steps report the same field, the later one wins.
		set = { xml, report: { ...set.report, ...report } };
	}
	return set;
}

/**
 * Audio clips, MIDI clips and locators are removed in separate calls only to get a count for each.
 * The arrangement edits are computed last, on the text without them, because they hold positions
 * in exactly that text.
 */
function removeExamples(xml: string): EditedSet {
	const audioClips = removeElements(xml, ["AudioClip"]);
	const midiClips = removeElements(audioClips.xml, ["MidiClip"]);
	const locators = removeElements(midiClips.xml, ["Locator"]);
	return {
		xml: applyEdits(locators.xml, playArrangement(locators.xml)),
		report: {
			removedExampleAudioClipCount: audioClips.removed,
			removedExampleMidiClipCount: midiClips.removed,
			removedExampleLocatorCount: locators.removed,
		},
	};
}

function removeDevices(xml: string): EditedSet {
	// Relies on the plugin tag being first in the list. Plugins are then removed before the racks
	// around them and counted on their own: a rack holding one plugin, with a reverb beside it,
	// gives 1 plugin and 2 native devices.
	const [pluginTag = "", ...nativeTags] = FORBIDDEN_DEVICE_TAGS;
	const plugins = removeElements(xml, [pluginTag]);
	const nativeDevices = removeElements(plugins.xml, nativeTags);
	return {
		xml: nativeDevices.xml,
		report: {
			removedDeviceCount: plugins.removed + nativeDevices.removed,
			removedPluginDeviceCount: plugins.removed,
			removedNativeEffectDeviceCount: nativeDevices.removed,
		},
	};
}

function removeEnvelopes(xml: string): EditedSet {
	const envelopes = removeElements(xml, ["AutomationEnvelope"]);
	return { xml: envelopes.xml, report: { removedAutomationEnvelopeCount: envelopes.removed } };
}

function removeSoundcheck(xml: string, { mvpMode = false }: CompileOptions): EditedSet {
	// Without mvpMode the group stays, and the report has no soundcheck fields at all.
	if (!mvpMode) return { xml, report: {} };
	const soundcheck = removeGroupAndChildrenByName(xml, "SOUNDCHECK");
	return {
		xml: soundcheck.xml,
		report: {
			removedSoundcheckGroup: soundcheck.removedGroup,
			removedSoundcheckTrackCount: soundcheck.removedCount,
		},
	};
}

function removeTiming(xml: string): EditedSet {
	const { xml: cleared, ...counts } = resetClipTimeSignatures(xml);
	return { xml: cleared, report: { ...counts, insertedProjectTimeSignatureCount: 1 } };
}

/** By the project's choice; all other tracks keep the reference set's routing. */
function routeOutputs(xml: string, { outputs = new Map() }: CompileOptions): EditedSet {
	return { xml: routeTracks(xml, collectTopLevelTracks(xml), outputs), report: {} };
}

/** Nothing is left out: Live refuses tracks without their routings and sends. */
function resetRouting(xml: string): EditedSet {
	// External devices go first, so that the track positions below are taken from the text that is
	// edited at the end.
	const devices = removeElements(xml, ["ExternalAudioEffectDevice", "ExternalInstrumentDevice"]);
	const routings: TextEdit[] = [];
	const sends: TextEdit[] = [];
	for (const { xml: track, start: offset } of collectTopLevelTracks(devices.xml)) {
		// A track without a group id is treated like one with -1, which means that it is in no
		// group.
		const isInGroup = (readTrackGroupId(track) ?? -1) !== -1;
		for (const [name, plainTarget] of PLAIN_ROUTINGS) {
			const routing = findTagBlock(track, name);
			// Group membership changes only the audio output; the other three routings get their
			// plain target in any case.
			const target = isInGroup && name === "AudioOutputRouting" ? "AudioOut/GroupTrack" : plainTarget;
			// A routing that the track does not have is skipped, not added.
			if (routing) {
				routings.push(replaceBlock(routing, offset, writeAttrValue(routing.content, "Target", target)));
			}
		}
		// Sends are kept and turned down to the lowest volume.
		for (const send of findTagBlocks(track, "TrackSendHolder")) {
			sends.push(replaceBlock(send, offset, writeAttrValue(send.content, "Manual", LIVE_VOLUME_MIN)));
		}
	}
	// Removed external devices count as routings here, and the total of invalid references adds
	// the sends to them.
	const resetRoutingCount = devices.removed + routings.length;
	return {
		xml: applyEdits(devices.xml, [...routings, ...sends]),
		report: {
			resetRoutingCount,
			resetSendCount: sends.length,
			removedInvalidReferenceCount: resetRoutingCount + sends.length,
		},
	};
}

/**
 * Blocks are found inside a track's own text, while edits need positions in the whole set. In a
 * track that starts at 500, a block from 40 to 90 becomes an edit from 540 to 590.
 */
function replaceBlock({ start, end }: TagBlock, offset: number, text: string): TextEdit {
	return { start: offset + start, end: offset + end, text };
}

/** One name after the other, so that a device in a rack counts on its own when its name comes first. */
function removeElements(xml: string, names: readonly string[]): { xml: string; removed: number } {
	let remaining = xml;
	let removed = 0;
	for (const name of names) {
		// Elements with a closing tag go first, with all that is in them, then the self-closing
		// ones. A device inside a removed element is not counted if its own name comes later in
		// the list.
		const blocks = stripTagBlocks(remaining, name);
		const tags = stripSelfClosing(blocks.xml, name);
		remaining = tags.xml;
		removed += blocks.removed + tags.removed;
	}
	return { xml: remaining, removed };
}
