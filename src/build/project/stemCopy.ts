import { closeSync, constants, copyFileSync, openSync, readSync } from "node:fs";
import { extOf, SET_AUDIO_EXTENSIONS } from "../../core/text.ts";
import { analyzeAudioMetadata } from "../../import/audio/audioMetadata.ts";
import type { AudioMetadata } from "../../import/fileRecords.ts";

export interface StemCopyJob {
	source: string;
	target: string;
}

/** Null for a source that cannot be read, or that holds no audio: Live would play silence. */
export type CopiedAudio = AudioMetadata | null;

/**
 * Looks at a stem's audio and copies the file straight away, while the system still has it in its memory: a
 * show's stems are read from the disk only once. Throws when the copy cannot be written.
 */
export function copyStem({ source, target }: StemCopyJob): CopiedAudio {
	const audio = analyzeAudioMetadata(source);
	if (!audio.durationSeconds && SET_AUDIO_EXTENSIONS.includes(extOf(source))) return null;
	try {
		copyFileSync(source, target, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
		return audio;
	} catch (error) {
		if (!isReadable(source)) return null;
		throw error;
	}
}

/** To the end: a damaged disk fails somewhere in the middle. */
function isReadable(path: string): boolean {
	try {
		const file = openSync(path, "r");
		try {
			const block = Buffer.allocUnsafe(1 << 20);
			let length = 1;
			while (length > 0) length = readSync(file, block);
			return true;
		} finally {
			closeSync(file);
		}
	} catch {
		return false;
	}
}
