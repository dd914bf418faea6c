/*
 * Plans one MIDI clip for each section of every song, all on the AbleSet sections track. Locators
 * of sufficient confidence become start marks, or even parts of the song take their place, and
 * `planClips` then gives each mark its end, colour and note. A mark ends where the next one
 * begins, so marks must be in order of time. The songs must be in timeline order too, because the
 * song that follows helps to set where the sections end.
 */
import { groupBy } from "../../core/groupBy.ts";
import { roundTo } from "../../core/numbers.ts";
import { ABLESET_SECTIONS_TRACK_NAME } from "../../live-set/ableSetNotation.ts";
import type { PlannedLocator } from "../../planning/locatorPlan.ts";
import type { PlannedShow } from "../../planning/plannedShow.ts";
import type { TimelineSong } from "../../planning/setlistTimeline.ts";
import { sectionsEndBeat } from "../../planning/songHandover.ts";

/** The clips that show every song's sections, in the arrangement and in AbleSet. */
export interface MidiControlPlan {
	stage: "midi_control_plan";
	sectionsTrack: string;
	generatedClips: PlannedControlClip[];
	/**
	 * Typed so that nothing can be put in; the plan built here leaves it empty.
	 */
	controlEvents: never[];
	skippedControls: SkippedControl[];
	warnings: never[];
}

export interface PlannedControlClip {
	/** "section_span" in the plans made here. */
	type: string;
	targetTrack: string;
	songId: string;
	name: string;
	startBeat: number;
	durationBeats: number;
	/** An index of Live's palette. */
	color: number;
	notes: PlannedControlNote[];
	source: SectionMark["source"];
	confidence: number;
}

export interface PlannedControlNote {
	pitch: number;
	velocity: number;
	/** On the timeline, as the clip's. */
	startBeat: number;
	durationBeats: number;
}

export interface SkippedControl {
	type: "autotune_key" | "ableset" | "retune_speed" | "bypass";
	/**
	 * Set for "autotune_key" only; the other types are reported once for the whole show.
	 */
	songId?: string;
	reason: "skipped_low_confidence_key" | "skipped_no_ableset_plan" | "skipped_no_source_data";
}

/** Where a section begins. It lasts until the next one does. */
interface SectionMark {
	startBeat: number;
	name: string;
	source: "section_analysis" | "section_structural_fallback";
	confidence: number;
}

/**
 * A key at exactly this value still counts as sure.
 */
const KEY_CONFIDENCE = 0.7;

/** Marks that lie closer together mean the same place. */
const SHORTEST_SECTION_BEATS = 1 / 16;

// In each table the first word that a section's name holds decides.

/** Of the section clips in an exported set. The window has its own in `sectionColor.ts`. */
const SECTION_COLORS: ReadonlyMap<string, number> = new Map([
	["INTRO", 1],
	["VERSE", 17],
	["STROPHE", 17],
	["PRE", 14],
	["CHORUS", 0],
	["REFRAIN", 0],
	["HOOK", 0],
	["BRIDGE", 25],
	["SOLO", 9],
	["BREAK", 21],
	["INSTRUMENTAL", 12],
	["OUTRO", 5],
	["ENDING", 5],
	["STOP", 12],
	["SONG_START", 18],
]);
const OTHER_COLOR = 13;

/**
 * Order matters: "PRE" stands before "CHORUS", so "Pre-Chorus" gets 52 and not 55.
 */
const SECTION_PITCHES: ReadonlyMap<string, number> = new Map([
	["SONG START", 36],
	["INTRO", 48],
	["VERSE", 50],
	["PRE", 52],
	["CHORUS", 55],
	["BRIDGE", 57],
	["OUTRO", 60],
	["STOP", 35],
]);
const OTHER_PITCH = 60;

export function buildMidiControlPlan(
	{ songDeepAnalysis, timelinePlan, locatorPlan }: PlannedShow,
	{ sectionConfidenceThreshold = 0.5 }: { readonly sectionConfidenceThreshold?: number } = {},
): MidiControlPlan {
	const { songs } = timelinePlan;
	const locators = groupBy(locatorPlan.locatorPlan, ({ songId }) => songId);
	const unsureKeys = songDeepAnalysis.songs.filter(
		({ key, keyConfidence }) => !key || key === "unknown" || keyConfidence < KEY_CONFIDENCE,
	);
	return {
		stage: "midi_control_plan",
		sectionsTrack: ABLESET_SECTIONS_TRACK_NAME,
		generatedClips: songs.flatMap((song, index) => {
			// The last song has no successor and passes undefined.
			const endBeat = sectionsEndBeat(song, songs[index + 1]);
			// A song without any locator gets an empty list and so ends up with even parts.
			const marks = markSections(song, endBeat, locators.get(song.songId) ?? [], sectionConfidenceThreshold);
			return planClips(song.songId, endBeat, marks);
		}),
		controlEvents: [],
		skippedControls: [
			...unsureKeys.map(({ songId }) => ({
				type: "autotune_key" as const,
				songId,
				reason: "skipped_low_confidence_key" as const,
			})),
			{ type: "ableset", reason: "skipped_no_ableset_plan" },
			{ type: "retune_speed", reason: "skipped_no_source_data" },
			{ type: "bypass", reason: "skipped_no_source_data" },
		],
		warnings: [],
	};
}

/** The sections that the analysis is sure of, with an intro before the first; otherwise even parts. */
function markSections(
	{ contentStartBeat, barBeats }: TimelineSong,
	endBeat: number,
	locators: readonly PlannedLocator[],
	leastConfidence: number,
): SectionMark[] {
	// Sorting works on the new array that `flatMap` returns, so the plan's own locators keep their
	// order. Of two sections on the same beat the later in the list survives, because the earlier
	// gets no length and `planClips` drops it.
	const sections = locators
		.flatMap((locator): SectionMark[] =>
			locator.type === "section" && locator.confidence >= leastConfidence
				? [
						{
							startBeat: locator.beat,
							name: locator.clipName ?? locator.sectionName,
							source: "section_analysis",
							confidence: locator.confidence,
						},
					]
				: [],
		)
		.sort((a, b) => a.startBeat - b.startBeat);
	// One sure section is enough to avoid the even parts. These carry confidence 1 although no
	// analysis found them; `source` is what tells them apart.
	if (sections.length === 0) {
		return buildStructuralFallbackSections(contentStartBeat, endBeat, barBeats).map((span) => {
			return { ...span, source: "section_structural_fallback", confidence: 1 };
		});
	}
	// If the first section starts on the song's first beat, this intro has no length and
	// `planClips` drops it.
	return [
		{ startBeat: contentStartBeat, name: "Intro", source: "section_analysis", confidence: 1 },
		...sections,
	];
}

/** Even parts of whole bars: about sixteen bars each, at least four, and no more than eight parts. */
export function buildStructuralFallbackSections(
	startBeat: number,
	endBeat: number,
	barBeats: number,
): Pick<SectionMark, "startBeat" | "name">[] {
	// An unfinished bar at the end is not counted, so 36 beats in bars of five are seven bars.
	const bars = Math.floor((endBeat - startBeat) / barBeats);
	if (bars < 8) return [{ startBeat, name: "SONG" }];
	// The wish is one part per sixteen bars but at least three; the caps on its left win over it.
	// 61 bars give min(8, 15, 4) = 4 parts, nine bars give min(8, 2, 3) = 2. With eight bars or
	// more the count is never below 2, so there is always both an intro and an outro.
	const count = Math.min(8, Math.floor(bars / 4), Math.max(3, Math.round(bars / 16)));
	// Bars that do not divide evenly fall to the last part, since only starts are given out and
	// its end is the song's. With 61 bars in four parts, three have 15 and the last has 16.
	const barsEach = Math.floor(bars / count);
	return Array.from({ length: count }, (_, part) => ({
		startBeat: roundTo(3, startBeat + part * barsEach * barBeats),
		name: partName(part, count),
	}));
}

/**
 * The first and last names come before the numbering, so the parts between count from 1. A single
 * middle part needs no number.
 */
function partName(part: number, count: number): string {
	if (part === 0) return "INTRO";
	if (part === count - 1) return "OUTRO";
	return count === 3 ? "PART" : `PART ${part}`;
}

function planClips(songId: string, songEnd: number, marks: readonly SectionMark[]): PlannedControlClip[] {
	return marks
		.map((mark, index) => {
			// No clip may reach past the song's end. A mark that lies beyond it gets a negative
			// length here, and the filter below removes it along with those that are too short.
			// With marks at 4, 4 and 204 the first has length 0 and goes, while the second lasts
			// 200 beats.
			const endBeat = Math.min(marks[index + 1]?.startBeat ?? songEnd, songEnd);
			return { ...mark, durationBeats: roundTo(3, endBeat - mark.startBeat) };
		})
		.filter(({ durationBeats }) => durationBeats >= SHORTEST_SECTION_BEATS)
		.map(({ name, startBeat, durationBeats, source, confidence }) => ({
			type: "section_span",
			targetTrack: ABLESET_SECTIONS_TRACK_NAME,
			songId,
			name,
			startBeat,
			durationBeats,
			color: sectionTypeColor(name),
			notes: [{ pitch: sectionPitch(name), velocity: 100, startBeat, durationBeats }],
			source,
			confidence,
		}));
}

function sectionTypeColor(name: string): number {
	// `??` and not `||`, because 0 is a real colour here, that of a chorus.
	return findByWord(SECTION_COLORS, name) ?? OTHER_COLOR;
}

function sectionPitch(name: string): number {
	return findByWord(SECTION_PITCHES, name) ?? OTHER_PITCH;
}

/**
 * Goes through the table in its own order and takes the first entry found anywhere in the name, in
 * whatever case. The order of words in the name plays no part: "Chorus after verse" is found as
 * "VERSE".
 */
function findByWord(table: ReadonlyMap<string, number>, name: string): number | undefined {
	const words = name.toUpperCase();
	return Array.from(table).find(([word]) => words.includes(word))?.[1];
}
