import type { SongMeterEntry } from "../analysis/songs/sessionAnalysisBuilder.ts";
import type { SongDeepRow } from "../analysis/songs/songDeepAnalyzer.ts";
import { roundTo } from "../core/numbers.ts";
import { parseTimeSignature } from "../live-set/timeSignature.ts";
import { beatAfter, secondsBetween, type TempoChange } from "./tempoMap.ts";

export const DEFAULT_TIMELINE_GAP_BARS = 16;

/** Between two songs Live shows 4/4. */
const GAP_BAR_BEATS = 4;

/** Lengths are rounded, and bounces run on a little. That is no reason for another bar. */
const PAST_BAR_LINE_SECONDS = 0.02;

/** Where every song lies on Live's timeline, in quarter-note beats. */
export interface TimelinePlan {
	/** "fallback_low_confidence" when a song without a known length had to get one beat. */
	timelineSource: "song_deep_analysis" | "fallback_low_confidence";
	fixedDurationFallbackUsed: boolean;
	lowConfidenceFakeTimelineDetected: boolean;
	gapBars: number;
	/** As asked for; the first song starts on the next bar line that suits it. */
	startBeat: number;
	songs: TimelineSong[];
	totalLengthBeats: number;
	warnings: string[];
}

export interface TimelineSong {
	songId: string;
	title: string;
	orderIndex: number;
	/** Where the song's locator stands and its first bar begins. */
	startBeat: number;
	/** After the count-in: the first beat of the audio and of the sections. */
	contentStartBeat: number;
	countInBeats: number;
	countInBars: number;
	/** Whether the set makes its click, unless the song brings one. */
	clickOn: boolean;
	/** The end of the audio. */
	endBeat: number;
	/** The bar line that ends the song. */
	stopBeat: number;
	durationBeats: number;
	durationSeconds: number;
	bpm: number;
	bpmConfidence: number;
	meter: string;
	meterConfidence: number;
	barBeats: number;
	/** Of the bars that Live shows, where the meter is too uncertain for the set. */
	liveBarBeats: number;
	gapBarsBefore: number | null;
	gapBarsAfter: number;
	/** The next song joins seamlessly or overlaps, so playback must not stop here. */
	suppressStopMarker: boolean;
	warnings: string[];
}

/** What the timeline needs to know of a song. */
export type SongToPlace = Pick<
	SongDeepRow,
	| "songId"
	| "title"
	| "orderIndex"
	| "gapBarsBefore"
	| "countInBars"
	| "clickOn"
	| "durationSeconds"
	| "bpm"
	| "bpmConfidence"
	| "meter"
	| "meterConfidence"
>;

export interface TimelineOptions {
	gapBars?: number;
	startBeat?: number;
	/** The meters that the set is written in. A song that is missing here is written in its own. */
	meterPlan?: { readonly songMeters: readonly Pick<SongMeterEntry, "songId" | "meter">[] };
}

/**
 * Lays the songs out one after the other. Every song starts on a bar line that Live shows there, so that
 * its bars lie on Live's, whatever the meters around it.
 */
export function buildGoldTimeline(
	{ songs: rows }: { readonly songs: readonly SongToPlace[] },
	{
		gapBars = DEFAULT_TIMELINE_GAP_BARS,
		startBeat = 1,
		meterPlan = { songMeters: [] },
	}: TimelineOptions = {},
): TimelinePlan {
	const writtenMeters = new Map(meterPlan.songMeters.map(({ songId, meter }) => [songId, meter]));
	const songs: TimelineSong[] = [];
	const firstStart = alignToBar(startBeat, meterBarBeats(rows[0]?.meter ?? "4/4"));
	let nextStart = firstStart;
	for (const [index, row] of rows.entries()) {
		const next = rows[index + 1];
		const gapBarsAfter = next?.gapBarsBefore ?? gapBars;
		const liveBarBeats = meterBarBeats(writtenMeters.get(row.songId) ?? row.meter);
		const song = placeSong(row, nextStart, liveBarBeats, {
			gapBarsBefore: songs.at(-1)?.gapBarsAfter ?? null,
			gapBarsAfter,
			suppressStopMarker: next !== undefined && gapBarsAfter <= 0,
		});
		songs.push(song);
		nextStart = startAfter(song);
	}
	const songsWithoutLength = songs.filter(({ warnings }) => warnings.length > 0);
	const isFallback = songsWithoutLength.length > 0;
	return {
		timelineSource: isFallback ? "fallback_low_confidence" : "song_deep_analysis",
		fixedDurationFallbackUsed: isFallback,
		lowConfidenceFakeTimelineDetected: false,
		gapBars,
		startBeat,
		songs,
		totalLengthBeats: songs.at(-1)?.stopBeat ?? firstStart,
		warnings: songsWithoutLength.map(({ songId }) => `timeline_duration_fallback:${songId}`),
	};
}

function placeSong(
	row: SongToPlace,
	startBeat: number,
	liveBarBeats: number,
	gaps: Pick<TimelineSong, "gapBarsBefore" | "gapBarsAfter" | "suppressStopMarker">,
): TimelineSong {
	const barBeats = meterBarBeats(row.meter);
	const countInBeats = roundTo(3, row.countInBars * barBeats);
	const contentStartBeat = roundTo(3, startBeat + countInBeats);
	const place = { startBeat, contentStartBeat, liveBarBeats, bpm: row.bpm };
	const audioEnd = audioEndBeat(place, row.durationSeconds, [place]);
	const hasLength = audioEnd > contentStartBeat;
	const endBeat = hasLength ? audioEnd : contentStartBeat + 1;
	return {
		songId: row.songId,
		title: row.title,
		orderIndex: row.orderIndex,
		startBeat,
		contentStartBeat,
		countInBeats,
		countInBars: row.countInBars,
		clickOn: row.clickOn,
		endBeat,
		stopBeat: alignToBarFromOrigin(endBeat, startBeat, liveBarBeats),
		durationBeats: roundTo(3, endBeat - contentStartBeat),
		durationSeconds: row.durationSeconds,
		bpm: row.bpm,
		bpmConfidence: row.bpmConfidence,
		meter: row.meter,
		meterConfidence: row.meterConfidence,
		barBeats,
		liveBarBeats,
		...gaps,
		warnings: hasLength ? [] : ["duration_fallback_applied"],
	};
}

/** Where audio ends that begins with its song's and plays through these tempos. */
export function audioEndBeat(
	{
		startBeat,
		contentStartBeat,
		liveBarBeats,
	}: Pick<TimelineSong, "startBeat" | "contentStartBeat" | "liveBarBeats">,
	seconds: number,
	tempos: readonly TempoChange[],
): number {
	const endBeat = beatAfter(tempos, contentStartBeat, seconds);
	const barLine = startBeat + Math.floor((endBeat - startBeat) / liveBarBeats) * liveBarBeats;
	const endsOnBarLine =
		barLine > contentStartBeat && secondsBetween(tempos, barLine, endBeat) < PAST_BAR_LINE_SECONDS;
	return roundTo(3, endsOnBarLine ? barLine : endBeat);
}

/** An overlap counts in the bars of the song that still plays, and leaves it at least its first beat. */
function startAfter(song: TimelineSong): number {
	const { startBeat, contentStartBeat, stopBeat, liveBarBeats, gapBarsAfter } = song;
	if (gapBarsAfter >= 0) return stopBeat + gapBarsAfter * GAP_BAR_BEATS;
	const earliestStart = alignToBarFromOrigin(contentStartBeat + 1, startBeat, liveBarBeats);
	return Math.max(earliestStart, stopBeat + gapBarsAfter * liveBarBeats);
}

/** 3 in "3/4" and in "6/8"; 4 where the text is no meter that Live can show. */
export function meterBarBeats(meter: string): number {
	const { numerator, denominator } = parseTimeSignature(meter) ?? { numerator: 4, denominator: 4 };
	return (numerator * 4) / denominator;
}

/** Live counts its bars from beat 0, in the first song's meter or, where that is uncertain, in 4/4. */
function alignToBar(beat: number, barBeats: number): number {
	let barLine = Math.ceil(Math.max(beat, 1) / 4) * 4;
	while (barLine % barBeats !== 0) barLine += 4;
	return barLine;
}

/** The first bar line at or after a beat, at least one bar after the origin of the bars. */
function alignToBarFromOrigin(beat: number, origin: number, barBeats: number): number {
	return origin + Math.max(1, Math.ceil((beat - origin) / barBeats)) * barBeats;
}
