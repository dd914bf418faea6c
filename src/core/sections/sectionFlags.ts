/**
 * An option that belongs to sections of a song. The key is the section's start in seconds, because page
 * and build number their sections differently; a lookup allows for starts that drifted in between.
 */
export type SectionFlagMap<Value extends SectionFlag = SectionFlag> = Record<string, Value>;

export type SectionFlag = string | number | boolean;

/** A section's start as records and files hold it. */
export type SectionStart = number | string | null | undefined;

/** Where a section lies, as far as it is known. */
export interface SectionSpan {
	readonly startSeconds: number | null;
	readonly endSeconds: number | null;
}

type MaybeMap<Value extends SectionFlag> = Readonly<SectionFlagMap<Value>> | null | undefined;

export const SECTION_FLAG_PRECISION_SECONDS = 0.1;
export const SECTION_FLAG_TOLERANCE_SECONDS = 3;

/** The key of a section's start, such as "85.1"; null without a usable start. */
export function sectionFlagKey(startSeconds: SectionStart): string | null {
	const seconds = toSeconds(startSeconds);
	if (!Number.isFinite(seconds) || seconds < 0) return null;
	// Stored keys were made by this division; a multiplication by 10 rounds some starts differently.
	return (Math.round(seconds / SECTION_FLAG_PRECISION_SECONDS) / 10).toFixed(1);
}

/** The value nearest to a time, within the tolerance; of two equally near ones the first. */
export function resolveSectionFlag<Value extends SectionFlag>(
	flagsMap: MaybeMap<Value>,
	targetSeconds: SectionStart,
	toleranceSec = SECTION_FLAG_TOLERANCE_SECONDS,
): Value | undefined {
	const target = toSeconds(targetSeconds);
	let nearest: Value | undefined;
	let smallestDistance = Number.POSITIVE_INFINITY;
	for (const [key, value] of Object.entries(flagsMap ?? {})) {
		const distance = Math.abs(toSeconds(key) - target);
		if (distance <= Math.max(0, toleranceSec) && distance < smallestDistance) {
			smallestDistance = distance;
			nearest = value;
		}
	}
	return nearest;
}

/**
 * The option of one section of a list: looks at most half-way to the nearest other section, so that no
 * section gets its neighbour's option. Behind the last one, the project may have those of a longer version.
 */
export function sectionOption<Value extends SectionFlag>(
	flagsMap: MaybeMap<Value>,
	sections: readonly SectionSpan[],
	index: number,
): Value | undefined {
	const start = sections[index]?.startSeconds ?? null;
	return start === null ? undefined : resolveSectionFlag(flagsMap, start, reachAround(start, sections));
}

function reachAround(start: number, sections: readonly SectionSpan[]): number {
	const neighbours = [
		...sections.map(({ startSeconds }) => startSeconds ?? start),
		sections.at(-1)?.endSeconds ?? start,
	];
	let reach = SECTION_FLAG_TOLERANCE_SECONDS;
	for (const neighbour of neighbours) {
		if (neighbour !== start) reach = Math.min(reach, Math.abs(neighbour - start) / 2);
	}
	return reach;
}

/**
 * Moves the option that each section finds to the key of its own start, by which it is edited. One without
 * a section keeps its place: the next analysis may find its section again.
 */
export function settleSectionFlags<Value extends SectionFlag>(
	flagsMap: MaybeMap<Value>,
	sections: readonly (SectionSpan & { readonly startSeconds: number })[],
): SectionFlagMap<Value> {
	const withoutSection: SectionFlagMap<Value> = { ...flagsMap };
	const settled: SectionFlagMap<Value> = {};
	for (const { startSeconds } of sections) {
		const reach = reachAround(startSeconds, sections);
		const value = resolveSectionFlag(withoutSection, startSeconds, reach);
		const ownKey = sectionFlagKey(startSeconds);
		for (const key of Object.keys(withoutSection)) {
			if (Math.abs(toSeconds(key) - startSeconds) <= reach) delete withoutSection[key];
		}
		if (value !== undefined && ownKey !== null) settled[ownKey] = value;
	}
	return { ...withoutSection, ...settled };
}

/** Gives maps of older projects, keyed by section index, their keys in seconds. */
export function migrateSectionFlagsFromIndex<Value extends SectionFlag>(
	flagsMap: MaybeMap<Value>,
	sections: readonly { readonly startSeconds: SectionStart }[] = [],
): SectionFlagMap<Value> {
	const migrated: SectionFlagMap<Value> = {};
	// Index keys come first in a record, so an entry that is already in seconds wins.
	for (const [key, value] of Object.entries(flagsMap ?? {})) {
		const newKey = /^\d+$/.test(key) ? sectionFlagKey(sections[Number(key)]?.startSeconds) : key;
		if (newKey !== null) migrated[newKey] = value;
	}
	return migrated;
}

/** Moves the option of a section whose start moved; one that is already at the new start gives way. */
export function remapSectionFlagKey<Value extends SectionFlag>(
	flagsMap: MaybeMap<Value>,
	oldStartSeconds: SectionStart,
	newStartSeconds: SectionStart,
): SectionFlagMap<Value> {
	const oldKey = sectionFlagKey(oldStartSeconds);
	const newKey = sectionFlagKey(newStartSeconds);
	const value = oldKey === null ? undefined : flagsMap?.[oldKey];
	if (value === undefined || newKey === oldKey) return { ...flagsMap };
	const flags = deleteSectionFlagKey(flagsMap, oldStartSeconds);
	if (newKey !== null) flags[newKey] = value;
	return flags;
}

export function deleteSectionFlagKey<Value extends SectionFlag>(
	flagsMap: MaybeMap<Value>,
	startSeconds: SectionStart,
): SectionFlagMap<Value> {
	const removedKey = sectionFlagKey(startSeconds);
	return Object.fromEntries(Object.entries(flagsMap ?? {}).filter(([key]) => key !== removedKey));
}

function toSeconds(value: SectionStart): number {
	return String(value ?? "").trim() === "" ? Number.NaN : Number(value);
}
