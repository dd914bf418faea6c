import { execFileSync } from "node:child_process";
import { readFileSync, renameSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { wavFile } from "../../../test/audioFiles.ts";
import { sine, Tape } from "../../../test/makeAudio.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { copyStem } from "./stemCopy.ts";

test("what cannot be read is left out, what is cut off is marked, and a disk that takes no copy ends the export", async () => {
	const folder = temporaryFolder(onTestFinished);
	const names = ["Bass.wav", "Bass.flac", "Keys.flac", "Half.flac", "Surround.wav"];
	const [wav, packed, damaged, half, surround] = names.map((name) => join(folder, name));
	if (!wav || !packed || !damaged || !half || !surround) return expect.fail();
	writeFileSync(wav, new Tape(1).add(sine(80, 0.5)).toWav());
	writeFileSync(damaged, "no audio");
	execFileSync("ffmpeg", ["-v", "error", "-i", wav, packed]);
	const copy = (source: string, target: string) =>
		copyStem({ source, target: join(folder, target), likelyCopies: [] });
	expect(await copy(damaged, "Copy.wav")).toBeNull();
	writeFileSync(half, readFileSync(packed).subarray(0, 15_000));
	writeFileSync(surround, wavFile({ channels: 6, data: Buffer.alloc(96_000) }).subarray(0, 48_000));
	for (const source of [half, surround]) {
		const copied = await copy(source, `${basename(source)}.wav`);
		expect(copied?.audio.warnings).toContain("audio_data_truncated");
	}
	expect((await copy(packed, "Whole.wav"))?.audio.warnings).toEqual([]);
	for (const source of [wav, packed]) await expect(copy(source, "gone/Copy.wav")).rejects.toThrow("ENOENT: ");
});

test("a compressed stem that was only renamed to WAV is unpacked", async () => {
	const folder = temporaryFolder(onTestFinished);
	const [played, sent, renamed] = ["Played.wav", "Keys.mp3", "Keys.wav"].map((name) => join(folder, name));
	if (!played || !sent || !renamed) return expect.fail();
	writeFileSync(played, new Tape(1).add(sine(440, 0.5)).toWav());
	execFileSync("ffmpeg", ["-v", "error", "-i", played, sent]);
	renameSync(sent, renamed);
	const copied = await copyStem({ source: renamed, target: join(folder, "Copy.wav"), likelyCopies: [] });
	expect(copied?.audio.durationSeconds).toBeCloseTo(1, 1);
});
