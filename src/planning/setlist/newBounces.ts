import { isOtherTime } from "../../core/fileTimes.ts";
import type { HeaderMetadata } from "../../import/fileRecords.ts";
import {
	changeStems,
	filesOfSong,
	type SetlistSong,
	type SetlistStem,
	type StemFile,
} from "./setlistSong.ts";

/**
 * Whether a stem's file is another one than when it was last looked at. A new mix is often as long as the last, and
 * only its time tells. A stem that was saved without a size or time counts as unchanged until it has another one.
 */
export function isBouncedAnew(stem: SetlistStem, file: StemFile): boolean {
	const { fileSizeBytes = file.fileSizeBytes, fileModifiedMs = file.fileModifiedMs } = stem;
	return fileSizeBytes !== file.fileSizeBytes || isOtherTime(fileModifiedMs - file.fileModifiedMs);
}

/**
 * Takes over what became of a song's files. The song is as long as they are now, and what was heard in it is
 * outdated.
 */
export function takeNewBounces(
	song: SetlistSong,
	files: ReadonlyMap<string, StemFile>,
	headers: ReadonlyMap<string, HeaderMetadata>,
): void {
	const found = filesOfSong(song).flatMap((stem) => {
		const file = files.get(stem.path);
		return file ? [{ stem, file }] : [];
	});
	const bounced = found.filter(({ stem, file }) => isBouncedAnew(stem, file));
	if (bounced.length > 0) {
		changeStems(song, () => {
			for (const { stem } of bounced) takeFormat(stem, headers.get(stem.path));
		});
		if (song.analysisSource === "audio") song.analysisStale = true;
	}
	for (const { stem, file } of found) Object.assign(stem, file);
}

/** Only the engine can tell it of compressed files. */
function takeFormat(stem: SetlistStem, header: HeaderMetadata | undefined): void {
	if (!header?.durationSeconds) return;
	const { durationSeconds, sampleRate, bitDepth, channels } = header;
	Object.assign(stem, { durationSeconds, sampleRate, bitDepth, channels });
}
