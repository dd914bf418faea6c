import { roundTo } from "../../core/numbers.ts";
import { meterBeatsForSong } from "../../core/sections/sectionGrid.ts";
import type { StemAudioAnalysis } from "../stems/engineResults.ts";
import type { StemDeepAnalysis, StemDeepRow } from "../stems/stemDeepAnalyzer.ts";
import { isReferenceRole } from "../stems/stemTempoOrder.ts";
import type { SongDeepAnalysis, SongDeepRow } from "./songDeepAnalyzer.ts";
import { placeOnBarGrid } from "./songSections.ts";

const SECTIONS_CONFIDENCE = 0.7;
const LOWEST_SECTION_CONFIDENCE = 0.6;

/** Gives each song the sections that the engine heard in its longest stem, on the song's bar grid. */
export function mergeAudioSectionsIntoSongDeep(
	songDeepAnalysis: SongDeepAnalysis,
	{ stems }: StemDeepAnalysis,
): SongDeepAnalysis {
	const longest = longestStemBySong(stems);
	return {
		...songDeepAnalysis,
		songs: songDeepAnalysis.songs.map((song) => {
			const stem = longest.get(song.songId);
			return stem && !hasFirmSections(song) ? withSectionsOf(stem, song) : song;
		}),
	};
}

/** Of the stems with sections; a click or a timecode has none that mean anything. */
function longestStemBySong(stems: readonly StemDeepRow[]): Map<string, StemAudioAnalysis> {
	const longest = new Map<string, StemAudioAnalysis>();
	for (const { songId, role, audioAnalysis } of stems) {
		if (!audioAnalysis?.sections.length || isReferenceRole(role)) continue;
		const known = longest.get(songId);
		if (!known || (audioAnalysis.durationSeconds ?? 0) > (known.durationSeconds ?? 0)) {
			longest.set(songId, audioAnalysis);
		}
	}
	return longest;
}

/** Sections that the user edited, or that come from a deeper analysis, are never replaced. */
function hasFirmSections({ sections }: SongDeepRow): boolean {
	return sections.some(({ source }) => /user|allin1/i.test(source));
}

function withSectionsOf(stem: StemAudioAnalysis, song: SongDeepRow): SongDeepRow {
	const bpm = song.bpm || 120;
	const heard = stem.sections
		.filter(({ startSeconds, endSeconds }) => Number.isFinite(startSeconds) && Number.isFinite(endSeconds))
		.map(({ name, startSeconds, endSeconds, confidence }) => ({
			name,
			startBeat: roundTo(3, (startSeconds * bpm) / 60),
			endBeat: roundTo(3, (endSeconds * bpm) / 60),
			confidence: Math.max(LOWEST_SECTION_CONFIDENCE, confidence || 0),
			source: "audio_engine",
		}));
	const isFallback = song.sectionsSource.includes("fallback");
	if (heard.length < (isFallback ? 1 : 2)) return song;

	const { sections, warnings } = placeOnBarGrid(heard, {
		bpm,
		meterBeats: meterBeatsForSong(song),
		songEndBeat: song.durationBeats,
	});
	return {
		...song,
		sections: sections.map((section) => ({
			...section,
			durationBeats: roundTo(3, section.endBeat - section.startBeat),
		})),
		sectionsConfidence: SECTIONS_CONFIDENCE,
		sectionsSource: "audio_engine_librosa_bar_quantized_merged",
		sectionsWarnings: warnings,
	};
}
