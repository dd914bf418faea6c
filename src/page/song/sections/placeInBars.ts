import { parseTimeSignature } from "../../../live-set/timeSignature.ts";

/** "13" for a bar's first beat, and "13.3" for its third, in the beats that the time signature counts. */
export function placeInBars(quarterBeats: number, timeSignature: string): string {
	const { numerator, denominator } = parseTimeSignature(timeSignature) ?? { numerator: 4, denominator: 4 };
	// A section can begin between two half notes.
	const beatsPerQuarter = Math.max(denominator, 4) / 4;
	const beatsPerBar = (numerator * 4 * beatsPerQuarter) / denominator;
	const beats = Math.round(quarterBeats * beatsPerQuarter);
	const [bar, beat] = [Math.floor(beats / beatsPerBar) + 1, (beats % beatsPerBar) + 1];
	return beat === 1 ? String(bar) : `${bar}.${beat}`;
}
