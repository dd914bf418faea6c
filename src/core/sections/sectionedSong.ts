import { roundTo } from "../numbers.ts";
import {
	SECTION_FLAG_MAPS,
	type SectionEditResult,
	type SectionFlagOp,
	type SectionRecord,
} from "./sectionEditing.ts";
import {
	deleteSectionFlagKey,
	remapSectionFlagKey,
	SECTION_FLAG_TOLERANCE_SECONDS,
	type SectionFlagMap,
	sectionFlagKey,
	sectionOption,
	settleSectionFlags,
} from "./sectionFlags.ts";

type SectionOptions = { [Name in (typeof SECTION_FLAG_MAPS)[number]]?: SectionFlagMap } & {
	/** By MIDI device. */
	midiScenes?: Record<string, SectionFlagMap>;
};

/** What section edits change in a song. */
export interface SectionedSong extends SectionOptions {
	sections?: SectionRecord[];
	sectionsUserEdited?: boolean;
}

/** One edit with all that is needed to take it back. */
export interface SectionEdit {
	before: SectionedSong;
	after: SectionedSong;
	flagOps: SectionFlagOp[];
}

export function applySectionEdit(song: SectionedSong, result: SectionEditResult): SectionEdit {
	const { sections, sectionsUserEdited } = song;
	return {
		before: { sections, sectionsUserEdited, ...mapSectionOptions(song, (flagsMap) => flagsMap) },
		after: { ...replaceSections(song, result), sectionsUserEdited: true },
		flagOps: result.flagOps,
	};
}

/** A song's new sections, and its options moved along with them. */
export function replaceSections(
	{ sections: oldSections = [], ...song }: SectionedSong,
	{ sections, flagOps }: Pick<SectionEditResult, "sections" | "flagOps">,
): SectionedSong {
	const follow = (flags: SectionFlagMap, flagOp: SectionFlagOp) =>
		flagOp.op === "remap"
			? remapSectionFlagKey(flags, flagOp.old, flagOp.new)
			: deleteSectionFlagKey(flags, flagOp.old);
	const options = mapSectionOptions(song, (flagsMap) =>
		settleSectionFlags(flagOps.reduce(follow, settleSectionFlags(flagsMap, oldSections)), sections),
	);
	return { sections, ...options };
}

/** For the same music at other times: what was set for a section stays with it. */
export function retimeSections(
	{ sections = [], ...song }: SectionedSong,
	retime: (seconds: number) => number,
): Pick<SectionedSong, "sections"> & SectionOptions {
	const options = mapSectionOptions(song, (flagsMap) => {
		const moved = Object.entries(flagsMap).map(([key, option]) => {
			return [sectionFlagKey(retime(Number(key))) ?? key, option] as const;
		});
		return Object.fromEntries(moved);
	});
	const moved = sections.map((section) => ({
		...section,
		startSeconds: roundTo(3, retime(section.startSeconds)),
		endSeconds: roundTo(3, retime(section.endSeconds)),
	}));
	return { sections: moved, ...options };
}

/** The song as it was before the edit, but with the options that were set or removed elsewhere since. */
export function undoSectionEdit(song: SectionedSong, edit: SectionEdit): SectionedSong {
	const { before, after } = edit;
	const edited = after.sections ?? [];
	return {
		...before,
		...mapSectionOptions(song, (flagsMap, sameMapOf) => {
			const options = settleSectionFlags(sameMapOf(before), before.sections ?? []);
			for (const [index, { startSeconds }] of edited.entries()) {
				const option = sectionOption(flagsMap, edited, index);
				const key = sectionFlagKey(startBefore(startSeconds, edit));
				if (key === null || option === sectionOption(sameMapOf(after), edited, index)) continue;
				if (option === undefined) delete options[key];
				else options[key] = option;
			}
			return options;
		}),
	};
}

/** Where a section stood before the edit; nothing for one that was not there. */
function startBefore(startSeconds: number, { before, after, flagOps }: SectionEdit): number | undefined {
	const moved = flagOps.find((flagOp) => flagOp.op === "remap" && flagOp.new === startSeconds);
	if (moved) return moved.old;
	const starts = (before.sections ?? []).map((section) => section.startSeconds);
	if (starts.includes(startSeconds)) return startSeconds;
	// A reset can put a section a little beside its old place.
	const kept = new Set(after.sections?.map((section) => section.startSeconds));
	return starts.find(
		(start) => !kept.has(start) && Math.abs(start - startSeconds) <= SECTION_FLAG_TOLERANCE_SECONDS,
	);
}

/** The sections for which something is set, and near which none of the others begins. */
export function sectionsLosingOptions(
	{ sections = [], ...song }: SectionedSong,
	others: readonly SectionRecord[],
	reachSeconds = SECTION_FLAG_TOLERANCE_SECONDS,
): SectionRecord[] {
	return sections.filter(({ startSeconds }, index) => {
		const hasOption = optionMapsOf(song).some((flags) => sectionOption(flags, sections, index) !== undefined);
		return hasOption && !others.some((other) => Math.abs(other.startSeconds - startSeconds) <= reachSeconds);
	});
}

function optionMapsOf({ midiScenes = {}, ...song }: SectionOptions): SectionFlagMap[] {
	return [...SECTION_FLAG_MAPS.map((name) => song[name] ?? {}), ...Object.values(midiScenes)];
}

/**
 * The song's options, each map of them changed. `sameMapOf` finds the map in another state of the song. Maps that
 * the song does not have stay away.
 */
export function mapSectionOptions(
	song: SectionOptions,
	change: (
		flagsMap: SectionFlagMap,
		sameMapOf: (other: SectionOptions) => SectionFlagMap | undefined,
	) => SectionFlagMap,
): SectionOptions {
	const options: SectionOptions = {};
	for (const name of SECTION_FLAG_MAPS) {
		const flagsMap = song[name];
		if (flagsMap) options[name] = change(flagsMap, (other) => other[name]);
	}
	if (song.midiScenes) {
		const scenes = Object.entries(song.midiScenes).map(
			([device, flagsMap]) => [device, change(flagsMap, (other) => other.midiScenes?.[device])] as const,
		);
		options.midiScenes = Object.fromEntries(scenes);
	}
	return options;
}
