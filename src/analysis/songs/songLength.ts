import { isReferenceRole } from "../stems/stemTempoOrder.ts";

/** In seconds; 0 where nothing is known. A click or timecode that runs on makes no music longer. */
export function lengthOfSong(
	stems: readonly { readonly role?: string | null; readonly durationSeconds?: number | null }[],
): number {
	const music = stems.filter(({ role }) => !isReferenceRole(role));
	const counted = music.length > 0 ? music : stems;
	return Math.max(0, ...counted.map(({ durationSeconds }) => durationSeconds ?? 0));
}
