import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { readAlsXml } from "../src/live-set/setFile.ts";
import { collectTopLevelTracks, findTrackByName } from "../src/live-set/tracks.ts";
import type { SetlistSong } from "../src/planning/setlist/setlistSong.ts";
import { exportShow, importFolder } from "../tools/show/show.ts";
import { noise, Tape } from "./makeAudio.ts";
import { readShow } from "./readShow.ts";
import { readManual } from "./setAutomation.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const SONG_BEATS = 64;

/** A song of sixteen bars, bounced to the bar line, with sections from these beats on. */
function makeSong(folder: string, name: string, bpm: number, sections: Record<string, number>): SetlistSong {
	const secondsAt = (beat: number) => (beat * 60) / bpm;
	for (const stem of ["Drums", "Lead Vocals"]) {
		const path = join(folder, name, `${stem}.wav`);
		mkdirSync(dirname(path), { recursive: true });
		writeFileSync(path, new Tape(secondsAt(SONG_BEATS), 8000).add(noise(0.2)).toWav());
	}
	const [song] = importFolder(join(folder, name));
	if (!song) throw new Error("The import lost a song.");
	return Object.assign(song, {
		name,
		bpm,
		bpmSource: "user",
		placementGapBars: 0,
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

test("songs that join or overlap keep their clips, sections, timecode and cues to themselves", () => {
	const folder = temporaryFolder(onTestFinished);
	const song = (name: string, bpm: number, sections: Record<string, number>) =>
		makeSong(join(folder, "Stems"), name, bpm, sections);
	const opener = song("Opener", 90, { "2 Chorus": 0, Tag: 60 });
	opener.sectionPause = { "40.0": true };
	// Its outro is of a longer version.
	const shortened = song("Shortened", 128, { Verse: 0, Chorus: 60, Outro: 64 });
	shortened.sectionLoops = { "30.0": 4 };
	shortened.sectionCues = { "30.0": "outro" };
	const overlapped = song("Overlapped", 133.33, { Verse: 0, Coda: 56, End: 60 });
	overlapped.sectionLoops = { "25.2": 2, "27.0": 2 };
	const encore = song("*** Encore ***", 100, { Verse: 0 });
	Object.assign(encore, { placementGapBars: -2, click: { countIn: "1" } });

	const { targetAlsPath, warnings, blockers } = exportShow({
		parentFolder: folder,
		name: "Tour",
		songs: [opener, shortened, overlapped, encore],
		settings: { ableSet: true },
		useAudioEngine: false,
	});
	expect([...blockers, ...warnings]).toEqual([]);
	const alsPath = targetAlsPath ?? expect.fail("no set");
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
		CLICK: [
			"8–72 CLICK — Opener: 64",
			"72–136 CLICK — Shortened: 64",
			"136–192 CLICK — Overlapped: 56",
			"196–260 CLICK — *** Encore ***: 64",
		],
		// Counts and the announcements of the first song and the last one; nobody speaks of the shortened one's outro.
		"Guide +GUIDE": ["4–72 Cues — Opener: 3", "192–260 Cues — *** Encore ***: 3"],
		// The next song's begins half a second before its audio.
		"8 LTC TIMECODE": [
			"4–71.25 LTC 01h — Opener",
			"71.25–134.933 LTC 02h — Shortened",
			"134.933–195.167 LTC 03h — Overlapped",
			"195.167–260 LTC 04h — *** Encore ***",
		],
	});
	const xml = readAlsXml(alsPath);
	const repeats = findTrackByName(collectTopLevelTracks(xml), "Guide +LOOPGUIDE")?.xml ?? "";
	expect(readManual(repeats, "Speaker")).toBe("false");
	expect(xml).not.toContain('<HasStop Value="true" />');
});
