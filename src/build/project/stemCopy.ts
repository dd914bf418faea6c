import { spawnSync } from "node:child_process";
import { closeSync, constants, openSync, readSync, realpathSync, rmSync } from "node:fs";
import { unpackAudio } from "../../analysis/engine/unpackAudio.ts";
import { extOf, isAudioFile, isPackedAudio, isSurround, SET_AUDIO_EXTENSIONS } from "../../core/text.ts";
import { analyzeAudioMetadata, CUT_OFF_WARNINGS } from "../../import/audio/audioMetadata.ts";
import type { AudioMetadata } from "../../import/fileRecords.ts";
import { haveSameContents } from "../../services/fileVersion.ts";
import { copySafely, flushFile } from "../../services/safeFiles.ts";

export interface StemCopyJob {
	source: string;
	/** Null where only the audio is to be read: its copy is in the project already. */
	target: string | null;
	/** Earlier copies. One that holds what the new one would makes it needless. */
	likelyCopies: readonly string[];
}

export interface CopiedStem {
	/** Where the copy lies. */
	path: string;
	audio: AudioMetadata;
}

/**
 * Looks at a stem's audio and copies the file straight away, while the system still has it in its memory: a
 * show's stems are read from the disk only once. Compressed audio is unpacked instead. Null for a source that
 * cannot be read, or that holds no audio: Live would play silence. Throws when the copy cannot be written to
 * the disk.
 */
export async function copyStem(job: StemCopyJob): Promise<CopiedStem | null> {
	try {
		return await copyOrUnpack(job);
	} catch (error) {
		if (!isReadable(job.source)) return null;
		throw error;
	}
}

async function copyOrUnpack(job: StemCopyJob): Promise<CopiedStem | null> {
	const { source, target, likelyCopies } = job;
	// A project file from others can name any file, and the project may go back to them.
	if (!isAudioFile(source)) return null;
	const audio = analyzeAudioMetadata(source);
	// An MP3 that somebody has only renamed is called a WAV.
	const isRenamed = audio.analysisStatus === "failed" && Boolean(audio.fileSizeBytes);
	const isPacked = isPackedAudio(extOf(source)) || isRenamed;
	if (target !== null && isPacked) return unpackStem({ ...job, target }, audio);
	if (!audio.durationSeconds && !isForeignAudio(source)) return null;
	if (target !== null && isSurround(audio)) return unpackStem({ ...job, target }, audio);
	const earlier = likelyCopies.find((copy) => haveSameContents(source, copy));
	if (target === null || earlier) return { path: earlier ?? source, audio };
	if (!cloneOnMac(source, target)) copySafely(source, target, constants.COPYFILE_EXCL);
	flushFile(target);
	return { path: target, audio };
}

/** Only the name tells, and a link in a project from others can have one that its file lacks. */
function isForeignAudio(source: string): boolean {
	return !SET_AUDIO_EXTENSIONS.includes(extOf(source)) && isAudioFile(realpathSync(source));
}

/** What the names say of a stem stands in those of its source, and the copy does not tell what it lacks. */
async function unpackStem(
	{ source, target, likelyCopies }: StemCopyJob & { target: string },
	{ bpmHint, keyHint, warnings }: AudioMetadata,
): Promise<CopiedStem | null> {
	const unpacked = await unpackAudio(source, target);
	if (!unpacked) return null;
	const earlier = likelyCopies.find((copy) => haveSameContents(target, copy));
	if (earlier) rmSync(target);
	else flushFile(target);
	const path = earlier ?? target;
	const audio = { ...analyzeAudioMetadata(path), bpmHint, keyHint };
	const isCutOff = (warning: string) => unpacked.isCutOff || warnings.includes(warning);
	audio.warnings.push(...CUT_OFF_WARNINGS.filter(isCutOff));
	if (isSurround(unpacked)) audio.warnings.push("front_pair_only");
	return { path, audio };
}

/** Node clones no files on macOS, but the system's own program does: a show then costs no time and no disk. */
function cloneOnMac(source: string, target: string): boolean {
	if (process.platform !== "darwin") return false;
	const isCloned = spawnSync("/bin/cp", ["-c", source, target], { stdio: "ignore" }).status === 0;
	// Other disks than the system's clone nothing.
	if (!isCloned) rmSync(target, { force: true });
	return isCloned;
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
