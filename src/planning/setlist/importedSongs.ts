import type { FolderEntry } from "../../import/fileRecords.ts";
import type { ImportedStem, ImportResult, SongGroup } from "../../import/importPipeline.ts";
import { fileNameOf } from "../../import/songs/songFolders.ts";
import {
	type AnalysisMode,
	createSetlistSong,
	type SetlistPhase,
	type SetlistSong,
	type SetlistStem,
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

/** Click, cue and timecode files are no stems: the set gets its own. What has nothing else is no song. */
export function mapPipelineSongs({ songs }: Pick<ImportResult, "songs">): SetlistSong[] {
	return songs.map(describeSong).filter(({ stems }) => stems.length > 0);
}

function describeSong({ title, stems, confidence, hints }: SongGroup): SetlistSong {
	return createSetlistSong({
		name: title,
		durationSeconds: Math.max(0, ...stems.map(({ durationSeconds }) => durationSeconds)),
		bpmHint: stems.find(({ detectedBpm }) => detectedBpm)?.detectedBpm ?? null,
		keyHint: stems.find(({ detectedKey }) => detectedKey)?.detectedKey ?? null,
		groupConfidence: confidence,
		groupHints: hints,
		stems: stems.filter(({ stemCategory }) => stemCategory !== "technical").map(describeStem),
	});
}

function describeStem(stem: ImportedStem): SetlistStem {
	const { id, originalFileName, filePath, detectedRole, durationSeconds } = stem;
	const { sampleRate, bitDepth, channels } = stem;
	return {
		id,
		fileName: originalFileName,
		path: filePath,
		role: detectedRole,
		sampleRate,
		bitDepth,
		channels,
		durationSeconds: durationSeconds || undefined,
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
