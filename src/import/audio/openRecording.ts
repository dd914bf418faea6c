import { closeSync, fstatSync, openSync } from "node:fs";
import { fileSource } from "./audioChunks.ts";
import { parseAudio } from "./audioContents.ts";
import { type Recording, recordingIn } from "./sampleBlocks.ts";

/** Null when the file cannot be read, or when its samples are missing or packed. */
export function openRecording<Result>(
	path: string,
	work: (file: number, recording: Recording) => Result,
): Result | null {
	let file: number | null = null;
	try {
		file = openSync(path, "r");
		const { size } = fstatSync(file);
		const contents = parseAudio(path, fileSource(file, size));
		const encoding = contents && (contents.encoding ?? contents.extendedEncoding);
		const recording = contents && recordingIn({ ...contents, encoding }, size);
		return recording && work(file, recording);
	} catch {
		return null;
	} finally {
		if (file !== null) closeSync(file);
	}
}
