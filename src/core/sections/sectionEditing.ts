import { clamp } from "../clamp.ts";
import { roundTo } from "../numbers.ts";
import type { BandCount } from "./bandCount.ts";
import { baseLabel, handSetUnit } from "./sectionGrid.ts";

/** One section of a song. */
export interface SectionRecord {
	name: string;
	startSeconds: number;
	endSeconds: number;
	/** 0 to 1; 1 for every section that the user made or changed. */
	confidence: number;
	/** "user" for every section that the user made or moved, else the analysis that found it. */
	source?: string;
	/** The user chose the name of a section that the analysis found. */
	nameSource?: "user";
}

/** Tells the page how the options of sections follow an edit; to be applied in order to every flag map. */
export type SectionFlagOp = { op: "remap"; old: number; new: number } | { op: "delete"; old: number };

/** The maps of a song that follow section edits. */
export const SECTION_FLAG_MAPS = [
	"sectionCues",
	"sectionCueLeads",
	"sectionLoops",
	"sectionPause",
	"sectionQuickJump",
	"sectionLoopFull",
] as const;

export interface SectionEditResult {
	/** The list that was given when the edit changed nothing. */
	sections: SectionRecord[];
	flagOps: SectionFlagOp[];
	selectedIndex: number | null;
}

/** What edits in time need to know of the song. */
export interface SongGrid {
	bpm: number | null;
	meterBeats: number;
	durationSeconds: number;
	/** Where the beats do not come evenly. */
	count?: BandCount | null;
}

/** Starts are held to the millisecond, so two of them can lie that much nearer than they should. */
const MILLISECOND = 0.001;

const NUMBERED_TYPES = new Set(["verse", "chorus", "drop"]);

export function renameSection(sections: SectionRecord[], index: number, name: string): SectionEditResult {
	if (!sections[index]) return unchanged(sections, index);
	return changed(sections, index, { [index]: { name: name.trim() || "Section" } });
}

export function setSectionType(sections: SectionRecord[], index: number, type: string): SectionEditResult {
	return renameSection(sections, index, autoName(sections, index, type));
}

/** The name of a section that gets this type: verses, choruses and drops are numbered. */
export function autoName(sections: SectionRecord[], index: number, type: string): string {
	const name = type.trim() || "Section";
	const label = name.toLowerCase();
	if (!NUMBERED_TYPES.has(label)) return name;
	const before = sections
		.slice(0, index)
		.filter((section) => baseLabel(section.name).toLowerCase() === label);
	return `${name} ${before.length + 1}`;
}

/** Moves the start of a section, and with it the end of the one before; at least a beat stays of each. */
export function moveBoundary(
	sections: SectionRecord[],
	index: number,
	newStartSeconds: number,
	grid: SongGrid,
): SectionEditResult {
	const beat = beatSeconds(grid.bpm);
	const section = sections[index];
	const previous = sections[index - 1];
	if (!beat || !section || !previous) return unchanged(sections, index);
	const lowest = previous.startSeconds + beat;
	const highest = (sections[index + 1]?.startSeconds ?? grid.durationSeconds) - beat;
	if (highest < lowest - MILLISECOND) return unchanged(sections, index);
	const start = toMilliseconds(clamp(snapToBeat(newStartSeconds, grid), lowest, highest));
	if (start === section.startSeconds) return unchanged(sections, index);
	return changed(sections, index, { [index - 1]: { endSeconds: start }, [index]: { startSeconds: start } }, [
		{ op: "remap", old: section.startSeconds, new: start },
	]);
}

/** Splits the section at a time; nearer than a beat to a boundary there is no room for another one. */
export function addSectionAt(
	sections: SectionRecord[],
	atSeconds: number,
	{ name = "Neue Section", ...grid }: SongGrid & { name?: string },
): SectionEditResult & { error?: "no_grid" | "too_close" } {
	const beat = beatSeconds(grid.bpm);
	const start = toMilliseconds(snapToBeat(atSeconds, grid));
	const index = Math.max(
		0,
		sections.findLastIndex((section) => section.startSeconds <= start),
	);
	const split = sections[index];
	if (!beat || !split) return { ...unchanged(sections, null), error: "no_grid" };
	const end = sections[index + 1]?.startSeconds ?? grid.durationSeconds;
	if (Math.min(start - split.startSeconds, end - start) < beat - MILLISECOND) {
		return { ...unchanged(sections, index), error: "too_close" };
	}
	const added = {
		name: name.trim() || "Section",
		startSeconds: start,
		endSeconds: end,
		confidence: 1,
		source: "user",
	};
	const result = changed(sections, index + 1, { [index]: { endSeconds: start } });
	return { ...result, sections: result.sections.toSpliced(index + 1, 0, added) };
}

/** The section before takes over the span; for the first one the section after it does. */
export function deleteSection(sections: SectionRecord[], index: number): SectionEditResult {
	const removed = sections[index];
	const heir = sections[index === 0 ? 1 : index - 1];
	if (!removed || !heir) return unchanged(sections, index);
	const flagOps: SectionFlagOp[] = [{ op: "delete", old: removed.startSeconds }];
	if (index === 0) flagOps.push({ op: "remap", old: heir.startSeconds, new: 0 });
	const result = changed(
		sections,
		Math.max(0, index - 1),
		index === 0 ? { 1: { startSeconds: 0 } } : { [index - 1]: { endSeconds: removed.endSeconds } },
		flagOps,
	);
	return { ...result, sections: result.sections.toSpliced(index, 1) };
}

/** Exchanges the names of two sections; times and options stay where they are. */
export function swapSections(
	sections: SectionRecord[],
	index: number,
	otherIndex: number,
): SectionEditResult {
	const section = sections[index];
	const other = sections[otherIndex];
	if (!section || !other || section === other) return unchanged(sections, index);
	return changed(sections, index, { [index]: { name: other.name }, [otherIndex]: { name: section.name } });
}

/** Lets a detected list begin at 0 and end with the song. No edit by the user, so nothing is marked as one. */
export function ensureFullCoverage(
	sections: SectionRecord[],
	durationSeconds: number,
): SectionEditResult & { changed: boolean } {
	const covered = sections.map((section) => ({ ...section }));
	const first = covered[0];
	const last = covered.at(-1);
	const flagOps: SectionFlagOp[] = [];
	if (!first || !last) return { ...unchanged(sections, null), changed: false };
	if (first.startSeconds > 0.0001) {
		flagOps.push({ op: "remap", old: first.startSeconds, new: 0 });
		first.startSeconds = 0;
	}
	const endsEarly = last.endSeconds < durationSeconds - 0.0001;
	if (endsEarly) last.endSeconds = toMilliseconds(durationSeconds);
	return { sections: covered, flagOps, selectedIndex: null, changed: endsEarly || flagOps.length > 0 };
}

export function resetToDetected(detectedSections: SectionRecord[] = []): SectionEditResult {
	return {
		sections: detectedSections.map((section) => ({ ...section })),
		flagOps: [],
		selectedIndex: detectedSections.length > 0 ? 0 : null,
	};
}

/** Null without a tempo: then there is no grid. */
export function beatSeconds(bpm: number | null): number | null {
	return bpm && bpm > 0 ? 60 / bpm : null;
}

export function barSeconds(bpm: number | null, meterBeats: number): number | null {
	const beat = beatSeconds(bpm);
	return beat && meterBeats > 0 ? beat * meterBeats : null;
}

/** From one place where a section can begin to the next: a beat, or less where a bar line needs it. */
export function stepSeconds(bpm: number | null, meterBeats: number): number | null {
	const beat = beatSeconds(bpm);
	return beat && beat * handSetUnit(meterBeats);
}

/** The nearest place where a section can begin, or so many steps further. */
export function snapToBeat(seconds: number, { bpm, meterBeats, count }: SongGrid, steps = 0): number {
	if (!bpm) return snapTo(null, seconds);
	const unit = handSetUnit(meterBeats);
	const beat = (seconds * bpm) / 60;
	const counted = snapTo(unit, count?.counted(beat) ?? beat) + steps * unit;
	return ((count?.inSet(counted) ?? counted) * 60) / bpm;
}

export function snapTo(step: number | null, seconds: number): number {
	return Math.max(0, step ? Math.round(seconds / step) * step : seconds) || 0;
}

export function toMilliseconds(seconds: number): number {
	return roundTo(3, seconds);
}

export function unchanged(sections: SectionRecord[], selectedIndex: number | null): SectionEditResult {
	return { sections, flagOps: [], selectedIndex };
}

export function changed(
	sections: SectionRecord[],
	selectedIndex: number,
	changes: Record<number, Partial<SectionRecord>>,
	flagOps: SectionFlagOp[] = [],
): SectionEditResult {
	const edited = sections.map((section, index) =>
		changes[index] ? stamp({ ...section, ...changes[index] }) : { ...section },
	);
	return { sections: edited, flagOps, selectedIndex };
}

/** Marks a section as the user's, which keeps the build from renaming, merging or moving it to a bar. */
function stamp(section: SectionRecord): SectionRecord {
	return { ...section, source: "user", confidence: 1 };
}
