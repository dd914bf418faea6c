import type { HeaderMetadata } from "../../import/fileRecords.ts";
import { changeStems, type SetlistSong, type SetlistStem } from "./setlistSong.ts";

/**
 * Takes over what became of a song's files. The song is as long as they are now, and what was heard in it is
 * outdated. A stem that was saved without a size counts as unchanged until it has another one.
 */
export function takeNewBounces(
	song: SetlistSong,
	filesByPath: ReadonlyMap<string, HeaderMetadata>,
	times: ReadonlyMap<string, number | undefined> = new Map(),
): void {
	const sizeNow = ({ path, fileSizeBytes }: SetlistStem) =>
		filesByPath.get(path)?.fileSizeBytes ?? fileSizeBytes;
	const isNew = (stem: SetlistStem) =>
		(stem.fileSizeBytes !== undefined && stem.fileSizeBytes !== sizeNow(stem)) ||
		(stem.fileModifiedMs !== undefined &&
			isAnotherTime(times.get(stem.path) ?? stem.fileModifiedMs, stem.fileModifiedMs));
	const newStems = song.stems.filter(isNew);
	if (newStems.length > 0) {
		changeStems(song, () => {
			for (const stem of newStems) takeFormat(stem, filesByPath.get(stem.path));
		});
		if (song.analysisSource === "audio") song.analysisStale = true;
	}
	for (const stem of song.stems) {
		stem.fileSizeBytes = sizeNow(stem);
		stem.fileModifiedMs = times.get(stem.path) ?? stem.fileModifiedMs;
	}
}

/** Only the engine can tell it of compressed files. */
function takeFormat(stem: SetlistStem, file: HeaderMetadata | undefined): void {
	if (!file?.durationSeconds) return;
	const { durationSeconds, sampleRate, bitDepth, channels } = file;
	Object.assign(stem, { durationSeconds, sampleRate, bitDepth, channels });
}

/** Sticks and network drives round them. */
export function isAnotherTime(modifiedMs: number, lastMs: number | undefined): boolean {
	return lastMs === undefined || Math.abs(modifiedMs - lastMs) >= 2000;
}
