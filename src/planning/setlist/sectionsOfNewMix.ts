import { retimeSections } from "../../core/sections/sectionedSong.ts";
import { SECTION_FLAG_TOLERANCE_SECONDS } from "../../core/sections/sectionFlags.ts";
import { COUNTS, isSameBeat } from "./heardTempo.ts";
import { sectionGrid } from "./sectionsInShow.ts";
import { describeStems, heardWithinSong, type StemsThen } from "./setByHand.ts";
import type { SetlistSong } from "./setlistSong.ts";

type HeardStems = StemsThen & { heardBpm: number };

/** Bounced at another tempo or with a longer intro, a song has the same sections, also those that the user edited. */
export function keepSectionsOnBars(song: SetlistSong, areHeardAnew: boolean): void {
	const then = song.madeFor?.sections;
	const now = describeStems(song);
	if (!wereHeard(then) || !wereHeard(now)) return;
	const retime = findNewTimes(song, then, now);
	if (!retime) return;
	// They fit if the sections that were heard have moved with them.
	const sectionStarts = then.sectionStarts?.map(retime);
	const madeFor = { ...song.madeFor, sections: { ...now, sectionStarts } };
	Object.assign(song, retimeSections(song, retime), { madeFor });
	// Where this analysis heard none, the song still has those of the last one.
	const { detectedSections: sections } = song;
	if (sections && !areHeardAnew) song.detectedSections = retimeSections({ sections }, retime).sections;
}

function wereHeard(stems: StemsThen | undefined): stems is HeardStems {
	return Boolean(stems?.heardBpm);
}

/** Null where the bars are at their old times, or may be. */
function findNewTimes(
	song: SetlistSong,
	then: HeardStems,
	now: HeardStems,
): ((seconds: number) => number) | null {
	const { bpm, meterBeats } = sectionGrid(song);
	const beatSeconds = 60 / bpm;
	const barSeconds = meterBeats * beatSeconds;
	const stretch = stretchOfBars(then, now, barSeconds);
	if (stretch !== 1) return (seconds) => seconds * stretch;
	const delay = findDelay(then, now, barSeconds);
	const secondStart = song.sections?.[1]?.startSeconds ?? 0;
	const [firstHeard = 0] = heardWithinSong(then);
	// Where the user has divided the intro, the first of its parts may have become longer, or the last.
	const isIntroWhole = secondStart > firstHeard - SECTION_FLAG_TOLERANCE_SECONDS;
	if (delay === 0 || !isIntroWhole || secondStart + delay < beatSeconds) return null;
	return (seconds) => (seconds > 0 ? seconds + delay : seconds);
}

/**
 * How many times as long the bars are as when the sections were made; 1 where the song has no longer as many. A tempo
 * is never heard twice quite the same, so the length has to agree with it.
 */
function stretchOfBars(then: HeardStems, now: HeardStems, barSeconds: number): number {
	const beatsAgo = then.heardBpm / now.heardBpm;
	const missedBy = (stretch: number) => Math.abs(then.seconds * stretch - now.seconds);
	// A song that is half as long was cut: nobody plays it at twice its tempo.
	const stretches = COUNTS.map((count) => beatsAgo * count).filter(
		(stretch) => stretch > 0.6 && stretch < 1.7,
	);
	const [best = 1] = [1, ...stretches].sort((a, b) => missedBy(a) - missedBy(b));
	return missedBy(best) < barSeconds / 2 ? best : 1;
}

/**
 * By how many bars all sections begin later after a longer intro, or earlier after a shorter one, in seconds. 0 unless
 * each is found there. If the first is also found where it was, another part may have come behind it.
 */
function findDelay(then: HeardStems, now: HeardStems, barSeconds: number): number {
	const longerBy = now.seconds - then.seconds;
	const delay = Math.round(longerBy / barSeconds) * barSeconds;
	const isWholeBars = Math.abs(delay - longerBy) < barSeconds / 8;
	const starts = heardWithinSong(then);
	const [firstStart] = starts;
	if (!isWholeBars || !isSameBeat(now.heardBpm, then.heardBpm) || !firstStart) return 0;
	const isHeard = (start: number, withinSeconds: number) =>
		heardWithinSong(now).some((other) => Math.abs(other - start) < withinSeconds);
	const areFound = starts.every((start) => isHeard(start + delay, SECTION_FLAG_TOLERANCE_SECONDS));
	const staysPut = isHeard(firstStart, Math.min(SECTION_FLAG_TOLERANCE_SECONDS, Math.abs(delay) / 2));
	return areFound && !staysPut ? delay : 0;
}
