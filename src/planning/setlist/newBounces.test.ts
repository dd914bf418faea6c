import { expect, test } from "vitest";
import type { HeaderMetadata } from "../../import/fileRecords.ts";
import { takeNewBounces } from "./newBounces.ts";
import { createSetlistSong, type SetlistSong, type SetlistStem } from "./setlistSong.ts";

const header: HeaderMetadata = {
	path: "/Drums.wav",
	format: "WAV",
	durationSeconds: 20,
	sampleRate: 48000,
	channels: 2,
	bitDepth: 24,
	fileSizeBytes: 200,
	readable: true,
	embeddedTempo: null,
	source: "header_fast",
	bytesRead: 44,
};

test.each<[string, Partial<SetlistSong>, Partial<SetlistStem>, Partial<HeaderMetadata>, object]>([
	[
		"makes an analysed song shorter, and its analysis outdated",
		{},
		{},
		{},
		{ durationSeconds: 20, analysisStale: true },
	],
	[
		"changes nothing but the length of a song set up by hand",
		{ analysisSource: undefined },
		{},
		{},
		{ durationSeconds: 20 },
	],
	[
		"leaves a length that the user has chosen",
		{ durationSeconds: 60 },
		{},
		{},
		{ durationSeconds: 60, analysisStale: true },
	],
	[
		"cannot tell the length of a compressed file",
		{},
		{},
		{ durationSeconds: null },
		{ durationSeconds: 40, analysisStale: true },
	],
	[
		"is none for a stem that was saved without a size",
		{},
		{ fileSizeBytes: undefined },
		{},
		{ durationSeconds: 40 },
	],
	[
		"is none where the file is missing",
		{},
		{},
		{ fileSizeBytes: null, durationSeconds: null },
		{ durationSeconds: 40 },
	],
])("a new bounce %s", (_, song, stem, file, expected) => {
	const drums = {
		id: "drums",
		fileName: "Drums.wav",
		path: header.path,
		role: "Drums",
		durationSeconds: 40,
		fileSizeBytes: 400,
		...stem,
	};
	const changed = createSetlistSong({
		durationSeconds: 40,
		analysisSource: "audio",
		stems: [drums],
		...song,
	});
	takeNewBounces(changed, new Map([[header.path, { ...header, ...file }]]));
	const { durationSeconds, analysisStale } = changed;
	expect({ durationSeconds, ...(analysisStale && { analysisStale }) }).toEqual(expected);
});
