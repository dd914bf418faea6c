import { roundTo } from "../../core/numbers.ts";
import type { TimelineSong } from "../../planning/setlistTimeline.ts";
import { beatAfter, secondsBetween } from "../../planning/tempoMap.ts";
import {
	buildCanonicalSlotPlan,
	type LtcTimecode,
	ltcStartTimecodeFromSlot,
	tcAtOffsetFromSlot,
} from "./canonicalSlotPlan.ts";
import type { SongSlot } from "./slotPlanner.ts";

/** The timecode of one song. The first beat of its audio reads the start of its slot. */
export interface LtcSegment {
	/** In the setlist, from 0. */
	index: number;
	title: string;
	bpm: number;
	startBeat: number;
	endBeat: number;
	durationSeconds: number;
	/** Of the slot. */
	startHour: number;
	startTimecode: LtcTimecode;
	startTC: string;
	downbeatTC: string;
	endTC: string;
}

export interface LtcSegmentPlan {
	segments: LtcSegment[];
	/** Why there can be no timecode, such as more songs than the day has slots. */
	error: string | null;
}

/** What the timecode needs to know of a song. */
export type SongToStripe = Pick<
	TimelineSong,
	"songId" | "title" | "bpm" | "startBeat" | "contentStartBeat" | "stopBeat"
>;

interface BeatRange {
	readonly startBeat: number;
	readonly endBeat: number;
}

/** A desk wants to hear some timecode before it has to fire the first cue. */
const LTC_PREROLL_SECONDS = 2;
const SHORTEST_BEATS = 1;

/**
 * One stretch of timecode for every song that does not bring its own. It begins at the song's marker or
 * earlier, but not before the timecode of the songs before has ended: a desk follows one at a time.
 */
export function planLtcSegments(
	songs: readonly SongToStripe[],
	{ fps, ownTimecode }: { fps: number; ownTimecode: readonly BeatRange[] },
): LtcSegmentPlan {
	const { songSlots, error } = buildCanonicalSlotPlan(songs, fps);
	const segments: LtcSegment[] = [];
	let freeFromBeat = 0;
	for (const slot of songSlots) {
		const song = songs[slot.slotIndex];
		if (!song) continue;
		const { contentStartBeat, stopBeat } = song;
		const own = ownTimecode.find(({ startBeat }) => Math.abs(startBeat - contentStartBeat) < 0.001);
		const laterStems = ownTimecode.filter(({ startBeat }) => startBeat > contentStartBeat);
		const endBeat = own?.endBeat ?? Math.min(stopBeat, ...laterStems.map(({ startBeat }) => startBeat));
		if (!own && endBeat - freeFromBeat >= SHORTEST_BEATS) {
			segments.push(planSegment(slot, song, songs, { startBeat: freeFromBeat, endBeat }, fps));
		}
		freeFromBeat = Math.max(freeFromBeat, endBeat);
	}
	return { segments, error };
}

function planSegment(
	slot: SongSlot,
	song: SongToStripe,
	tempos: readonly SongToStripe[],
	room: BeatRange,
	fps: number,
): LtcSegment {
	const secondsAt = (beat: number) => secondsBetween(tempos, 0, beat);
	const contentSeconds = secondsAt(song.contentStartBeat);
	const wantedSeconds = Math.min(secondsAt(song.startBeat), contentSeconds - LTC_PREROLL_SECONDS);
	const earliestSeconds = Math.max(wantedSeconds, secondsAt(room.startBeat));
	// Whole frames, so that one of them begins exactly with the audio.
	const leadFrames = Math.floor((contentSeconds - earliestSeconds) * fps + 1e-6);
	const startSeconds = contentSeconds - leadFrames / fps;
	const endSeconds = secondsAt(room.endBeat);
	return {
		index: slot.slotIndex,
		title: song.title,
		bpm: song.bpm,
		startBeat: roundTo(3, beatAfter(tempos, 0, startSeconds)),
		endBeat: room.endBeat,
		durationSeconds: endSeconds - startSeconds,
		startHour: slot.tcStart.hh,
		startTimecode: ltcStartTimecodeFromSlot(slot, startSeconds - contentSeconds, fps),
		startTC: tcAtOffsetFromSlot(slot, startSeconds - contentSeconds, fps),
		downbeatTC: slot.tcStart.hms,
		endTC: tcAtOffsetFromSlot(slot, endSeconds - contentSeconds, fps),
	};
}

/** The list from which the lighting operator programs the show. */
export function buildLtcMapCsv(segments: readonly LtcSegment[], fps: number): string {
	const lines = segments.map(({ index, title, startTC, downbeatTC, endTC, bpm, durationSeconds }) =>
		[
			index + 1,
			`"${title.replaceAll('"', '""')}"`,
			startTC,
			downbeatTC,
			endTC,
			bpm,
			roundTo(2, durationSeconds).toFixed(2),
		].join(","),
	);
	return [
		`# GIG LOOM - LTC Song Map (fps=${fps}, mode=per_song)`,
		"#,Title,StartTC,DownbeatTC,EndTC,BPM,LengthSeconds",
		...lines,
		"",
	].join("\r\n");
}
