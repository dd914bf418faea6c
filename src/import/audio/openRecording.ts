import { closeSync, fstatSync, openSync } from "node:fs";
import { fileSource } from "./audioChunks.ts";
import { type AudioContents, parseAudio } from "./audioContents.ts";
import { type Recording, recordingIn } from "./sampleBlocks.ts";

/** Null when the file cannot be read, or when its samples are missing or packed. */
export function openRecording<Result>(
	path: string,
	work: (file: number, recording: Recording) => Result,
): Result | null {
	return openContents(path, (file, contents, size) => {
		const encoding = contents.encoding ?? contents.extendedEncoding;
		const recording = recordingIn({ ...contents, encoding }, size);
		return recording && work(file, recording);
	});
}

/** Whether a copy was broken off: it plays, up to there. */
export function isCutOff(path: string): boolean {
	return openContents(path, (_, { truncated }) => truncated) ?? false;
}

function openContents<Result>(
	path: string,
	work: (file: number, contents: AudioContents, size: number) => Result,
): Result | null {
	let file: number | null = null;
	try {
		file = openSync(path, "r");
		const { size } = fstatSync(file);
		const contents = parseAudio(path, fileSource(file, size));
		return contents && work(file, contents, size);
	} catch {
		return null;
	} finally {
		if (file !== null) closeSync(file);
	}
}
