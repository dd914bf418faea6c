import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { analyseSong, exportShow, importFolder } from "../tools/show/show.ts";
import { click, type Pattern, play, rockBeat, sine, Tape } from "./makeAudio.ts";
import { readShow } from "./readShow.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const BPM = 120;
const BAR_SECONDS = 2;
/** 5.2 beats: the files were cut between two beats. */
const SILENCE_SECONDS = 2.6;

function record(pattern: Pattern[], startSeconds: number, hum = 0): Buffer {
	const { samples } = play(new Tape(28, 16000), [pattern], { bpm: BPM });
	return new Tape(26, 16000).add(sine(50, hum)).lay(samples, startSeconds).toWav();
}

test("after silence, the band hears one count that ends where the music begins", async () => {
	const folder = temporaryFolder(onTestFinished);
	const clickStarts = {
		Aurora: SILENCE_SECONDS - 2 * BAR_SECONDS,
		Boreas: SILENCE_SECONDS - BAR_SECONDS,
		Cirrus: SILENCE_SECONDS,
	};
	for (const [name, clickStart] of Object.entries(clickStarts)) {
		const stems = join(folder, "Stems", name);
		mkdirSync(stems, { recursive: true });
		writeFileSync(join(stems, "Drums.wav"), record(rockBeat, SILENCE_SECONDS, 0.003));
		writeFileSync(join(stems, "Click.wav"), record(click, clickStart));
	}
	const songs = importFolder(join(folder, "Stems"));
	for (const song of songs) expect(await analyseSong(song)).toBeNull();
	const show = exportShow({ parentFolder: folder, name: "Tour", songs, useAudioEngine: true });
	expect(show.warnings).toEqual([]);
	expect(readShow(show.targetAlsPath ?? "")).toMatchObject({
		"Click Audio": ["4–56 Click", "120–172 Click", "240–292 Click"],
		// The first two have a bar of it before the music. To the last, a bar of the set's leads, with "2, 3, 4".
		CLICK: ["240–244.7 CLICK — Cirrus: 4"],
		"Guide +LOOPGUIDE": ["242–244.7 Count-in — Cirrus: 3"],
	});
});
