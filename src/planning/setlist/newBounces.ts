import type { HeaderMetadata } from "../../import/fileRecords.ts";
import { changeStems, type SetlistSong, type SetlistStem, type StemFile } from "./setlistSong.ts";

/** Memory sticks hold times to two seconds. */
const ROUNDED_MS = 2000;
/** They hold local time, too, which changes in spring, in autumn and on tour. */
const CLOCK_STEP_MS = 3_600_000;
const MOST_CLOCK_STEPS = 14;

/**
 * Whether a stem's file is another one than when it was last looked at. A new mix is often as long as the last, and
 * only its time tells. A stem that was saved without a size or time counts as unchanged until it has another one.
 */
export function isBouncedAnew(stem: SetlistStem, file: StemFile): boolean {
	const { fileSizeBytes = file.fileSizeBytes, fileModifiedMs = file.fileModifiedMs } = stem;
	return fileSizeBytes !== file.fileSizeBytes || isOtherTime(fileModifiedMs - file.fileModifiedMs);
}

function isOtherTime(differenceMs: number): boolean {
	const steps = Math.round(differenceMs / CLOCK_STEP_MS);
	const restMs = Math.abs(differenceMs - steps * CLOCK_STEP_MS);
	return restMs >= ROUNDED_MS || Math.abs(steps) > MOST_CLOCK_STEPS;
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
	const found = song.stems.flatMap((stem) => {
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
