import { clamp } from "../core/clamp.ts";
import {
	barSeconds,
	changed,
	type SectionEditResult,
	type SectionFlagOp,
	type SectionRecord,
	type SongGrid,
	snapTo,
	toMilliseconds,
	unchanged,
} from "../core/sections/sectionEditing.ts";
import type { SectionFlagMap } from "../core/sections/sectionFlags.ts";

// Waits for an editor in which whole sections are dragged.

type FlagMap = Readonly<SectionFlagMap> | null | undefined;

/** Shifts a middle section by whole bars; its neighbours make room and keep at least a bar. */
export function moveBlock(
	sections: SectionRecord[],
	index: number,
	deltaSeconds: number,
	{ bpm, meterBeats, durationSeconds }: SongGrid,
): SectionEditResult {
	const bar = barSeconds(bpm, meterBeats);
	const [previous, section, next] = [sections[index - 1], sections[index], sections[index + 1]];
	if (!bar || !previous || !section || !next) return unchanged(sections, index);
	const lowest = previous.startSeconds + bar - section.startSeconds;
	const highest = (sections[index + 2]?.startSeconds ?? durationSeconds) - bar - next.startSeconds;
	const shift = clamp(Math.round(deltaSeconds / bar) * bar, lowest, highest);
	if (highest < lowest || Math.abs(shift) < 1e-9) return unchanged(sections, index);
	const start = toMilliseconds(section.startSeconds + shift);
	const end = toMilliseconds(next.startSeconds + shift);
	const flagOps: SectionFlagOp[] = [
		{ op: "remap", old: section.startSeconds, new: start },
		{ op: "remap", old: next.startSeconds, new: end },
	];
	return changed(
		sections,
		index,
		{
			[index - 1]: { endSeconds: start },
			[index]: { startSeconds: start, endSeconds: end },
			[index + 1]: { startSeconds: end },
		},
		// The one ahead moves first, so that no option lands on one that has yet to move.
		shift > 0 ? flagOps.reverse() : flagOps,
	);
}

export function snapToBar(seconds: number, bpm: number | null, meterBeats: number): number {
	return snapTo(barSeconds(bpm, meterBeats), seconds);
}

export function flagMapsEqual(a: FlagMap, b: FlagMap): boolean {
	if (!a || !b) return false;
	const keys = Object.keys(a);
	return keys.length === Object.keys(b).length && keys.every((key) => a[key] === b[key]);
}
