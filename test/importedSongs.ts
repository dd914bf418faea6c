import type { HeaderMetadata } from "../src/import/fileRecords.ts";
import { runImportPipeline } from "../src/import/importPipeline.ts";
import { filePathsToImportEntries, mapPipelineSongs } from "../src/planning/setlist/importedSongs.ts";
import type { SetlistSong } from "../src/planning/setlist/setlistSong.ts";
import { silentStems } from "../src/planning/setlist/songMix.ts";

/** As the import reads it: the headers of compressed files tell no length, but those of one length are equally large. */
function headerOf(path: string, seconds: number): HeaderMetadata {
	const isPacked = path.endsWith(".mp3");
	return {
		path,
		format: isPacked ? "MP3" : "WAV",
		durationSeconds: isPacked ? null : seconds,
		sampleRate: isPacked ? null : 48000,
		channels: isPacked ? null : 2,
		bitDepth: isPacked ? null : 24,
		fileSizeBytes: seconds * (isPacked ? 40_000 : 288_000) + 44,
		readable: !isPacked,
		embeddedTempo: null,
		source: "header_fast",
		bytesRead: isPacked ? 0 : 44,
	};
}

/** The songs that the import makes of files with these lengths in seconds. */
export function importSongs(lengths: Record<string, number>): SetlistSong[] {
	const headers = Object.entries(lengths).map(([path, seconds]) => headerOf(path, seconds));
	const entries = filePathsToImportEntries(headers.map(({ path }) => path));
	const headersByPath = new Map(headers.map((header) => [header.path, header]));
	return mapPipelineSongs(
		runImportPipeline(
			entries.map(({ path }) => path),
			headersByPath,
		),
		"Unknown Song",
	);
}

/** The files that the audience hears. */
export function heardFiles(song: SetlistSong): string[] {
	const silent = silentStems(song);
	return song.stems.flatMap((stem) => (silent.has(stem) || stem.role === "Guide Vocals" ? [] : stem.path));
}
