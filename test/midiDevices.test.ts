import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { tell } from "../src/core/messages.ts";
import type { MidiDeviceEntry } from "../src/core/project/projectModel.ts";
import { moveBoundary } from "../src/core/sections/sectionEditing.ts";
import { applySectionEdit } from "../src/core/sections/sectionedSong.ts";
import { readAlsXml } from "../src/live-set/setFile.ts";
import { findTagBlock, findTagBlocks, readAttrValue } from "../src/live-set/tagBlocks.ts";
import { collectTopLevelTracks, parseTrackId, readTrackGroupId } from "../src/live-set/tracks.ts";
import type { SetlistSong } from "../src/planning/setlist/setlistSong.ts";
import { exportShow, importFolder, readFileNames } from "../tools/show/show.ts";
import { noise, Tape } from "./makeAudio.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const amp: MidiDeviceEntry = {
	id: "amp",
	name: "Amp & Co",
	port: " Cortex ",
	channel: 3,
	profileId: "quad_cortex",
};
const synth: MidiDeviceEntry = {
	id: "synth",
	name: "Synth",
	port: "",
	channel: 1,
	profileId: "fractal",
	cc: 20,
};

/** Two songs at 120 BPM. The second begins two bars before the first has ended. */
function importSongs(folder: string): SetlistSong[] {
	for (const name of ["1 Opener/Drums_120bpm.wav", "2 Closer/Bass_120bpm.wav"]) {
		const path = join(folder, name);
		mkdirSync(dirname(path), { recursive: true });
		writeFileSync(path, new Tape(32, 8000).add(noise(0.2)).toWav());
	}
	const songs = importFolder(folder);
	songs.forEach(readFileNames);
	for (const song of songs) {
		song.sections = ["Verse", "Chorus"].map((name, index) => {
			return { name, startSeconds: index * 16, endSeconds: index * 16 + 16, confidence: 0.3 };
		});
	}
	return songs;
}

/** The clips of each track in the group of MIDI devices: what is sent, and where. */
function readDeviceTracks(alsPath: string) {
	const tracks = collectTopLevelTracks(readAlsXml(alsPath));
	const group = tracks.find(({ name }) => name === "MIDI DEVICES");
	if (!group) return null;
	const members = tracks.filter(({ xml }) => readTrackGroupId(xml) === parseTrackId(group.xml, "GroupTrack"));
	return members.map(({ name, xml }) => {
		const output = findTagBlock(xml, "MidiOutputRouting")?.content ?? "";
		const clips = Array.from(findTagBlocks(xml, "MidiClip"), ({ content }) => {
			const [start, end, section] = ["CurrentStart", "CurrentEnd", "Name"].map((part) =>
				readAttrValue(content, part),
			);
			const controller = `<ControllerTargets\\.(\\d+) Id="${readAttrValue(content, "PointeeId")}"`;
			const cc = Number(new RegExp(controller).exec(xml)?.[1]) - 2;
			return `${start}–${end} ${section}: CC ${cc} = ${readAttrValue(content, "FloatEvent")}`;
		});
		const [target, channel] = ["Target", "LowerDisplayString"].map((part) => readAttrValue(output, part));
		return { name, output: `${target} ${channel}`, clips };
	});
}

test("every device gets at each section the scene that was chosen for it", () => {
	const folder = temporaryFolder(onTestFinished);
	const songs = importSongs(join(folder, "Stems"));
	const [opener, closer] = songs;
	if (!opener || !closer) throw new Error("The import lost a song.");
	opener.midiScenes = { amp: { "0.0": 1, "16.0": 7 }, synth: { "0.0": 11, "16.0": 2 } };
	closer.midiScenes = { amp: { "16.0": 4 } };
	closer.placementGapBars = -2;
	const grid = { bpm: 120, meterBeats: 4, durationSeconds: 32 };
	Object.assign(closer, applySectionEdit(closer, moveBoundary(closer.sections ?? [], 1, 20, grid)).after);

	const show = { parentFolder: folder, name: "Tour", songs, useAudioEngine: false };
	const midiDevices = [amp, { ...amp, id: "new", name: "" }, synth];
	const settings = { midiEnabled: true, midiDevices };
	const released = exportShow({ ...show, settings, withMidiDevices: true });
	expect(released.warnings).toContainEqual(tell("midi_device_unnamed", { number: 2 }));
	expect(readDeviceTracks(released.targetAlsPath ?? "")).toEqual([
		{
			name: "Amp &amp; Co",
			output: "MidiOut/External.Dev:Cortex/2 Ch. 3",
			clips: [
				"8–40 Verse: CC 43 = 1",
				"40–64 Chorus: CC 43 = 7",
				"64–104 Verse: CC 43 = 0",
				"104–128 Chorus: CC 43 = 4",
			],
		},
		{
			name: "Synth",
			output: "MidiOut/None ",
			// Its first scene stands for the one that it does not have.
			clips: [
				"8–40 Verse: CC 20 = 0",
				"40–64 Chorus: CC 20 = 2",
				"64–104 Verse: CC 20 = 0",
				"104–128 Chorus: CC 20 = 0",
			],
		},
	]);

	const { targetAlsPath } = exportShow({ ...show, settings, withMidiDevices: false });
	expect(readDeviceTracks(targetAlsPath ?? "")).toBeNull();

	// Somebody has changed the project's file by hand
	const damaged = { midiEnabled: true, midiDevices: [JSON.parse('{ "id": "amp", "name": "Amp" }')] };
	const { buildStatus, warnings } = exportShow({ ...show, settings: damaged, withMidiDevices: true });
	expect(buildStatus).toBe("generated_with_real_als");
	expect(warnings.map(({ code }) => code)).toContain("midi_devices_missing");
});
