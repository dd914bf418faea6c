import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { DEFAULT_SETTINGS } from "../src/core/appSettings.ts";
import { wordNotes } from "../src/core/messages.ts";
import { readAlsXml } from "../src/live-set/setFile.ts";
import { collectTopLevelTracks, findTrackByName } from "../src/live-set/tracks.ts";
import { planLoudness } from "../src/main/requests/exportRequest.ts";
import { computeStatus } from "../src/page/export/exportStatus.ts";
import { loudnessSourcesBySongId } from "../src/planning/setlist/exportModel.ts";
import { completeGapsSet } from "../src/planning/setlist/setByHand.ts";
import { createProjectSettings, type SetlistSong } from "../src/planning/setlist/setlistSong.ts";
import { analyseSong, exportShow, importFolder } from "../tools/show/show.ts";
import { click, noise, play, Tape } from "./makeAudio.ts";
import { readShow } from "./readShow.ts";
import { readAutomation, readManual } from "./setAutomation.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const SONG_BEATS = 64;

const folder = temporaryFolder(afterAll);
let alsPath: string;
let hints: string[];
let notes: string[];

const newTape = (bpm: number, beats = SONG_BEATS) => new Tape((beats * 60) / bpm, 8000);

interface Recording {
	bpm: number;
	/** The beats on which they begin. */
	sections: Record<string, number>;
	/** Of the drums and of the vocals. */
	level?: number;
	/** Of each file. */
	channels?: number;
	/** When the music begins. */
	startSeconds?: number;
	clicks?: Tape;
}

/** A song of sixteen bars, bounced to the bar line. */
function makeSong(
	name: string,
	{ bpm, sections, level = 0.2, channels = 1, startSeconds = 0, clicks }: Recording,
): SetlistSong {
	// The first section begins with the files, whenever the music does.
	const secondsAt = (beat: number) => (beat > 0 ? startSeconds : 0) + (beat * 60) / bpm;
	const stems = join(folder, "Stems", name);
	mkdirSync(stems, { recursive: true });
	const write = (stem: string, tape: Tape) =>
		writeFileSync(join(stems, `${stem}.wav`), tape.toWav({ bitDepth: 24, channels }));
	for (const stem of ["Drums", "Lead Vocals"]) write(stem, newTape(bpm).add(noise(level), startSeconds));
	if (clicks) write("Click", clicks);
	const [song] = importFolder(stems);
	if (!song) throw new Error("The import lost a song.");
	for (const stem of song.stems) {
		Object.assign(stem, { volumeDb: stem.role === "Drums" ? -8 : 0, volumeDbSource: "manual" });
	}
	return Object.assign(song, {
		name,
		bpm,
		bpmSource: "user",
		placementGapBars: 0,
		sectionsUserEdited: true,
		sections: Object.entries(sections).map(([name, beat]) => {
			return {
				name,
				startSeconds: secondsAt(beat),
				endSeconds: secondsAt(beat + 4),
				confidence: 1,
				source: "user",
			};
		}),
	});
}

function makeSongs(): SetlistSong[] {
	// At -30 LUFS, with a click of its own that ends in the middle.
	const opener = makeSong("Opener", {
		bpm: 90,
		sections: { "2 Chorus": 0, Tag: 60 },
		level: 0.0211,
		clicks: play(newTape(90, SONG_BEATS / 2), [click], { bpm: 90 }),
	});
	opener.stems.push({ id: "own", fileName: "Click.wav", role: "Click", path: opener.ownClick?.path ?? "" });
	opener.sectionPause = { "40.0": true };
	// At -9 LUFS. Its outro is of a longer version, and its files begin with a quarter of a second of silence.
	const shortened = makeSong("Shortened", {
		bpm: 128,
		sections: { Verse: 0, Chorus: 60, Outro: 64 },
		level: 0.2386,
		startSeconds: 0.25,
		clicks: newTape(128).lay(play(newTape(128, 60), [click], { bpm: 128 }).samples, 0.25),
	});
	shortened.sectionLoops = { "30.0": 4 };
	shortened.sectionCues = { "30.0": "outro" };
	// The set's own plays in place of a timecode that is muted.
	const timecode = { id: "ltc", fileName: "LTC.wav", role: "LTC", path: shortened.ownClick?.path ?? "" };
	shortened.stems.push({ ...timecode, muted: true });
	const overlapped = makeSong("Overlapped", { bpm: 133.33, sections: { Verse: 0, Coda: 56, End: 60 } });
	overlapped.sectionLoops = { "25.2": 2, "27.0": 2 };
	overlapped.sectionCues = { "25.2": "outro" };
	const encore = makeSong("*** Encore ***", { bpm: 100, sections: { Verse: 0 }, channels: 6 });
	encore.sectionCues = { "0.0": "verse" };
	Object.assign(encore, { placementGapBars: -2, click: { countIn: "1" } });
	const songs = [opener, shortened, overlapped, encore];
	completeGapsSet(songs);
	return songs;
}

beforeAll(async () => {
	const songs = makeSongs();
	for (const song of songs) expect(await analyseSong(song)).toBeNull();
	hints = computeStatus({
		songs,
		project: { settings: createProjectSettings() },
		analysisMode: "auto",
		routingConfig: null,
		missingStems: new Set(),
		appSettings: null,
	})
		.items.slice(0, -1)
		.map(({ text }) => text);
	const loudness = { ...DEFAULT_SETTINGS, loudnessNormalize: true, loudnessTargetLufs: -18 };
	const { targetAlsPath, warnings, blockers } = exportShow({
		parentFolder: folder,
		name: "Tour",
		songs,
		settings: { ableSet: true },
		useAudioEngine: true,
		loudnessGainsBySongId: planLoudness(loudness, loudnessSourcesBySongId(songs, true)),
	});
	notes = wordNotes([...blockers, ...warnings], "en");
	alsPath = targetAlsPath ?? expect.fail("no set");
});

function trackOf(name: string): string {
	return findTrackByName(collectTopLevelTracks(readAlsXml(alsPath)), name)?.xml ?? "";
}

test("songs that join or overlap keep their clips, sections, timecode and cues to themselves", () => {
	expect(readShow(alsPath)).toMatchObject({
		"SECTIONS +CC": [
			"8–68 2 Chorus: 1",
			"68–72 Tag: 1",
			"72–132 Verse: 1",
			"132–136 Chorus: 1",
			"136–192 Verse: 1",
			"196–260 Verse: 1",
		],
		locators: [
			"4 Opener",
			"68 > Tag +PAUSE",
			"72 Shortened",
			"136 Overlapped",
			"192 “*** Encore ***”",
			"260 SONG END",
		],
		"Drums 1": ["8–72 Drums", "72–136 Drums", "136–198.001 Drums"],
		"Drums 2": ["196–260 Drums"],
		"Click Audio": ["8–40 Click", "72–136 Click"],
		CLICK: ["136–192 CLICK — Overlapped: 56", "196–260 CLICK — *** Encore ***: 64"],
		// Counts into the first song and the last one, whose name for its verse is heard; nobody speaks of the outros.
		"Guide +GUIDE": ["4–72 Cues — Opener: 3", "192–260 Cues — *** Encore ***: 4"],
		// The next song's begins half a second before its audio.
		"8 LTC TIMECODE": [
			"4–71.25 LTC 01h — Opener",
			"71.25–134.933 LTC 02h — Shortened",
			"134.933–195.167 LTC 03h — Overlapped",
			"195.167–260 LTC 04h — *** Encore ***",
		],
	});
	expect(readManual(trackOf("Guide +LOOPGUIDE"), "Speaker")).toBe("false");
	expect(readAlsXml(alsPath)).not.toContain('<HasStop Value="true" />');
});

test("the user is told before and after the export what the band will miss", () => {
	expect(hints).toEqual([
		expect.stringContaining("Song “Opener”: The click “Click.wav” ends at 0:21"),
		expect.stringContaining("Song “*** Encore ***”: “Drums.wav” has more than two channels"),
	]);
	expect(notes).toEqual([expect.stringContaining('Too quiet for the common loudness: "Opener".'), ...hints]);
});

test("songs become equally loud as far as their mixes allow, and clicks stay as they are", () => {
	const levelsOf = (lane: string) =>
		readAutomation(trackOf(lane), "Volume")?.map((step) => {
			const [beat, gain] = step.split(":").map(Number);
			return `${beat}: ${(20 * Math.log10(gain ?? 0)).toFixed(1)} dB`;
		});
	// The first song would need 12 dB, and its vocals have 6 left.
	expect(levelsOf("LV 1")?.slice(1, 3)).toEqual(["72: 6.0 dB", "72: -9.1 dB"]);
	expect(levelsOf("Drums 1")?.slice(1, 3)).toEqual(["72: -2.0 dB", "72: -17.1 dB"]);
	expect(levelsOf("Click Audio")).toBeUndefined();
});
