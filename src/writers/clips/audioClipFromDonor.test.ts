import { expect, test } from "vitest";
import { audioClip, withAudioClips } from "../../../test/audioClips.ts";
import { readAlsXml } from "../../live-set/setFile.ts";
import { countTag, findTagBlock, findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import { collectTopLevelTracks, findTrackByName } from "../../live-set/tracks.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { builtInDonors } from "../builtInDonors.ts";
import { rewriteClipXml } from "./audioClipFromDonor.ts";

const donor = builtInDonors["audio_clip_template.xml"];
const clip = audioClip({
	name: 'R&B "$&"',
	path: "/Stems/R&B.wav",
	relativePath: "\\Stems\\R&B.wav",
	startBeat: 16.1,
	durationBeats: 100.2,
	durationSeconds: 50.25,
});

function values(text: string, elements: readonly string[]): Record<string, string | undefined> {
	return Object.fromEntries(elements.map((element) => [element, readAttrValue(text, element)]));
}

test("a stem plays its file as it is: its place in beats, its content in seconds", () => {
	const text = rewriteClipXml(donor, clip, () => 7);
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
		DefaultDuration: "2412000",
		DefaultSampleRate: "48000",
	};
	expect(values(text, Object.keys(expected))).toEqual(expected);
	expect(text).toMatch(/^<AudioClip Id="7" Time="16.1"/);
	expect(text).not.toContain("RelativePathElement");
});

test("a warped clip counts in beats, and nothing of the donor's own file stays", () => {
	const warped = { ...clip, relativePath: null, warped: true };
	const used = rewriteClipXml(donor, warped, () => 7)
		.replace("<Envelopes />", '<Envelopes><ClipEnvelope Id="1"></ClipEnvelope></Envelopes>')
		.replace('<SampleVolume Value="1" />', '<SampleVolume Value="0.5" /><SamplesToAutoWarp Value="1" />');
	const second = rewriteClipXml(used, { ...warped, path: "/Shows/New.wav" }, () => 8);
	const expected = {
		LoopEnd: "100.2",
		IsWarped: "true",
		SamplesToAutoWarp: "0",
		WarpMode: "6",
		RelativePathType: "0",
		SampleVolume: "1",
	};
	expect(values(second, Object.keys(expected))).toEqual(expected);
	expect(second).not.toContain("R&amp;B.wav");
	expect(second).not.toContain("ClipEnvelope");
	expect([countTag(second, "SourceContext"), countTag(second, "WarpMarker")]).toEqual([2, 2]);
});

test("a clip without a known length does not end before its file", () => {
	const text = rewriteClipXml(donor, { ...clip, durationSeconds: 0 }, () => 7);
	expect(values(text, ["LoopEnd", "DefaultDuration"])).toEqual({
		LoopEnd: "100.2",
		DefaultDuration: "4809600",
	});
});

test("a clip with a place that is no number is refused", () => {
	expect(() => rewriteClipXml(donor, { ...clip, startBeat: Number.NaN }, () => 7)).toThrow("NaN");
});

test("new clips replace the old ones, those in the session's slots too, and leave the automation alone", () => {
	const once = withAudioClips(readAlsXml(getBundledDefaultTemplateAssetPath()), "Drums 1", [clip, clip]);
	const trackIn = (xml: string) => findTrackByName(collectTopLevelTracks(xml), "Drums 1")?.xml ?? "";
	const clipsIn = (xml: string) =>
		Array.from(findTagBlocks(trackIn(xml), "AudioClip"), ({ content }) => readAttrValue(content, "Name"));
	const slot = findTagBlock(trackIn(once), "ClipSlot")?.content ?? "";
	const envelope =
		"<Envelopes><AutomationEnvelope><Events><FloatEvent /></Events></AutomationEnvelope></Envelopes>";
	const usedTrack = trackIn(once)
		.replace(slot, slot.replace("<Value />", "<Value><AudioClip></AudioClip></Value>"))
		.replace(/<Envelopes \/>|<Envelopes>\s*<\/Envelopes>/, envelope);
	const used = once.replace(trackIn(once), () => usedTrack);
	expect(clipsIn(used)).toHaveLength(3);

	const xml = withAudioClips(used, "Drums 1", [{ ...clip, name: "New" }]);
	expect(clipsIn(xml)).toEqual(["New"]);
	expect(xml).toContain(envelope);
});
