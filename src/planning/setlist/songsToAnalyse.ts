import { isReferenceRole, orderStemsByTempoRelevance } from "../../analysis/stems/stemTempoOrder.ts";
import { extOf, isAnalysisFile, isPlayable } from "../../core/text.ts";
import { findSilentVersions } from "../../import/songs/stemVersions.ts";
import type { SetlistSong, SetlistStem } from "./setlistSong.ts";

export interface AnalysisScope {
	songIds?: readonly string[];
	onlyUnanalyzed?: boolean;
	/** Goes on where an analysis was broken off. */
	onlyUnheard?: boolean;
	/** Hears again also what is known. */
	force?: boolean;
}

/** Without a scope all songs, those without stems too: they take what their file names say. */
export function songsToAnalyse(
	songs: readonly SetlistSong[],
	{ songIds = [], onlyUnanalyzed = false, onlyUnheard = false }: AnalysisScope = {},
): SetlistSong[] {
	if (onlyUnheard) return songs.filter((song) => song.analysisSource !== "audio" || song.analysisStale);
	if (songIds.length > 0) {
		return songs.filter((song) => songIds.includes(song.id) && songHasAnalyzableStems(song));
	}
	const isNew = (song: SetlistSong) => !songIsAnalyzed(song) && songHasAnalyzableStems(song);
	return songs.filter((song) => !onlyUnanalyzed || isNew(song) || analysisIsOutdated(song));
}

/** Other stems were heard than the song has now. In a song set up by hand, none were. */
export function analysisIsOutdated(song: SetlistSong): boolean {
	const { analysisSource, analysisStale = false } = song;
	return analysisSource === "audio" && analysisStale && songHasAnalyzableStems(song);
}

/** In the order in which the engine should hear them. Clicks come last: they tell the tempo alone. */
export function stemsToAnalyse({ stems, ownClick }: Pick<SetlistSong, "stems" | "ownClick">): SetlistStem[] {
	const clicks = stems.filter(({ path, role }) => path && role === "Click");
	if (ownClick && !clicks.some(({ path }) => path === ownClick.path)) clicks.push(ownClick);
	const silent = findSilentVersions(stems);
	const music = musicStems(stems).filter((stem) => !silent.has(stem));
	return [...orderStemsByTempoRelevance(music), ...clicks];
}

/** The roles say what a sound cannot: spoken counts hide a click. */
export function engineRequestFor(stems: readonly SetlistStem[]): { filePaths: string[]; roles: string[] } {
	return { filePaths: stems.map(({ path }) => path), roles: stems.map(({ role }) => role) };
}

export function musicStems(stems: readonly SetlistStem[]): SetlistStem[] {
	return stems.filter((stem) => stem.path && !isTechnicalStemForAnalysis(stem));
}

/** Stems that are no music, and the files that Live keeps beside audio. */
export function isTechnicalStemForAnalysis({ fileName, path, role }: SetlistStem): boolean {
	return isReferenceRole(role) || isAnalysisFile(fileName || path);
}

/** In a damaged file, or a format that the set cannot play, there is nothing to be heard either. */
export function songHasAnalyzableStems({ stems }: Pick<SetlistSong, "stems">): boolean {
	return musicStems(stems).some(
		({ path, durationSeconds }) => isPlayable(extOf(path)) && durationSeconds !== 0,
	);
}

/** A tempo that was only read in a file name does not count. */
export function songIsAnalyzed({ bpm, bpmSource }: Pick<SetlistSong, "bpm" | "bpmSource">): boolean {
	return (bpmSource === "audio" || bpmSource === "user") && (bpm ?? 0) > 0;
}
