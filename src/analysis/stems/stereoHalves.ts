import { groupBy } from "../../core/groupBy.ts";
import { normalizeFileName } from "../../core/text.ts";

/** Between the loudspeakers: the left one, the middle or the right one. */
export type StereoSide = -1 | 0 | 1;

/** What tells whether a stem is one. */
export interface PossibleHalf {
	stemId: string;
	songId: string;
	fileName: string;
	fileInfo: { channels: number | null };
}

const HALF = /^(?<file>.*[ .])(?<side>l|left|links|r|right|rechts)$/;

/**
 * Many studios deliver a stereo file as two with one channel each, "Drums.L" and "Drums.R". Gives the sides of these
 * halves by their stems' ids.
 */
export function findStereoHalves(stems: readonly PossibleHalf[]): Map<string, StereoSide> {
	const halves = stems.flatMap(({ stemId, songId, fileName, fileInfo }) => {
		const { file, side } = HALF.exec(normalizeFileName(fileName))?.groups ?? {};
		if (!side || fileInfo.channels !== 1) return [];
		return [{ stemId, file: `${songId}/${file}`, side: side.startsWith("l") ? (-1 as const) : (1 as const) }];
	});
	const pairs = [...groupBy(halves, ({ file }) => file).values()].filter(
		({ length, 0: first, 1: second }) => length === 2 && first?.side !== second?.side,
	);
	return new Map(pairs.flat().map(({ stemId, side }) => [stemId, side]));
}
