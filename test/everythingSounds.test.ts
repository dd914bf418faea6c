import { spawnSync } from "node:child_process";
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { type Message, wordMessage } from "../src/core/messages.ts";
import { readAlsXml } from "../src/live-set/setFile.ts";
import { findTagBlock, readAttrValue } from "../src/live-set/tagBlocks.ts";
import { collectTopLevelTracks, findTrackByName, type TrackEntry } from "../src/live-set/tracks.ts";
import type { SetlistSong } from "../src/planning/setlist/setlistSong.ts";
import { findStemsLeftOut } from "../src/planning/setlist/stemsLeftOut.ts";
import {
	applyTemplateRoutingUpdate,
	createDefaultTemplateRoutingConfig,
} from "../src/templates/templateRoutingConfig.ts";
import { analyseSong, exportShow, importFolder, readFileNames } from "../tools/show/show.ts";
import { noise, Tape } from "./makeAudio.ts";
import { findMissingSamples, readShow } from "./readShow.ts";
import { readAutomation } from "./setAutomation.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const PACK = `
import sys, soundfile
for path in sys.argv[1:]:
    audio, rate = soundfile.read(path)
    soundfile.write(path.replace(".wav", ".mp3"), audio, rate)
`;

/** Eight drum files, a full mix, a click of the song's own, one song of MP3 files, an overlap, a lost stem. */
function makeStems(folder: string): SetlistSong[] {
	const write = (name: string, seconds: number) => {
		const path = join(folder, name);
		mkdirSync(dirname(path), { recursive: true });
		writeFileSync(path, new Tape(seconds, 8000).add(noise(0.2)).toWav());
		return path;
	};
	const drums = ["Crash", "Hat", "Kick", "Ride", "Shaker", "Snare", "Tambourine", "Toms"];
	for (const name of [...drums, "Full Mix", "Bass"]) write(`1 Opener/${name}_120bpm.wav`, 20);
	write("2 Middle/Keys_120bpm.wav", 20);
	write("2 Middle/Lead Vocals_120bpm.wav", 20);
	const packed = ["Guitar", "Bass"].map((name) => write(`3 Closer/${name}_90bpm.wav`, 12));
	spawnSync("python3", ["-c", PACK, ...packed]);
	for (const path of packed) rmSync(path);
	return importFolder(folder);
}

test("of a show that holds everything, everything sounds once, where the user said, or is named", async () => {
	const folder = temporaryFolder(onTestFinished);
	const songs = makeStems(join(folder, "Stems"));
	const [opener, middle, closer] = songs;
	if (!opener || !middle || !closer) throw new Error("The import lost a song.");
	for (const song of [opener, middle]) readFileNames(song);
	expect(closer.durationSeconds).toBe(0);
	await analyseSong(closer);
	Object.assign(closer, { bpm: 90, bpmSource: "user", sections: [] });
	const click = { id: "own", fileName: "Click.wav", role: "Click", path: join(folder, "Click.wav") };
	writeFileSync(click.path, new Tape(25, 8000).add(noise(0.2)).toWav());
	middle.stems.push(click);
	middle.placementGapBars = -2;
	closer.placementGapBars = 0;
	const routing = createDefaultTemplateRoutingConfig();
	const redirected = new Map([
		["1/2 BUS DRUMS", "9/10"],
		["11 CLICK", "3"],
		["8 LTC TIMECODE", "No Output"],
		["12 CUE", "Custom"],
	]);
	const redirect = <Track extends { name: string; output: string }>(track: Track) => {
		return { ...track, output: redirected.get(track.name) ?? track.output };
	};
	const { busTracks, technicalTracks } = routing;
	const routingConfig = applyTemplateRoutingUpdate(routing, {
		busTracks: busTracks.map(redirect),
		technicalTracks: technicalTracks.map(redirect),
	});
	const named = songs.flatMap(findStemsLeftOut);
	rmSync(join(folder, "Stems/2 Middle/Keys_120bpm.wav"));

	const show = { parentFolder: folder, name: "Tour", songs, routingConfig, useAudioEngine: false };
	const { targetAlsPath, blockers, warnings } = exportShow(show);
	const alsPath = targetAlsPath ?? expect.fail("no set");
	const inWords = (messages: Message[]) => new Set(messages.map((message) => wordMessage(message, "en")));
	const withoutLane = ["Shaker", "Tambourine", "Toms"].map(
		(name) =>
			`Song “Opener”: “${name}_120bpm.wav” is missing from the set, because no track is left in “DRUMS”. Mix stems together.`,
	);
	expect([...inWords(named)]).toEqual(withoutLane);
	expect([...inWords([...blockers, ...warnings])]).toEqual([
		"Song “Middle”: Source file is missing: Keys_120bpm.wav",
		...withoutLane,
		"Song “Opener”: The full mix “Full Mix_120bpm.wav” is muted, because the song has single instruments.",
	]);

	expect(findMissingSamples(alsPath)).toEqual([]);
	expect(readShow(alsPath)).toMatchObject({
		CLICK: ["8–40 CLICK — Opener: 32", "80–98 CLICK — Closer: 18"],
		"Click Audio": ["40–80 Click"],
		"Guide +LOOPGUIDE": ["5–7.5 Count-in — Opener: 3"],
		"8 LTC TIMECODE": ["4–39 LTC 01h — Opener", "39–79 LTC 02h — Middle", "79–100 LTC 03h — Closer"],
		"Drums 1": ["8–48 Kick_120bpm"],
		"Drums 2": ["8–48 Snare_120bpm"],
		"Drums 5": ["8–48 Ride_120bpm"],
		"Inst 1": ["8–48 Full Mix_120bpm", "80–98 Guitar_90bpm"],
		"Bass 1": ["8–48 Bass_120bpm", "80–98 Bass_90bpm"],
		"LV 1": ["40–80 Lead Vocals_120bpm"],
	});
	const tracks = collectTopLevelTracks(readAlsXml(alsPath));
	const mixLane = findTrackByName(tracks, "Inst 1")?.xml ?? "";
	expect(readAutomation(mixLane, "Speaker")).toEqual(["-63072000:false", "80:false", "80:true"]);
	const soundcheck = ["DRUM L", "DRUM R", "CLICK"];
	const outputs = [...redirected.keys(), "LTC TIMECODE DROP IN", ...soundcheck].map((name) => [
		name,
		outputsOf(tracks, name),
	]);
	expect(Object.fromEntries(outputs)).toEqual({
		"1/2 BUS DRUMS": ["AudioOut/External/S4"],
		"11 CLICK": ["AudioOut/External/M2"],
		"12 CUE": ["AudioOut/External/M11"],
		"8 LTC TIMECODE": ["AudioOut/None", "AudioOut/None"],
		"LTC TIMECODE DROP IN": ["AudioOut/None"],
		"DRUM L": ["AudioOut/External/M8"],
		"DRUM R": ["AudioOut/External/M9"],
		CLICK: ["AudioOut/GroupTrack", "AudioOut/External/M2"],
	});
});

/** A group can have a track of its own name. */
function outputsOf(tracks: readonly TrackEntry[], name: string) {
	return tracks
		.filter((track) => track.name === name)
		.map(({ xml }) => readAttrValue(findTagBlock(xml, "AudioOutputRouting")?.content ?? "", "Target"));
}
