import { getSongSections } from "../../analysis/songs/songSections.ts";
import { roundTo } from "../../core/numbers.ts";
import { NO_HEARD_CLICK, type SongModel } from "../../core/project/songModel.ts";
import { followClick } from "../../core/sections/bandCount.ts";
import { type SectionSpan, sectionOption } from "../../core/sections/sectionFlags.ts";
import { meterPulseGrid, type PulseGrid } from "../../planning/pulseGrid.ts";
import type { TimelineSong } from "../../planning/setlistTimeline.ts";
import { sectionsEndBeat } from "../../planning/songHandover.ts";

/** A note at its place in the arrangement, in quarter-note beats. */
export interface CueNote {
	pitch: number;
	beat: number;
	durationBeats: number;
	velocity: number;
}

interface CueSection {
	beat: number;
	/** Whether it begins with the song. */
	isFirst: boolean;
	cueId: string;
	hasLongLead: boolean;
	isLooped: boolean;
	leadIn: LeadIn;
}

/** Where the timeline has a song. */
export type SongPlace = Pick<
	TimelineSong,
	| "songId"
	| "title"
	| "startBeat"
	| "contentStartBeat"
	| "endBeat"
	| "stopBeat"
	| "suppressStopMarker"
	| "bpm"
	| "meter"
	| "barBeats"
>;

/** A song as the click and the voices need it. */
export interface CuePlanSong {
	place: SongPlace;
	settings: Partial<SongModel>;
	grid: CountedBeats;
	leadIn: LeadIn;
	/** Those before the next song's locator, with which they end. */
	sections: CueSection[];
	sectionsEndBeat: number;
}

interface CountedBeats extends PulseGrid {
	/** Into which the song is counted. It may begin later than the files. */
	firstBarBeat: number;
	/** Before which its first section is named. */
	announcedBeat: number;
	/** Up to where the band's own click is silent. */
	silentUntilBeat: number;
	/** Where the band has counted so many beats less. */
	before: (beat: number, beats: number) => number;
	nearest: (beat: number) => number;
}

/** What sounds before the first beat of a song or a section. */
interface LeadIn {
	/** A song that joins without a count-in is announced in the bars of the one before. */
	grid: CountedBeats;
	/** Numbers before it would be spoken in another tempo. */
	countsFrom: number;
	/**
	 * A name before it would seem to be that of the section before. After a pause, playback begins at the song's marker,
	 * and nobody hears what comes before that.
	 */
	cuesFrom: number;
}

/** The notes that play the words of a drum rack. */
export type Words = ReadonlyMap<string, number>;

const CLICK_BEATS = 1 / 16;
const VOICE_BEATS = 0.5;
/** Positions that differ by less are one. */
const SAME_BEAT = 1e-6;

/** The neighbours are null at the ends of the show. */
export function createCuePlanSong(
	place: SongPlace,
	settings: Partial<SongModel>,
	{ previous, next }: { previous: CuePlanSong | null; next: SongPlace | null },
): CuePlanSong {
	const grid = countBeats(place, settings);
	const leadIn = planLeadIn(place, grid, previous);
	const endBeat = sectionsEndBeat(place, next ?? undefined);
	const sections = placeSections(place, settings, grid, leadIn).filter(({ beat }) => beat < endBeat);
	return { place, settings, grid, leadIn, sections, sectionsEndBeat: endBeat };
}

function countBeats(
	{ contentStartBeat, bpm, meter, barBeats }: SongPlace,
	{ changingClick, heardClick: { opening } = NO_HEARD_CLICK }: Partial<SongModel>,
): CountedBeats {
	const grid = meterPulseGrid(meter, barBeats);
	const { pulseBeats } = grid;
	const beatOf = (seconds: number) => contentStartBeat + (seconds * bpm) / 60;
	const firstBarBeat = beatOf(opening.firstBarSeconds);
	const silentUntilBeat = beatOf(opening.clickSeconds) - pulseBeats / 2;
	const { counted, inSet } = followClick(changingClick?.beats, pulseBeats, bpm);
	const countAt = (beat: number) => counted(beat - contentStartBeat);
	const beatAt = (count: number) => contentStartBeat + inSet(count);
	return {
		...grid,
		firstBarBeat,
		announcedBeat: firstBarBeat + opening.countedBars * grid.barBeats,
		silentUntilBeat,
		before: (beat, beats) => (beat === firstBarBeat ? beat - beats : beatAt(countAt(beat) - beats)),
		nearest: (beat) => beatAt(Math.round(countAt(beat) / pulseBeats) * pulseBeats),
	};
}

function planLeadIn(
	{ startBeat, contentStartBeat }: SongPlace,
	grid: CountedBeats,
	previous: CuePlanSong | null,
): LeadIn {
	if (!previous || startBeat > previous.place.stopBeat) {
		return { grid, countsFrom: startBeat, cuesFrom: startBeat };
	}
	const cuesFrom = lastNamedBeat(previous.sections) ?? previous.place.contentStartBeat;
	const countsInFiles = grid.announcedBeat - grid.barBeats > contentStartBeat - SAME_BEAT;
	if (startBeat < contentStartBeat || countsInFiles) return { grid, countsFrom: startBeat, cuesFrom };
	return { grid: previous.grid, countsFrom: previous.place.startBeat, cuesFrom };
}

function lastNamedBeat(sections: readonly Pick<CueSection, "beat" | "cueId">[]): number | undefined {
	return sections.findLast(({ cueId }) => cueId)?.beat;
}

/** Each section lies where its locator stands, and always on a click. */
function placeSections(
	{ contentStartBeat, endBeat, bpm, meter }: SongPlace,
	settings: Partial<SongModel>,
	grid: CountedBeats,
	songLeadIn: LeadIn,
): CueSection[] {
	const { sections = [], changingClick, sectionCues, sectionLoops } = settings;
	if (sections.length === 0) return [];
	const song = { sections, timeSignature: meter, changingClick };
	const { sections: placed } = getSongSections(song, endBeat - contentStartBeat, bpm);
	const cueSections = placed.map(({ startBeat }, index) => ({
		beat: startBeat === 0 ? grid.announcedBeat : grid.nearest(contentStartBeat + startBeat),
		isFirst: startBeat === 0,
		cueId: sectionOption(sectionCues, placed, index) ?? "",
		hasLongLead: leadForSection(settings, placed, index) === "four_bars",
		// The count is of all passes: one is no loop.
		isLooped: Number(sectionOption(sectionLoops, placed, index)) > 1,
	}));
	return cueSections.map((section, index) => {
		if (section.isFirst) return { ...section, leadIn: songLeadIn };
		const cuesFrom = lastNamedBeat(cueSections.slice(0, index)) ?? contentStartBeat;
		return { ...section, leadIn: { grid, countsFrom: contentStartBeat, cuesFrom } };
	});
}

function leadForSection(
	{ sectionCueLeads }: Partial<SongModel>,
	sections: readonly SectionSpan[],
	index: number,
): string {
	return sectionOption(sectionCueLeads, sections, index) ?? "last_bar";
}

/** The clicks from the start of the files up to `endBeat`, the first of each bar accented. */
export function planClickNotes(
	{ place: { contentStartBeat }, settings, grid }: CuePlanSong,
	{ down, up, eighth }: { down: number; up: number; eighth: number },
	endBeat: number,
): CueNote[] {
	const { enabled = true, noteValue = "1/4" } = settings.click ?? {};
	if (!enabled) return [];
	const { pulseBeats, pulsesPerBar, barBeats, firstBarBeat } = grid;
	const between = partsOfPulse(noteValue, pulseBeats);
	const click = (pitch: number, beat: number, velocity: number): CueNote[] =>
		beat > contentStartBeat - SAME_BEAT && beat < endBeat - SAME_BEAT
			? [{ pitch, beat: roundTo(3, beat), durationBeats: CLICK_BEATS, velocity }]
			: [];

	// Whole bars: a few clicks before the band's own would be taken for a part of its count.
	const barsBefore = Math.trunc((firstBarBeat - contentStartBeat) / barBeats + SAME_BEAT);
	const barLine = firstBarBeat - barsBefore * barBeats;
	const pulses = Math.ceil((endBeat - barLine) / pulseBeats);
	return Array.from({ length: Math.max(0, pulses) }, (_, pulse) => {
		const beat = barLine + pulse * pulseBeats;
		const pulseOfBar = pulse % pulsesPerBar;
		if (!isClicked(noteValue, pulseOfBar)) return [];
		return [
			...(pulseOfBar === 0 ? click(up, beat, 110) : click(down, beat, 90)),
			...between.flatMap((part) => click(eighth, beat + part, 70)),
		];
	}).flat();
}

function isClicked(noteValue: string, pulseOfBar: number): boolean {
	if (noteValue === "1/1") return pulseOfBar === 0;
	return noteValue !== "1/2" || pulseOfBar % 2 === 0;
}

/** Where clicks lie between two beats. Only a quarter has an eighth half-way. */
function partsOfPulse(noteValue: string, pulseBeats: number): number[] {
	if (noteValue === "1/8") return pulseBeats === 1 ? [0.5] : [];
	const sixteenths = noteValue === "1/16" ? pulseBeats * 4 : 1;
	return Array.from({ length: sixteenths - 1 }, (_, part) => (part + 1) / 4);
}

/** "2, 3, 4" into the song, as far as its count-in has beats for them. */
export function planCountInNotes(song: CuePlanSong, words: Words): CueNote[] {
	const pulses = Math.round((Number(song.settings.click?.countIn) || 0) * song.grid.pulsesPerBar);
	return countInto(song.grid.firstBarBeat, song.grid, words).slice(0, Math.max(0, pulses));
}

/** "2, 3, 4" into every section that is announced four bars ahead. */
export function planSectionCountInNotes({ sections }: CuePlanSong, words: Words): CueNote[] {
	return sections
		.filter(({ cueId, hasLongLead }) => cueId && hasLongLead)
		.flatMap(({ beat: sectionBeat, leadIn: { grid, countsFrom } }) =>
			countInto(sectionBeat, grid, words).filter(({ beat }) => beat >= countsFrom),
		);
}

/** The last number first. In a bar of three, nobody counts to four. */
function countInto(
	beat: number,
	{ pulseBeats, pulsesPerBar, before }: CountedBeats,
	words: Words,
): CueNote[] {
	const numbers = pulsesPerBar === 3 ? ["3", "2"] : ["4", "3", "2"];
	return numbers.flatMap((word, index) => say(words, word, before(beat, (index + 1) * pulseBeats)));
}

/** The beats that a count takes, with the one before "2", on which the cue is spoken: a bar, or four beats. */
function beatsOfCount({ pulseBeats, pulsesPerBar }: PulseGrid): number {
	return (pulsesPerBar < 3 ? 4 : pulsesPerBar) * pulseBeats;
}

/** "Intro, 2, 3, 4", unless the count begins with the name of the first section. */
export function planIntroCue(
	{ grid: { announcedBeat }, settings, leadIn }: CuePlanSong,
	words: Words,
	sectionNames: readonly CueNote[],
): CueNote[] {
	const introBeat = leadIn.grid.before(announcedBeat, beatsOfCount(leadIn.grid));
	const isNamed = sectionNames.some(({ beat }) => beat >= introBeat && beat < announcedBeat);
	return settings.introCue === false || isNamed ? [] : say(words, "intro", introBeat);
}

/** The name of each section, one bar or four bars before it, or right before its count. */
export function planSectionCueNotes({ place, sections }: CuePlanSong, words: Words): CueNote[] {
	return sections.flatMap((section) => say(words, section.cueId, cueBeatOf(section, place)));
}

function cueBeatOf(
	{ beat, isFirst, hasLongLead, leadIn: { grid, cuesFrom } }: CueSection,
	{ startBeat, contentStartBeat }: SongPlace,
): number {
	const aheadBeat = grid.before(beat, (hasLongLead ? 4 : 1) * grid.barBeats);
	const cueBeat = isFirst ? aheadBeat : Math.max(grid.firstBarBeat, aheadBeat);
	const hasRoom = hasLongLead ? cueBeat >= cuesFrom : !isFirst || startBeat === contentStartBeat;
	if (hasRoom) return cueBeat;
	// On the free beat before the numbers or, in short bars, in place of one.
	const beforeCount = grid.before(beat, beatsOfCount(grid));
	// A song that follows a gap without a count has no beat for it.
	return cuesFrom < beat ? Math.max(cuesFrom, beforeCount) : beforeCount;
}

/** "Repeat, 2, 3, 4" in the last bar of every looped section. */
export function planLoopRepeatNotes(
	{ sections, sectionsEndBeat, grid }: CuePlanSong,
	words: Words,
): CueNote[] {
	const { barBeats, pulseBeats, pulsesPerBar, before } = grid;
	return sections.flatMap(({ beat, isLooped }, index) => {
		const endBeat = sections[index + 1]?.beat ?? sectionsEndBeat;
		if (!isLooped || before(endBeat, barBeats) < beat - SAME_BEAT) return [];
		const spoken = ["repeat", "2", "3", "4"].slice(0, pulsesPerBar);
		return spoken.flatMap((word, pulse) => say(words, word, before(endBeat, barBeats - pulse * pulseBeats)));
	});
}

/** Nothing when the rack lacks the word or the set has not begun yet. */
function say(words: Words, word: string, beat: number): CueNote[] {
	const pitch = words.get(word);
	if (pitch === undefined || beat < 0) return [];
	return [{ pitch, beat: roundTo(3, beat), durationBeats: VOICE_BEATS, velocity: 100 }];
}
