import { groupBy } from "../../core/groupBy.ts";
import type { SongDeepAnalysis } from "../songs/songDeepAnalyzer.ts";
import { findOnlyMusic } from "../stems/fullMix.ts";
import type { StemDeepAnalysis } from "../stems/stemDeepAnalyzer.ts";
import { proposeStemLevels, type StemLevel } from "./stemLevels.ts";
import type { StemMixProfile } from "./stemMixProfiles.ts";

export interface StemAutoMixReport {
	profileId: string;
	/** How many stems got a level. */
	appliedCount: number;
	levels: (StemLevel & { songId: string; stemId: string })[];
	/** Without a measured loudness their stems keep their levels. */
	songsWithoutLoudness: string[];
}

/** Sets the start level of every stem that brings none from the page. */
export function applyAutoMixToStemAnalysis(
	stemDeepAnalysis: StemDeepAnalysis,
	songDeepAnalysis: SongDeepAnalysis,
	profile: StemMixProfile,
): StemAutoMixReport {
	const levels: StemAutoMixReport["levels"] = [];
	const songsWithoutLoudness: string[] = [];
	const stemsOfSongs = groupBy(stemDeepAnalysis.stems, ({ songId }) => songId);
	for (const { songId, loudness } of songDeepAnalysis.songs) {
		const stems = stemsOfSongs.get(songId) ?? [];
		if (loudness.integratedLufs === null) {
			songsWithoutLoudness.push(songId);
			continue;
		}
		const onlyMusic = findOnlyMusic(
			stems,
			stems.filter(({ coveredByStems }) => coveredByStems),
		);
		const measured = stems.map((stem) => ({
			role: stem.role,
			loudnessLufs: stem.loudness.integratedLufs,
			peakDbfs: stem.loudness.peakDb,
			isOnlyMusic: stem === onlyMusic,
		}));
		for (const [index, level] of proposeStemLevels(loudness.integratedLufs, measured, profile).entries()) {
			const stem = stems[index];
			if (!stem || stem.volumeDbSource) continue;
			stem.volumeDb = level.volumeDb;
			stem.volumeDbSource = "auto";
			levels.push({ songId, stemId: stem.stemId, ...level });
		}
	}
	return { profileId: profile.id, appliedCount: levels.length, levels, songsWithoutLoudness };
}
