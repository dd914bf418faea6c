import { type Message, tell } from "../../core/messages.ts";
import { roundTo } from "../../core/numbers.ts";
import type { TimelineSong } from "../../planning/setlistTimeline.ts";
import { type BeatRange, shareTimecode, startsWithAudio } from "../../planning/songHandover.ts";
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

/** A song for which no timecode is written: it brings its own, or the next one leaves it no room. */
export interface SongWithoutSegment extends Pick<LtcSegment, "index" | "title" | "bpm"> {
	hasOwnTimecode: boolean;
}

export interface LtcSegmentPlan {
	segments: LtcSegment[];
	others: SongWithoutSegment[];
	/** Songs whose timecode is missing or ends early. */
	warnings: Message[];
	/** Why there can be no timecode, such as more songs than the day has slots. */
	error: string | null;
}

/** What the timecode needs to know of a song. */
export type SongToStripe = Pick<
	TimelineSong,
	"songId" | "title" | "bpm" | "startBeat" | "contentStartBeat" | "stopBeat"
>;

/** One stretch of timecode for every song that does not bring its own. */
export function planLtcSegments(
	songs: readonly SongToStripe[],
	{ fps, ownTimecode }: { fps: number; ownTimecode: readonly BeatRange[] },
): LtcSegmentPlan {
	const { songSlots, slotMinutes, error } = buildCanonicalSlotPlan(songs, fps);
	const plan: LtcSegmentPlan = { segments: [], others: [], warnings: [], error };
	const ownEnds = songs.map(
		(song) => ownTimecode.find((clip) => startsWithAudio(clip, song))?.endBeat ?? null,
	);
	const ranges = shareTimecode(songs, ownEnds);
	for (const slot of songSlots) {
		const { slotIndex: index } = slot;
		const [song, range, ownEnd] = [songs[index], ranges[index], ownEnds[index]];
		if (!song) continue;
		const { title, bpm } = song;
		if (!range) plan.warnings.push(tell("timecode_without_room", { song: title }));
		if (!range || ownEnd != null) {
			plan.others.push({ index, title, bpm, hasOwnTimecode: ownEnd != null });
			continue;
		}
		const slotSeconds = (slotMinutes ?? 0) * 60;
		const slotEnd = beatAfter(songs, 0, secondsBetween(songs, 0, song.contentStartBeat) + slotSeconds);
		if (slotEnd < range.endBeat) {
			plan.warnings.push(tell("timecode_slot_full", { song: title, minutes: slotMinutes ?? 0 }));
		}
		const room = { ...range, endBeat: Math.min(range.endBeat, roundTo(3, slotEnd)) };
		plan.segments.push(planSegment(slot, song, songs, room, fps));
	}
	return plan;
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
	// Whole frames, so that one of them begins exactly with the audio.
	const leadFrames = Math.floor((contentSeconds - secondsAt(room.startBeat)) * fps + 1e-6);
	const startSeconds = contentSeconds - leadFrames / fps;
	const endSeconds = secondsAt(room.endBeat);
	return {
		index: slot.slotIndex,
		title: song.title,
		bpm: song.bpm,
		startBeat: roundTo(3, beatAfter(tempos, 0, startSeconds)),
		endBeat: roundTo(3, room.endBeat),
		durationSeconds: endSeconds - startSeconds,
		startHour: slot.tcStart.hh,
		startTimecode: ltcStartTimecodeFromSlot(slot, startSeconds - contentSeconds, fps),
		startTC: tcAtOffsetFromSlot(slot, startSeconds - contentSeconds, fps),
		downbeatTC: slot.tcStart.hms,
		endTC: tcAtOffsetFromSlot(slot, endSeconds - contentSeconds, fps),
	};
}

/** The list from which the lighting operator programs the show. */
export function buildLtcMapCsv(
	{ segments, others }: Pick<LtcSegmentPlan, "segments" | "others">,
	fps: number,
): string {
	const rows = [
		...segments.map(({ startTC, downbeatTC, endTC, durationSeconds, ...song }) => {
			return { ...song, columns: [startTC, downbeatTC, endTC, song.bpm, durationSeconds.toFixed(2)] };
		}),
		...others.map(({ hasOwnTimecode, ...song }) => {
			const mark = hasOwnTimecode ? "own timecode" : "no timecode";
			return { ...song, columns: [mark, mark, mark, song.bpm, ""] };
		}),
	];
	const lines = rows
		.sort((a, b) => a.index - b.index)
		.map(({ index, title, columns }) =>
			[index + 1, `"${title.replaceAll('"', '""')}"`, ...columns].join(","),
		);
	return [
		`# GIG LOOM - LTC Song Map (fps=${fps}, mode=per_song)`,
		"#,Title,StartTC,DownbeatTC,EndTC,BPM,LengthSeconds",
		...lines,
		"",
	].join("\r\n");
}
