import { roundTo } from "../../core/numbers.ts";
import type { SongModel, SongSection } from "../../core/project/songModel.ts";
import { followClick } from "../../core/sections/bandCount.ts";
import {
	beginsInSong,
	type GridSection,
	mergeAndRenumberSections,
	meterBeatsForSong,
	quantizeSectionsToBarGrid,
} from "../../core/sections/sectionGrid.ts";

/** In quarter-note beats and in seconds, both from the start of the song's audio. */
export interface DeepSection {
	name: string;
	startBeat: number;
	endBeat: number;
	startSeconds: number | null;
	endSeconds: number | null;
	confidence: number;
	source: string;
}

export interface SectionsDecision {
	sections: DeepSection[];
	sectionsConfidence: number;
	sectionsSource: string;
	sectionsWarnings: string[];
}

/** Less sure ones get no clip and no locator, and what the user sees of a song has to be in the set. */
const LOWEST_SECTION_CONFIDENCE = 0.6;

type SectionsOfSong = Pick<SongModel, "sections" | "timeSignature" | "changingClick">;

/** The bars up to the song's end, as the band counts them: where its click changes, they are those of the music. */
function barsOf(song: SectionsOfSong, durationBeats: number, bpm: number) {
	const meterBeats = meterBeatsForSong(song);
	const count = followClick(song.changingClick?.bars, meterBeats, bpm);
	return { ...count, bpm, meterBeats, songEndBeat: count.counted(durationBeats) };
}

/** The song's sections on its bar grid; without any, its start and its end. */
export function getSongSections(song: SectionsOfSong, durationBeats: number, bpm: number): SectionsDecision {
	if (song.sections.length === 0) {
		return {
			sections: fallbackSections(durationBeats),
			sectionsConfidence: 0.2,
			sectionsSource: "fallback_song_start_stop",
			sectionsWarnings: ["sections_unavailable_using_start_stop"],
		};
	}
	const { placed, warnings } = placeSections(song, durationBeats, bpm);
	const isAudioTimed = song.sections.some(
		({ localStartBeat, source }) =>
			localStartBeat === undefined || /audio|librosa|allin1/i.test(source ?? ""),
	);
	return {
		sections: placed.map(({ ownSection: _, nameSource: __, ...section }) => section),
		sectionsConfidence: isAudioTimed ? 0.7 : 0.6,
		sectionsSource: `${isAudioTimed ? "audio_timed" : "metadata"}_bar_quantized_merged`,
		sectionsWarnings: warnings,
	};
}

/** The sections in the show, each with the one of the song's own list that it comes from. */
export function placeSections(song: SectionsOfSong, durationBeats: number, bpm: number) {
	const { bars, inSong } = splitAtSongEnd(song, durationBeats, bpm);
	const heard = inSong.map((section) => {
		const endBeat = section.localEndBeat ?? (section.endSeconds * bpm) / 60;
		return {
			ownSection: section,
			name: section.name.trim() || "SECTION",
			startBeat: roundTo(3, bars.counted(startBeatOf(section, bpm))),
			endBeat: roundTo(3, bars.counted(endBeat)),
			confidence: Math.max(LOWEST_SECTION_CONFIDENCE, section.confidence || 0),
			source: section.source ?? "metadata",
			nameSource: section.nameSource,
		};
	});
	return placeOnBarGrid(heard, bars);
}

/**
 * After a stem was removed or a shorter edit came, a song can have sections beyond its end. They are not in the
 * show, but stay in the project: the longer version may come back.
 */
export function splitAtSongEnd(song: SectionsOfSong, durationBeats: number, bpm: number) {
	const bars = barsOf(song, durationBeats, bpm);
	const isInSong = (section: SongSection) =>
		beginsInSong({ startBeat: bars.counted(startBeatOf(section, bpm)), source: section.source }, bars);
	return {
		bars,
		inSong: song.sections.filter(isInSong),
		beyondEnd: song.sections.filter((section) => !isInSong(section)),
	};
}

function startBeatOf({ localStartBeat, startSeconds }: SongSection, bpm: number): number {
	return localStartBeat ?? (startSeconds * bpm) / 60;
}

function fallbackSections(durationBeats: number): DeepSection[] {
	const mark = { confidence: 0.2, source: "fallback_song_start_stop" };
	return [
		{ name: "SONG START", startBeat: 0, endBeat: 0, startSeconds: 0, endSeconds: 0, ...mark },
		{
			name: "STOP",
			startBeat: durationBeats,
			endBeat: durationBeats,
			startSeconds: null,
			endSeconds: null,
			...mark,
		},
	];
}

/**
 * Sections on bar lines, none shorter than a bar, with the seconds that belong to their beats: locators are
 * placed by beats and clips by seconds, and both must stand at one position.
 */
function placeOnBarGrid<Section extends GridSection>(
	heard: readonly Section[],
	bars: ReturnType<typeof barsOf>,
) {
	const grid = quantizeSectionsToBarGrid(heard, bars);
	const merged = mergeAndRenumberSections(grid.sections, { minBeats: grid.meterBeats });
	const warnings: string[] = [];
	if (grid.mergedCount > 0) warnings.push(`sections_merged_on_same_bar:${grid.mergedCount}`);
	if (merged.mergedShort > 0) warnings.push(`sections_merged_short:${merged.mergedShort}`);
	return {
		placed: merged.sections.map((section) => {
			const startBeat = bars.inSet(section.startBeat);
			const endBeat = bars.inSet(section.endBeat);
			return {
				...section,
				startBeat,
				endBeat,
				startSeconds: roundTo(3, (startBeat * 60) / bars.bpm),
				endSeconds: roundTo(3, (endBeat * 60) / bars.bpm),
			};
		}),
		warnings,
	};
}
