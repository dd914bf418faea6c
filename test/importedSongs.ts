import type { HeaderMetadata } from "../src/import/fileRecords.ts";
import { runImportPipeline } from "../src/import/importPipeline.ts";
import { filePathsToImportEntries, mapPipelineSongs } from "../src/planning/setlist/importedSongs.ts";
import type { SetlistSong } from "../src/planning/setlist/setlistSong.ts";

/** The songs that the import makes of files with these lengths in seconds. */
export function importSongs(lengths: Record<string, number>): SetlistSong[] {
	const headers = Object.entries(lengths).map(
		([path, durationSeconds]): HeaderMetadata => ({
			path,
			format: "WAV",
			durationSeconds,
			sampleRate: 48000,
			channels: 2,
			bitDepth: 24,
			fileSizeBytes: 44 + durationSeconds * 48000 * 6,
			readable: true,
			embeddedTempo: null,
			source: "header_fast",
			bytesRead: 44,
		}),
	);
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
