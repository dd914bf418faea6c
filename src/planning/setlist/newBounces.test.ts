import { expect, test } from "vitest";
import type { HeaderMetadata } from "../../import/fileRecords.ts";
import { takeNewBounces } from "./newBounces.ts";
import { createSetlistSong, type SetlistSong, type SetlistStem, type StemFile } from "./setlistSong.ts";

const PATH = "/Drums.wav";
const header: HeaderMetadata = {
	path: PATH,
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
const unread = { ...header, durationSeconds: null };
const bounced = { fileSizeBytes: 200, fileModifiedMs: 90_000 };
const untouched = { fileSizeBytes: 400, fileModifiedMs: 10_000 };

test.each<
	[string, StemFile | null, HeaderMetadata, Partial<SetlistSong>, Partial<SetlistStem>, number, boolean]
>([
	["makes an analysed song shorter, and its analysis outdated", bounced, header, {}, {}, 20, true],
	["changes the length of a song set up by hand", bounced, header, { analysisSource: "hint" }, {}, 20, false],
	["leaves a length that the user has chosen", bounced, header, { durationSeconds: 60 }, {}, 60, true],
	["cannot tell the length of a compressed file", bounced, unread, {}, {}, 40, true],
	["can have the size of the last", { ...untouched, fileModifiedMs: 12_000 }, unread, {}, {}, 40, true],
	[
		"is none where a stick rounds the time",
		{ ...untouched, fileModifiedMs: 11_999 },
		header,
		{},
		{},
		40,
		false,
	],
	[
		"is none where the clocks have changed",
		{ ...untouched, fileModifiedMs: 10_000 - 3_600_000 },
		header,
		{},
		{},
		40,
		false,
	],
	[
		"is none for a stem that was saved without its file",
		bounced,
		header,
		{},
		{ fileSizeBytes: undefined, fileModifiedMs: undefined },
		40,
		false,
	],
	["is none where the file is missing", null, header, {}, {}, 40, false],
])("a new bounce %s", (_, file, read, song, stem, durationSeconds, isOutdated) => {
	const drums = { id: "drums", fileName: "Drums.wav", path: PATH, role: "Drums", durationSeconds: 40 };
	const changed = createSetlistSong({
		durationSeconds: 40,
		analysisSource: "audio",
		stems: [{ ...drums, ...untouched, ...stem }],
		...song,
	});
	takeNewBounces(changed, new Map(file && [[PATH, file]]), new Map([[PATH, read]]));
	expect(changed).toMatchObject({ durationSeconds, stems: [file ?? untouched] });
	expect(changed.analysisStale ?? false).toBe(isOutdated);
});

test("a new click outdates the analysis also where the set does not play it", () => {
	const ownClick = { id: "click", fileName: "Click.wav", path: "/Click.wav", role: "Click", ...untouched };
	const song = createSetlistSong({ durationSeconds: 40, analysisSource: "audio", ownClick });
	takeNewBounces(song, new Map([["/Click.wav", bounced]]), new Map());
	expect(song).toMatchObject({ durationSeconds: 40, analysisStale: true, ownClick: bounced });
});
