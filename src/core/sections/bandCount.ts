import { clamp } from "../clamp.ts";
import { median } from "../numbers.ts";

/** The band's own click, where its beats or bars are not those of the set: when they begin, in seconds of the song's files. */
export interface ChangingClick {
	beats: number[];
	bars: number[];
}

/** The set keeps one tempo, and the band may not. In beats from the start of the song's files. */
export interface BandCount {
	/** What the band has counted when the set reaches a beat. */
	counted: (setBeat: number) => number;
	/** Where the set is when the band has counted a beat. */
	inSet: (countedBeat: number) => number;
}

/** By which part the steps of a band vary that plays at one tempo. */
const SAME_TEMPO = 0.03;

type Point = readonly [from: number, to: number];

/** Follows the beats or the bars of a click, of which each is so many beats long. Without any, the band counts evenly. */
export function followClick(moments: readonly number[] = [], beatsEach: number, bpm: number): BandCount {
	const strikes = moments.map((seconds) => (seconds * bpm) / 60);
	const gaps = strikes.slice(1).map((beat, index) => beat - (strikes[index] ?? 0));
	const step = usualStep(gaps, beatsEach);
	const unit = Math.min(step, beatsEach);
	// Where the click rests, the band counts on, and in seven eighths, the last quarter of each bar is half as long.
	const lengths = gaps.map((gap, index) => {
		const gapAround = median(gaps.slice(Math.max(0, index - 2), index + 3));
		return unit * atLeastOne(((gap / gapAround) * step) / unit);
	});
	const points: Point[] = [[0, 0]];
	let counted = Math.round((strikes[0] ?? 0) / beatsEach) * beatsEach;
	for (const [index, beat] of strikes.entries()) {
		if (counted > 0) points.push([beat, counted]);
		counted += lengths[index] ?? 0;
	}
	const back = points.map(([beat, count]): Point => [count, beat]);
	return { counted: (beat) => follow(points, beat), inSet: (beat) => follow(back, beat) };
}

/** Some clicks have only every second beat of the song, and some two in each. Those at the song's tempo tell. */
function usualStep(gaps: readonly number[], beatsEach: number): number {
	const stepOf = (gap: number) => (beatsEach * atLeastOne(gap / beatsEach)) / atLeastOne(beatsEach / gap);
	const atSongTempo = gaps.filter((gap) => Math.abs(gap / stepOf(gap) - 1) < SAME_TEMPO);
	return stepOf(median(atSongTempo)) || beatsEach;
}

function atLeastOne(times: number): number {
	return Math.max(1, Math.round(times));
}

/** From point to point, and on as between the last two. What comes before the files is counted by the set. */
function follow(points: readonly Point[], place: number): number {
	const last = points.findLastIndex(([from]) => from <= place);
	const [start, end] = points.slice(clamp(last, 0, points.length - 2));
	if (!start || !end || place <= 0) return place;
	return start[1] + ((place - start[0]) * (end[1] - start[1])) / (end[0] - start[0]);
}
