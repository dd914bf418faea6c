import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { audioClip } from "../../../test/audioClips.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { createIdAllocator } from "../../live-set/ids.ts";
import { readAlsXml } from "../../live-set/setFile.ts";
import { readAttrValue } from "../../live-set/tagBlocks.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { writeAudioClipsToTrack } from "./audioClipWriter.ts";
import { buildAudioClipXml } from "./audioClipXml.ts";

const set = readAlsXml(getBundledDefaultTemplateAssetPath());
const folder = temporaryFolder(afterAll);
const path = join(folder, "Stem.wav");
beforeAll(() => {
	writeFileSync(path, Buffer.alloc(100));
});

test("what the plan does not say of the file, the disk does", () => {
	expect(
		readAttrValue(
			buildAudioClipXml(audioClip({ path }), () => 7),
			"OriginalFileSize",
		),
	).toBe("100");
});

test.each([
	["Drums 1", {}, 1, []],
	["Drums 1", { path: "" }, 0, [{ reason: "missing_path" }]],
	["Drums 1", { path: "/Drums.wav.ASD" }, 0, [{ reason: "asd_source", path: "/Drums.wav.ASD" }]],
	["Drums 1", { path: "/gone.wav" }, 1, [{ reason: "source_file_missing_warning", path: "/gone.wav" }]],
	["Drums 1", { name: "" }, 0, [{ reason: "build_failed" }]],
	["Drums 1", { startBeat: Number.NaN }, 0, [{ reason: "build_failed" }]],
	["Drums 9", {}, 0, [{ reason: "track_missing", trackPath: "Drums 9" }]],
	["11 CLICK/CLICK", {}, 0, [{ reason: "track_type_invalid", trackType: "MidiTrack" }]],
])("on %s a plan with %o gives %i clips", (trackPath, changes, written, reasons) => {
	const plan = { ...audioClip({ path, ...changes }), stemId: "stem-1" };
	const result = writeAudioClipsToTrack(set, trackPath, [plan], createIdAllocator(set));
	expect(result.written).toBe(written);
	expect(result.skipped).toMatchObject(reasons.map((reason) => ({ ...reason, stemId: "stem-1" })));
	expect(result.xml === set).toBe(written === 0);
});
