/** A section in beats from the song's start, on its way to the grid of Live's timeline. */
export interface GridSection {
	name: string;
	startBeat: number;
	endBeat?: number | null;
	startSeconds?: number;
	endSeconds?: number;
	source?: string;
	nameSource?: "user";
}

/** Lengths are rounded, and recordings run on a little. */
const SHORTEST_SECTION_BEATS = 0.1;

type Meter = string | number | null | undefined;

/** Quarter-note beats per bar, which Live's timeline counts: 3 in 6/8, 3.5 in 7/8. */
export function meterBeatsForSong(song: { timeSignature?: Meter; meter?: Meter; timeSig?: Meter }): number {
	const meter = song.timeSignature ?? song.meter ?? song.timeSig;
	if (typeof meter === "number") return barLength(Math.round(meter));
	const [, numerator, denominator] = /^\s*(\d{1,2})\s*\/\s*(\d{1,2})\s*$/.exec(meter ?? "") ?? [];
	return barLength((Number(numerator) * 4) / Number(denominator));
}

/**
 * Puts detected starts on the nearest bar and hand-set ones on the nearest beat, and closes the gaps. Of
 * sections that land on the same place one stays: the hand-set one, else the one that the user named, else the first.
 */
export function quantizeSectionsToBarGrid<Section extends GridSection>(
	sections: readonly Section[],
	options: { meterBeats?: number; songEndBeat?: number | null } = {},
) {
	const meterBeats = barLength(options.meterBeats);
	const sorted = sections
		.filter((section) => Number.isFinite(section.startBeat))
		.sort((a, b) => a.startBeat - b.startBeat);
	const placed: PlacedSection<Section>[] = [];
	for (const section of sorted) {
		const unit = gridUnit(section, meterBeats);
		const start = snap(section.startBeat, unit);
		place(placed, { section, unit, start, reach: Math.max(start, section.endBeat ?? start) });
	}
	const songEnd = snap(options.songEndBeat ?? Number.NaN, meterBeats);
	return {
		sections: placed.map(({ section, start, reach, unit }, index) => {
			const lastEnd = songEnd > start ? songEnd : Math.max(start + unit, snap(reach, unit));
			const end = placed[index + 1]?.start ?? lastEnd;
			return { ...section, startBeat: start, endBeat: Math.max(start + 1, end) };
		}),
		meterBeats,
		snappedCount: placed.filter(({ section, start }) => Math.abs(section.startBeat - start) > 0.001).length,
		mergedCount: sorted.length - placed.length,
	};
}

/** Whether a section begins before the song ends, once it lies on the grid. */
export function beginsInSong(
	section: Pick<GridSection, "startBeat" | "source">,
	{ meterBeats, songEndBeat }: { meterBeats: number; songEndBeat: number },
): boolean {
	const start = snap(section.startBeat, gridUnit(section, meterBeats));
	return songEndBeat - start >= SHORTEST_SECTION_BEATS;
}

/** A detected section lies on a bar, a hand-set one on a beat. */
function gridUnit(section: Pick<GridSection, "source">, meterBeats: number): number {
	return isHandSet(section) ? handSetUnit(meterBeats) : meterBeats;
}

/** Where a bar ends between two quarters, so does a beat. */
export function handSetUnit(meterBeats: number): number {
	return [1, 0.5].find((length) => meterBeats % length === 0) ?? 0.25;
}

interface PlacedSection<Section> {
	section: Section;
	/** The grid that the section lies on: a beat or a bar. */
	unit: number;
	start: number;
	/** Where it ends if no other section follows. */
	reach: number;
}

function place<Section extends GridSection>(
	placed: PlacedSection<Section>[],
	next: PlacedSection<Section>,
): void {
	const last = placed.at(-1);
	if (!last || next.start > last.start) {
		placed.push(next);
	} else if (shareOfUser(next.section) > shareOfUser(last.section)) {
		placed.pop();
		place(placed, { ...next, reach: Math.max(next.reach, last.reach) });
	} else {
		last.reach = Math.max(last.reach, next.reach);
	}
}

/** Merges slivers into a neighbour and numbers repeated names; a list that the user edited stays as it is. */
export function mergeAndRenumberSections<Section extends GridSection & { endBeat: number }>(
	sections: readonly Section[],
	{ minBeats = 0 }: { minBeats?: number } = {},
): { sections: Section[]; mergedSameLabel: 0; mergedShort: number; userAuthored?: true } {
	if (sections.some((section) => shareOfUser(section) > 0)) {
		return {
			sections: sections.map((section) => ({ ...section })),
			mergedSameLabel: 0,
			mergedShort: 0,
			userAuthored: true,
		};
	}
	const merged = mergeShortSections(sections, minBeats);
	return {
		sections: renumber(merged),
		mergedSameLabel: 0,
		mergedShort: sections.length - merged.length,
	};
}

function mergeShortSections<Section extends GridSection & { endBeat: number }>(
	sections: readonly Section[],
	minBeats: number,
): Section[] {
	const kept: Section[] = [];
	let leadIn: Section | undefined;
	for (const [index, original] of sections.entries()) {
		const section: Section = leadIn
			? {
					...original,
					startBeat: leadIn.startBeat,
					startSeconds: leadIn.startSeconds ?? original.startSeconds,
				}
			: original;
		leadIn = undefined;
		const previous = kept.at(-1);
		if (section.endBeat - section.startBeat >= minBeats) {
			kept.push(section);
		} else if (previous) {
			kept[kept.length - 1] = {
				...previous,
				endBeat: Math.max(previous.endBeat, section.endBeat),
				endSeconds: section.endSeconds ?? previous.endSeconds,
			};
		} else if (index < sections.length - 1) {
			leadIn = section;
		} else {
			kept.push(section);
		}
	}
	return kept;
}

function renumber<Section extends GridSection>(sections: readonly Section[]): Section[] {
	const total = new Map<string, number>();
	for (const { name } of sections) total.set(baseLabel(name), (total.get(baseLabel(name)) ?? 0) + 1);
	const used = new Map<string, number>();
	return sections.map((section) => {
		const label = baseLabel(section.name);
		const number = (used.get(label) ?? 0) + 1;
		used.set(label, number);
		return { ...section, name: total.get(label) === 1 ? label : `${label} ${number}` };
	});
}

/** A section's name without its number: "Verse 2" is a "Verse". */
export function baseLabel(name: string | null | undefined): string {
	return (name ?? "").replace(/\s+\d+\s*$/, "").trim() || "Section";
}

/** 2 for a place that the user chose, 1 for a name alone. */
function shareOfUser(section: Pick<GridSection, "source" | "nameSource">): number {
	return isHandSet(section) ? 2 : section.nameSource === "user" ? 1 : 0;
}

function isHandSet(section: Pick<GridSection, "source">): boolean {
	return /user/i.test(section.source ?? "");
}

function barLength(meterBeats = 4): number {
	return meterBeats > 0 && Number.isFinite(meterBeats) ? meterBeats : 4;
}

function snap(beat: number, unit: number): number {
	return Math.max(0, Math.round(beat / unit) * unit);
}
