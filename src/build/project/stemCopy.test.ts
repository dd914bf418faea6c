import { execFileSync } from "node:child_process";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { sine, Tape } from "../../../test/makeAudio.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { copyStem } from "./stemCopy.ts";

test("a stem that cannot be read is left out, and a disk that takes no copy ends the export", async () => {
	const folder = temporaryFolder(onTestFinished);
	const [wav, packed, damaged] = ["Bass.wav", "Bass.flac", "Keys.flac"].map((name) => join(folder, name));
	if (!wav || !packed || !damaged) return expect.fail();
	writeFileSync(wav, new Tape(1).add(sine(80, 0.5)).toWav());
	writeFileSync(damaged, "no audio");
	execFileSync("ffmpeg", ["-v", "error", "-i", wav, packed]);
	const copy = (source: string, target: string) =>
		copyStem({ source, target: join(folder, target), likelyCopies: [] });
	expect(await copy(damaged, "Copy.wav")).toBeNull();
	for (const source of [wav, packed]) await expect(copy(source, "gone/Copy.wav")).rejects.toThrow("ENOENT: ");
});
