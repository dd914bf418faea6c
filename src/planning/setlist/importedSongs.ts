import { DETECTABLE_METERS, meterInNames } from "../../analysis/songs/songMeter.ts";
import type { FolderEntry } from "../../import/fileRecords.ts";
import type { ImportedStem, ImportResult, SongGroup } from "../../import/importPipeline.ts";
import { isGuessed } from "../../import/roles/stemRoleClassifier.ts";
import { partitionStems } from "../../import/songs/songArrangement.ts";
import { UNKNOWN_SONG } from "../../import/songs/songDetector.ts";
import { fileNameOf, folderOf } from "../../import/songs/songFolders.ts";
import { findOldVersions, nameOtherMixes } from "../../import/songs/stemVersions.ts";
import {
	type AnalysisMode,
	createSetlistSong,
	longestStemSeconds,
	type SetlistPhase,
	type SetlistSong,
	type SetlistStem,
	secondsInFile,
} from "./setlistSong.ts";

export type ImportMerge =
	| { action: "none" }
	| { action: "replace" | "append"; songs: SetlistSong[]; phase: SetlistPhase; analysisMode: AnalysisMode };

/** Picked and dropped files as a folder listing shows them. The import leaves out what is no audio. */
export function filePathsToImportEntries(paths: readonly string[]): FolderEntry[] {
	return paths.filter(Boolean).map((path) => {
		const name = fileNameOf(path);
		return { name, path, relativePath: name, isAudio: true, isDirectory: false, depth: 0, sizeBytes: 0 };
	});
}

/**
 * Click, cue and timecode files are no stems: the set gets its own. Nor are copies in other formats. What has nothing
 * else is no song.
 */
export function mapPipelineSongs(
	{ songs }: Pick<ImportResult, "songs">,
	nameWithoutTitle: string,
): SetlistSong[] {
	return songs.map((song) => describeSong(song, nameWithoutTitle)).filter(({ stems }) => stems.length > 0);
}

function describeSong({ title, stems, confidence, hints }: SongGroup, nameWithoutTitle: string): SetlistSong {
	const music = partitionStems(stems).buildable.map(describeStem);
	for (const stem of findOldVersions(music)) stem.muted = true;
	nameOtherMixes(music);
	const clicks = stems.filter(({ technicalRole }) => technicalRole === "click").map(describeStem);
	const oldClicks = findOldVersions(clicks);
	// "Click.wav" counts the beats, "Click 8th.wav" may not.
	const [click] = clicks.filter((stem) => !oldClicks.has(stem)).sort((a, b) => a.path.length - b.path.length);
	// "Home_6-8_Drums" has underscores for blanks.
	const fileNames = music.map(({ fileName }) =>
		/\s/.test(fileName) ? fileName : fileName.replaceAll("_", " "),
	);
	// "Dusk 6-8 80bpm/Drums"
	const folders = music.map(({ path }) => fileNameOf(folderOf(path).slice(0, -1)));
	const meter = meterInNames(title, fileNames) ?? meterInNames("", folders) ?? "";
	const song = createSetlistSong({
		name: title === UNKNOWN_SONG ? nameWithoutTitle : title,
		ownClick: click ? { ...click, role: "Click", isOwnClick: true } : null,
		...(DETECTABLE_METERS.includes(meter) && { timeSignature: meter }),
		bpmHint: stems.find(({ detectedBpm }) => detectedBpm)?.detectedBpm ?? null,
		keyHint: stems.find(({ detectedKey }) => detectedKey)?.detectedKey ?? null,
		groupConfidence: confidence,
		groupHints: hints,
		stems: music,
	});
	song.durationSeconds = longestStemSeconds(song);
	return song;
}

function describeStem(stem: ImportedStem): SetlistStem {
	const { id, originalFileName, filePath, detectedRole } = stem;
	const { sampleRate, bitDepth, channels, fileSizeBytes } = stem;
	return {
		id,
		fileName: originalFileName,
		path: filePath,
		role: detectedRole,
		isRoleGuessed: isGuessed(stem),
		sampleRate,
		bitDepth,
		channels,
		durationSeconds: secondsInFile(stem),
		fileSizeBytes: fileSizeBytes ?? undefined,
	};
}

/** An import fills an empty setlist and is appended to any other, whose songs stay as they are. */
export function planImportMerge({
	existingSongs,
	incomingSongs,
	phase,
	analysisMode,
}: {
	existingSongs: readonly SetlistSong[];
	incomingSongs: readonly SetlistSong[];
	phase: SetlistPhase;
	analysisMode: AnalysisMode;
}): ImportMerge {
	if (incomingSongs.length === 0) return { action: "none" };
	if (existingSongs.length === 0) {
		return { action: "replace", songs: [...incomingSongs], phase: "imported", analysisMode: null };
	}
	return { action: "append", songs: [...existingSongs, ...incomingSongs], phase, analysisMode };
}
