/*
 * Packs a small hand-written set into a temporary folder and checks what the analysis reads from
 * it. One group holds two audio tracks, of which one has a clip and the other no name, so parents,
 * children and fallbacks of names are covered by a single set. The second test covers the
 * failures: a truncated file and a path with no file behind it.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { packAlsXml } from "../live-set/setFile.ts";
import { analyzeReferenceSession } from "./referenceSessionAnalyzer.ts";

const clip = '<AudioClip Id="1"><Name Value="Loop" /></AudioClip>';
const group = '<GroupTrack Id="2"><EffectiveName Value="DRUMS" /><TrackGroupId Value="-1" /></GroupTrack>';
/**
 * The empty EffectiveName makes the analysis fall back to UserName, whose spaces are trimmed: "
 * Kick " is expected as "Kick". Group id 2 makes DRUMS its parent.
 */
const lane = `<AudioTrack Id="3"><EffectiveName Value="" /><UserName Value=" Kick " /><Color Value="4" /><TrackGroupId Value="2" />${clip}</AudioTrack>`;
/**
 * Counts as a track and finds its parent, but must not show up among the names of the group's
 * children.
 */
const nameless = '<AudioTrack Id="4"><TrackGroupId Value="2" /></AudioTrack>';
const xml =
	'<?xml version="1.0" encoding="UTF-8"?>\n<Ableton Creator="Ableton Live 12.1"><LiveSet>' +
	`<Tracks>${group}${lane}${nameless}</Tracks>` +
	'<Locators><Locators><Locator><Time Value="4" /><Name Value="Intro" /></Locator></Locators></Locators>' +
	"</LiveSet></Ableton>";

const folder = temporaryFolder(afterAll);
let reference = "";
beforeAll(() => {
	reference = join(folder, "reference.als");
	writeFileSync(reference, packAlsXml(xml));
	// Paths that are resolved through `process.cwd()` now land in the temporary folder.
	vi.spyOn(process, "cwd").mockReturnValue(folder);
	vi.spyOn(console, "warn").mockImplementation(() => {});
});

test("lists what a reference set holds", () => {
	const analysis = analyzeReferenceSession(reference);
	expect(analysis).toMatchObject({
		status: "ok",
		xmlVersion: "1.0",
		liveVersion: "Ableton Live 12.1",
		trackCount: 3,
		groupTrackCount: 1,
		audioClipCount: 1,
		tracks: [
			{ name: "DRUMS", parentName: null, childrenNames: ["Kick"], isGoldRequired: true, clipCount: 0 },
			{ name: "Kick", parentName: "DRUMS", color: 4, isGoldRequired: false, clipCount: 1 },
			{ name: null, parentName: "DRUMS" },
		],
		groupTree: [{ id: 2, name: "DRUMS" }],
		locators: [{ name: "Intro", time: 4 }],
		clipTemplates: { audioClipTemplate: clip, midiClipTemplate: null },
		rawTemplates: { audioTracksByName: { Kick: lane } },
	});
	const [first] = analysis.tracks;
	// The offsets refer to the text of the whole set, so slicing it with them must give back
	// exactly the track's element.
	expect(xml.slice(first?.rawXmlStart, first?.rawXmlEnd)).toBe(group);
});

test("a set that is missing or broken gives a failed analysis", () => {
	const broken = join(folder, "broken.als");
	// The first 40 bytes are not a complete packed set. The file exists, so the failure comes from
	// reading it and not from the check for a missing file.
	writeFileSync(broken, packAlsXml(xml).subarray(0, 40));
	expect(analyzeReferenceSession(broken)).toMatchObject({ status: "failed", trackCount: 0 });
	expect(analyzeReferenceSession(join(folder, "none.als")).error).toBe("reference_als_missing");
});
