import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { createIdAllocator } from "../../live-set/ids.ts";
import { readAlsXml } from "../../live-set/setFile.ts";
import { countTag, findTagBlock, findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { resolveTrackBlock } from "../automationEnvelopes.ts";
import { builtInDonors } from "../builtInDonors.ts";
import { type AudioClip, audioClipFromDonor } from "./audioClipFromDonor.ts";
import { writeAudioClipsToTrack } from "./audioClipWriter.ts";
import type { AudioClipPlan } from "./audioClipXml.ts";

const set = readAlsXml(getBundledDefaultTemplateAssetPath());
const newIds = () => createIdAllocator(set);

const folder = temporaryFolder(afterAll);
beforeAll(() => {
	writeFileSync(join(folder, "R&B.wav"), Buffer.alloc(100));
});

function plan(changes: Partial<AudioClipPlan> = {}): AudioClipPlan {
	return {
		stemId: "stem-1",
		name: 'R&B "$&"',
		path: join(folder, "R&B.wav"),
		relativePath: "\\Stems\\R&B.wav",
		startBeat: 16.1,
		durationBeats: 100.2,
		durationSeconds: 50.25,
		sampleRate: 48000,
		fileSize: 0,
		...changes,
	};
}

function clipsOf(xml: string, trackPath: string): string[] {
	return Array.from(
		findTagBlocks(resolveTrackBlock(xml, trackPath)?.xml ?? "", "AudioClip"),
		(clip) => clip.content,
	);
}

function values(clip: string, elements: readonly string[]): Record<string, string | undefined> {
	return Object.fromEntries(elements.map((element) => [element, readAttrValue(clip, element)]));
}

test("a stem plays its file as it is: its place in beats, its content in seconds", () => {
	const { xml, ...result } = writeAudioClipsToTrack(set, "DRUMS/Drums 1", [plan(), plan()], newIds());
	expect(result).toEqual({ written: 2, skipped: [], trackResolved: true, trackType: "AudioTrack" });
	const [clip = "", second = ""] = clipsOf(xml, "Drums 1");
	const expected = {
		CurrentStart: "16.1",
		CurrentEnd: "116.3",
		LoopEnd: "50.25",
		OutMarker: "50.25",
		HiddenLoopEnd: "50.25",
		LoopOn: "false",
		IsWarped: "false",
		Name: "R&amp;B &quot;$&amp;&quot;",
		RelativePathType: "3",
		RelativePath: "Stems/R&amp;B.wav",
		OriginalFileSize: "100",
		DefaultDuration: "2412000",
		DefaultSampleRate: "48000",
	};
	expect(values(clip, Object.keys(expected))).toEqual(expected);
	expect(readAttrValue(clip, "AudioClip", "Time")).toBe("16.1");
	expect(readAttrValue(clip, "AudioClip", "Id")).not.toBe(readAttrValue(second, "AudioClip", "Id"));
	expect(clip).not.toContain("RelativePathElement");
});

test("a warped clip counts in beats, and nothing of the donor's own file stays", () => {
	const clip: AudioClip = { ...plan({ relativePath: null }), fileSize: 7, lastModDate: 0, warped: true };
	const used = audioClipFromDonor(builtInDonors["audio_clip_template.xml"], clip, newIds())
		.replace("<Envelopes />", '<Envelopes><ClipEnvelope Id="1"></ClipEnvelope></Envelopes>')
		.replace('<SampleVolume Value="1" />', '<SampleVolume Value="0.5" />');
	const second = audioClipFromDonor(used, { ...clip, path: "/Shows/New.wav" }, newIds());
	expect(values(second, ["LoopEnd", "IsWarped", "WarpMode", "RelativePathType", "SampleVolume"])).toEqual({
		LoopEnd: "100.2",
		IsWarped: "true",
		WarpMode: "6",
		RelativePathType: "0",
		SampleVolume: "1",
	});
	expect(second).not.toContain("R&amp;B.wav");
	expect(second).not.toContain("ClipEnvelope");
	expect([countTag(second, "SourceContext"), countTag(second, "WarpMarker")]).toEqual([2, 2]);
});

test("a clip without a known length does not end before its file", () => {
	const { xml } = writeAudioClipsToTrack(set, "Drums 1", [plan({ durationSeconds: 0 })], newIds());
	expect(values(clipsOf(xml, "Drums 1")[0] ?? "", ["LoopEnd", "DefaultDuration"])).toEqual({
		LoopEnd: "100.2",
		DefaultDuration: "4809600",
	});
});

test("new clips replace the old ones, those in the session's slots too, and leave the automation alone", () => {
	const once = writeAudioClipsToTrack(set, "Drums 1", [plan(), plan()], newIds()).xml;
	const track = resolveTrackBlock(once, "Drums 1")?.xml ?? "";
	const slot = findTagBlock(track, "ClipSlot")?.content ?? "";
	const envelope =
		"<Envelopes><AutomationEnvelope><Events><FloatEvent /></Events></AutomationEnvelope></Envelopes>";
	const used = track
		.replace(slot, slot.replace("<Value />", "<Value><AudioClip></AudioClip></Value>"))
		.replace(/<Envelopes \/>|<Envelopes>\s*<\/Envelopes>/, envelope);
	expect(
		clipsOf(
			once.replace(track, () => used),
			"Drums 1",
		),
	).toHaveLength(3);

	const { xml } = writeAudioClipsToTrack(
		once.replace(track, () => used),
		"Drums 1",
		[plan({ name: "New" })],
		newIds(),
	);
	expect(clipsOf(xml, "Drums 1").map((clip) => readAttrValue(clip, "Name"))).toEqual(["New"]);
	expect(xml).toContain(envelope);
});

test.each([
	["Drums 1", {}, true, []],
	["Drums 1", { path: "" }, false, [{ reason: "missing_path" }]],
	["Drums 1", { path: "/Drums.wav.ASD" }, false, [{ reason: "asd_source", path: "/Drums.wav.ASD" }]],
	["Drums 1", { path: "/gone.wav" }, true, [{ reason: "source_file_missing_warning", path: "/gone.wav" }]],
	["Drums 1", { name: "" }, false, [{ reason: "build_failed" }]],
	["Drums 1", { startBeat: Number.NaN }, false, [{ reason: "build_failed" }]],
	["Drums 9", {}, false, [{ reason: "track_missing", trackPath: "Drums 9" }]],
	["11 CLICK/CLICK", {}, false, [{ reason: "track_type_invalid", trackType: "MidiTrack" }]],
])("on %s a plan with %o is written: %s", (trackPath, changes, written, reasons) => {
	const result = writeAudioClipsToTrack(set, trackPath, [plan(changes)], newIds());
	expect(result.written).toBe(written ? 1 : 0);
	expect(result.skipped).toMatchObject(reasons.map((reason) => ({ ...reason, stemId: "stem-1" })));
	expect(result.xml === set).toBe(!written);
});
