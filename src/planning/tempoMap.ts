/** Where a song's tempo sets in; it holds until the next one does. */
export interface TempoChange {
	readonly startBeat: number;
	readonly bpm: number;
}

/** How long the set plays from one beat to a later one, through every tempo between them. */
export function secondsBetween(tempos: readonly TempoChange[], fromBeat: number, toBeat: number): number {
	let beat = fromBeat;
	let seconds = 0;
	for (const [index, { bpm }] of tempos.entries()) {
		const end = Math.min(Math.max(beat, tempos[index + 1]?.startBeat ?? toBeat), toBeat);
		seconds += ((end - beat) * 60) / bpm;
		beat = end;
	}
	return seconds;
}

/** The beat that the set reaches some seconds after another one. */
export function beatAfter(tempos: readonly TempoChange[], fromBeat: number, seconds: number): number {
	let beat = fromBeat;
	let secondsLeft = seconds;
	for (const [index, { bpm }] of tempos.entries()) {
		const nextTempoBeat = tempos[index + 1]?.startBeat ?? Number.POSITIVE_INFINITY;
		const beats = Math.min((secondsLeft * bpm) / 60, Math.max(0, nextTempoBeat - beat));
		beat += beats;
		secondsLeft -= (beats * 60) / bpm;
	}
	return beat;
}
