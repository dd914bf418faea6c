import { buildMidiControlPlan } from "../../compiler/clips/sectionControlPlan.ts";
import { errorMessage } from "../../core/errorMessage.ts";
import { type Message, tell } from "../../core/messages.ts";
import { createIdAllocator, nextPointeeIdEdits } from "../../live-set/ids.ts";
import { fitPartsToSet } from "../../live-set/live11.ts";
import type { OpenSets } from "../../live-set/openSets.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import { countDanglingPointeeRefs, validateDeviceTrackHost } from "../../writers/midiDevices/hostCheck.ts";
import { resolveSectionControl } from "../../writers/midiDevices/profiles.ts";
import { planSceneClipsForDevice } from "../../writers/midiDevices/sceneClips.ts";
import {
	type MidiDeviceTrack,
	portRouting,
	writeMidiDeviceTracks,
} from "../../writers/midiDevices/tracks.ts";
import type { SetToComplete } from "./lastSteps.ts";

export type MidiDevicesReport =
	| { applied: true; deviceCount: number; clipCount: number }
	| { applied: false; reason: "disabled" | "no_devices" }
	| { applied: false; error: string };

/** Gives a set the tracks that change the scenes of its project's MIDI devices. A failure leaves the set as it is. */
export function addMidiDevices(
	request: SetToComplete,
	sets: OpenSets,
): { midiDevices: MidiDevicesReport; warnings: Message[] } {
	const { midiEnabled, midiDevices: devices = [] } = request.project.buildSettings;
	if (!midiEnabled) return { midiDevices: { applied: false, reason: "disabled" }, warnings: [] };
	const warnings = devices.flatMap(({ name }, index) =>
		name.trim() ? [] : [tell("midi_device_unnamed", { number: index + 1 })],
	);
	try {
		return { midiDevices: applyMidiDeviceTracksToAls(request, sets), warnings };
	} catch (error) {
		const text = errorMessage(error);
		const failure = tell("midi_devices_missing", { error: text });
		return { midiDevices: { applied: false, error: text }, warnings: [failure] };
	}
}

function applyMidiDeviceTracksToAls(request: SetToComplete, sets: OpenSets): MidiDevicesReport {
	const { workingAlsPath } = request;
	const devices = buildMidiDeviceConfigs(request);
	if (devices.length === 0) return { applied: false, reason: "no_devices" };

	const { xml, tracks } = sets.read(workingAlsPath);
	const allocId = createIdAllocator(xml);
	const edits = writeMidiDeviceTracks(tracks, devices, allocId);
	const written = applyEdits(xml, [...edits, ...nextPointeeIdEdits(xml, allocId.peekNext())]);
	const { problems } = validateDeviceTrackHost(written, countDanglingPointeeRefs(xml));
	if (problems.length > 0) throw new Error(`Live would refuse the set: ${problems.join(", ")}`);
	sets.write(workingAlsPath, fitPartsToSet(written));
	const clips = devices.flatMap(({ sceneClips }) => sceneClips);
	return { applied: true, deviceCount: devices.length, clipCount: clips.length };
}

function buildMidiDeviceConfigs({ project, show }: SetToComplete): MidiDeviceTrack[] {
	const { generatedClips: sectionClips } = buildMidiControlPlan(show, project.buildSettings);
	const sections = { show, sectionClips, songs: project.setlist.songs };
	return (project.buildSettings.midiDevices ?? [])
		.filter(({ name }) => name.trim())
		.map((device) => ({
			name: device.name,
			output: portRouting(device.port, device.channel),
			cc: resolveSectionControl(device).cc,
			sceneClips: planSceneClipsForDevice(device, sections),
		}));
}
