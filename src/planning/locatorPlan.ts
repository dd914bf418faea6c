import type { SongDeepRow } from "../analysis/songs/songDeepAnalyzer.ts";
import type { DeepSection } from "../analysis/songs/songSections.ts";
import { roundTo } from "../core/numbers.ts";
import type { AbleSetOptions } from "../core/project/songModel.ts";
import { type AbleSetFlagMap, hasSectionLocators } from "../core/sections/ableSetFlags.ts";
import { sectionOption } from "../core/sections/sectionFlags.ts";
import { handSetUnit } from "../core/sections/sectionGrid.ts";
import {
	type AbleSetFlags,
	formatSectionLocator,
	formatSongLocator,
	formatStopLocator,
	titleCaseSectionName,
} from "../live-set/ableSetNotation.ts";
import type { TimelinePlan, TimelineSong } from "./setlistTimeline.ts";
import { sectionsEndBeat } from "./songHandover.ts";

/** Clicks are heard a little beside their beats. */
const SAME_BEAT = 0.02;

const SECTION_LOCATOR_MODES = ["all", "flagged-only", "none"] as const;
type SectionLocatorMode = (typeof SECTION_LOCATOR_MODES)[number];

/** The markers of the show, song by song. Sections are listed even where only their clips show them. */
export interface LocatorPlan {
	locatorPlan: PlannedLocator[];
	ableSet: boolean;
	sectionLocatorMode: SectionLocatorMode;
	songStartLocatorCount: number;
	stopLocatorCount: number;
	sectionLocatorCount: number;
	sectionArrangementLocatorCount: number;
	songsWithoutReliableSections: string[];
	warnings: string[];
}

export type PlannedLocator = SongLocator | SectionLocator;

export interface SongLocator {
	type: "song_start" | "stop";
	songId: string;
	name: string;
	beat: number;
	source: "timeline";
	arrangementLocator: true;
}

export interface SectionLocator {
	type: "section";
	songId: string;
	sectionName: string;
	/** As AbleSet shows it. The plans of older exports lack it. */
	clipName?: string;
	name: string;
	beat: number;
	confidence: number;
	source: string;
	/** Whether it stands on the ruler above the arrangement. */
	arrangementLocator: boolean;
	sectionFlags: SectionFlags;
}

/** What AbleSet does at a section. */
export interface SectionFlags {
	/** 0 for no loop. */
	loopN: number;
	pause: boolean;
	loopFull: boolean;
	quickJump: boolean;
}

export interface LocatorOptions {
	minSectionConfidence?: number;
	ableSet?: boolean;
	/** "all", "flagged-only" or "none"; otherwise AbleSet gets the sections at which it has something to do. */
	sectionLocatorMode?: string;
}

type AbleSetLocatorOptions = AbleSetOptions & { stopJumpBehavior?: string };

export type SongWithSections = Pick<SongDeepRow, "songId" | AbleSetFlagMap> & {
	readonly ableSet: AbleSetLocatorOptions;
	readonly sections: readonly Omit<DeepSection, "endBeat">[];
};

export function buildGoldLocatorPlan(
	{ songs }: Pick<TimelinePlan, "songs">,
	songDeepAnalysis: { readonly songs: readonly SongWithSections[] },
	{ minSectionConfidence = 0.5, ableSet = false, sectionLocatorMode }: LocatorOptions = {},
): LocatorPlan {
	const mode =
		SECTION_LOCATOR_MODES.find((known) => known === sectionLocatorMode) ??
		(ableSet ? "flagged-only" : "none");
	const rows = new Map(songDeepAnalysis.songs.map((row) => [row.songId, row]));
	const modeOf = (row: SongWithSections) => (ableSet && hasSectionLocators(row) ? mode : "none");
	const sections = songs
		.flatMap((song, index) => {
			const row = rows.get(song.songId);
			const endBeat = sectionsEndBeat(song, songs[index + 1]);
			return row ? planSections(song, row, modeOf(row), ableSet).filter(({ beat }) => beat < endBeat) : [];
		})
		// What the user set a pause or a loop at is a section, however unsure the analysis was.
		.filter(({ confidence, sectionFlags }) => confidence >= minSectionConfidence || isFlagged(sectionFlags));
	const locatorPlan = songs.flatMap((song): PlannedLocator[] => {
		const row = rows.get(song.songId);
		const options = ableSet ? (row?.ableSet ?? {}) : null;
		const ownSections = sections.filter(({ songId }) => songId === song.songId);
		const hasFlags = row && modeOf(row) !== "none";
		return [
			planStart(song, options, hasFlags ? openingFlags(song, ownSections) : null),
			...ownSections,
			...(song.suppressStopMarker ? [] : [planStop(song, options)]),
		];
	});
	return {
		locatorPlan,
		ableSet,
		sectionLocatorMode: mode,
		songStartLocatorCount: songs.length,
		stopLocatorCount: locatorPlan.length - sections.length - songs.length,
		sectionLocatorCount: sections.length,
		sectionArrangementLocatorCount: sections.filter(({ arrangementLocator }) => arrangementLocator).length,
		songsWithoutReliableSections: songs
			.map(({ songId }) => songId)
			.filter((id) => !sections.some(({ songId }) => songId === id)),
		warnings: [],
	};
}

/** What the song's own locator does for its first section. */
function openingFlags(
	{ startBeat, contentStartBeat }: TimelineSong,
	sections: readonly SectionLocator[],
): AbleSetFlags | null {
	const opening = sections.find(({ beat }) => beat === contentStartBeat);
	if (!opening) return null;
	const { pause, loopN, loopFull } = opening.sectionFlags;
	// Playback waits before the count-in, not between it and the band's first beat.
	return startBeat < contentStartBeat ? { pause } : { pause, loopCount: loopN, loopFull };
}

/** With AbleSet options the name is in AbleSet's notation. */
function planStart(
	song: TimelineSong,
	ableSet: AbleSetLocatorOptions | null,
	flags: AbleSetFlags | null,
): SongLocator {
	const { title, startBeat } = song;
	const name = ableSet
		? formatSongLocator({ title, aset: ableSet, flags })
		: numbered(song, title.trim() || "Song");
	return songLocator("song_start", song, name, startBeat);
}

function planStop(song: TimelineSong, ableSet: AbleSetLocatorOptions | null): SongLocator {
	const name = formatStopLocator(
		ableSet
			? { kind: "songEnd", jumpBehavior: ableSet.stopJumpBehavior }
			: { kind: "stop", title: song.title },
	);
	return songLocator("stop", song, name, song.stopBeat);
}

function songLocator(
	type: SongLocator["type"],
	{ songId }: TimelineSong,
	name: string,
	beat: number,
): SongLocator {
	return { type, songId, name, beat, source: "timeline", arrangementLocator: true };
}

function planSections(
	song: TimelineSong,
	row: SongWithSections,
	mode: SectionLocatorMode,
	ableSet: boolean,
): SectionLocator[] {
	const isLooped = (index: number) => {
		const { loopN, loopFull } = flagsOf(row, index);
		return loopN > 0 || loopFull;
	};
	// AbleSet jumps and loops well on beats only. On the one before the section, a pause does not cut into it, but from
	// the nearest to the nearest, a loop is as many beats long as the band plays.
	const unit = handSetUnit(song.barBeats);
	const onBeat = (beat: number, index: number) =>
		Math.floor(beat / unit + (isLooped(index) || isLooped(index - 1) ? 0.5 : SAME_BEAT)) * unit;
	return row.sections.map((section, index) => {
		const sectionFlags = flagsOf(row, index);
		const beat = roundTo(
			3,
			song.contentStartBeat + (ableSet ? onBeat(section.startBeat, index) : section.startBeat),
		);
		const ownFlags = { ...sectionFlags, pause: sectionFlags.pause && beat !== song.contentStartBeat };
		// Of two locators on one beat AbleSet may lose one, so the song's own carries the flags.
		const arrangementLocator =
			beat !== song.startBeat && (mode === "all" || (mode === "flagged-only" && isFlagged(ownFlags)));
		const sectionName = section.name.trim().toUpperCase().replace(/\s+/g, " ") || "SECTION";
		return {
			type: "section",
			songId: song.songId,
			sectionName,
			clipName: titleCaseSectionName(section.name),
			name: arrangementLocator
				? formatSectionLocator({ ...ownFlags, name: section.name, loopCount: ownFlags.loopN })
				: numbered(song, sectionName),
			beat,
			confidence: section.confidence,
			source: section.source,
			arrangementLocator,
			sectionFlags,
		};
	});
}

function flagsOf({ sections, ...song }: SongWithSections, index: number): SectionFlags {
	return {
		loopN: sectionOption(song.sectionLoops, sections, index) ?? 0,
		pause: sectionOption(song.sectionPause, sections, index) ?? false,
		loopFull: sectionOption(song.sectionLoopFull, sections, index) ?? false,
		quickJump: sectionOption(song.sectionQuickJump, sections, index) ?? false,
	};
}

function isFlagged(flags: SectionFlags): boolean {
	return Object.values(flags).some(Boolean);
}

export function numbered({ orderIndex }: TimelineSong, name: string): string {
	return `${String(orderIndex).padStart(2, "0")} ${name}`;
}
