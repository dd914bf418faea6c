import {
	CANONICAL_FRAME_RATE,
	CANONICAL_START_TC_HMS,
	partsToHmsString,
	resolveLightshowSlotPlan,
	type SlotPlan,
	type SmpteParts,
	type SongSlot,
	splitFrames,
} from "./slotPlanner.ts";

export interface LtcTimecode {
	hours: number;
	minutes: number;
	seconds: number;
	frames: number;
}

export function buildCanonicalSlotPlan(
	songs: readonly { readonly songId: string; readonly title: string }[],
	frameRate = CANONICAL_FRAME_RATE,
): SlotPlan {
	return resolveLightshowSlotPlan(songs.length, {
		startTcHms: CANONICAL_START_TC_HMS,
		frameRate,
		songs: songs.map(({ songId, title }) => ({ id: songId, name: title })),
	});
}

/** Whether a day has a slot for each of so many songs. */
export function hasRoomForTimecode(songCount: number): boolean {
	return resolveLightshowSlotPlan(songCount, { startTcHms: CANONICAL_START_TC_HMS }).error === null;
}

/** The timecode some seconds after a song's slot begins, or before it; after 23 the hours go on. */
export function tcAtOffsetFromSlot(slot: SongSlot, offsetSeconds: number, framesPerSecond: number): string {
	return partsToHmsString(partsAtOffset(slot, offsetSeconds, framesPerSecond));
}

/** The same for timecode audio that begins there. */
export function ltcStartTimecodeFromSlot(
	slot: SongSlot,
	offsetSeconds: number,
	framesPerSecond: number,
): LtcTimecode {
	const { hh, mm, ss, ff } = partsAtOffset(slot, offsetSeconds, framesPerSecond);
	return { hours: hh, minutes: mm, seconds: ss, frames: ff };
}

function partsAtOffset(
	{ tcStartFrames }: SongSlot,
	offsetSeconds: number,
	framesPerSecond: number,
): SmpteParts {
	return splitFrames(tcStartFrames + Math.round(offsetSeconds * framesPerSecond), framesPerSecond);
}
