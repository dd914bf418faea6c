/*
 * Builds tiny sets as strings and runs the three checks of a generated set on them: the number
 * scan, the clip graph and the arrangement count. The helpers nest clips as a track's arrangement
 * holds them, and the set goes through setText so that the checks get its split tracks. Expected
 * results are mostly whole objects, so a changed count or message shows up.
 */
import { describe, expect, test } from "vitest";
import { setText } from "../live-set/openSets.ts";
import { escapeXmlAttr } from "../live-set/tagBlocks.ts";
import {
	collectGeneratedXmlValidationIssues,
	collectVisibleArrangementPlacement,
	validateGeneratedAudioClipObjectGraph,
} from "./generatedSetChecks.ts";

describe("numbers that Live cannot read", () => {
	// A null mode means that the value passes. A fraction needs digits on both sides of the point,
	// and an exponent or a plus sign is refused. TimeSignature is no watched field, so even "x"
	// passes there.
	test.each([
		["CurrentStart", "-12.25", null],
		["CurrentStart", "1e-7", "float"],
		["Time", "+4", "float"],
		["Time", ".5", "float"],
		["LoopEnd", "4.", "float"],
		["LoopEnd", "", "float"],
		["Id", "12", null],
		["Id", "12.0", "int"],
		["TimeSignature", "x", null],
	])("%s %j", (tag, value, mode) => {
		const issues = collectGeneratedXmlValidationIssues(`<Clip>\n\t<${tag} Value="${value}" />\n</Clip>`);
		// The reported line keeps its indentation, and the element stands on the second line of
		// the fragment.
		const offendingXmlLine = `\t<${tag} Value="${value}" />`;
		expect(issues.invalidNumericNodes).toEqual(mode ? [{ tag, value, mode, line: 2, offendingXmlLine }] : []);
	});

	test("the name of a scale", () => {
		const issues = collectGeneratedXmlValidationIssues(
			'<ScaleInformation><Root Value="0" /><Name Value="Minor" /></ScaleInformation>',
		);
		// Root is a valid 0, so the total of 1 comes from the scale's name, which counts among the
		// numbers too.
		expect(issues).toMatchObject({
			invalidNumericNodeCount: 1,
			invalidScaleInformationNames: [{ tag: "ScaleInformation/Name", value: "Minor" }],
		});
	});
});

function clip(id: number, filePath: string, inner = ""): string {
	// The path serves as name and as file, escaped as in a stored set, so that a telling word or
	// an ampersand reaches both fields.
	const name = escapeXmlAttr(filePath);
	return `<AudioClip Id="${id}"><Name Value="${name}" /><Path Value="${name}" />${inner}</AudioClip>`;
}

/**
 * Each track gets the Id 7, so a groupId of 7 puts it into a group track built by the same helper.
 */
function track(type: string, name: string, clips: string, groupId = -1): string {
	const arrangement = `<Sample><ArrangerAutomation><Events>${clips}</Events></ArrangerAutomation></Sample>`;
	const head = `<Name><EffectiveName Value="${name}" /></Name><TrackGroupId Value="${groupId}" />`;
	return `<${type} Id="7">${head}${arrangement}</${type}>`;
}

const makeSet = (tracks: string, locators = "") =>
	setText(`<LiveSet><Tracks>${tracks}</Tracks>${locators}</LiveSet>`);

describe("the clips that a stage wrote", () => {
	const check = (tracks: string, ...paths: string[]) =>
		validateGeneratedAudioClipObjectGraph(
			makeSet(tracks).tracks,
			paths.map((filePath) => ({ filePath })),
		).generatedAudioClipObjectGraphErrors;

	test("may be called like a placeholder, but hold none", () => {
		const path = "/Volumes/mock_disk/Placeholder & Co/kick.wav";
		expect(check(track("AudioTrack", "Drums 1", clip(1, path)), path)).toEqual([]);
		// This marker stands outside the name and the path, so leaving out the user's text does
		// not hide it.
		const leftOver = clip(1, path, '<PointeeId Value="__ID__" />');
		expect(check(track("AudioTrack", "Drums 1", leftOver), path)).toEqual([
			"generated_clip_contains_placeholder",
		]);
	});

	test("share no ids with each other, whatever other clips hold", () => {
		// All three clips repeat 70 and 0, but only 70 is reported, because 0 is no id.
		const pointer = '<PointeeId Value="70" /><ListId Value="0" />';
		const clips = clip(1, "/a.wav", pointer) + clip(1, "/b.wav", pointer) + clip(1, "/old.wav", pointer);
		expect(check(track("AudioTrack", "Drums 1", clips), "/a.wav", "/b.wav")).toEqual([
			"duplicate_audio_clip_id",
			"duplicate_generated_pointee_id",
		]);
		// With only one written clip left, the same ids in the other two do not matter.
		expect(check(track("AudioTrack", "Drums 1", clips), "/a.wav")).toEqual([]);
	});

	test("lie on audio tracks only", () => {
		// No written paths are passed: a clip on a MIDI track is an error whoever put it there.
		const tracks =
			track("MidiTrack", "CLICK", clip(1, "/a.wav")) + track("ReturnTrack", "A", clip(2, "/a.wav"));
		expect(check(tracks)).toEqual(["audio_clip_in_invalid_parent:MidiTrack:CLICK"]);
	});
});

test("clips and locators count where Live's arrangement shows them", () => {
	const tracks =
		track("GroupTrack", "11 CLICK", "") +
		track("AudioTrack", "CLICK", clip(1, "/Rock & Roll.wav") + clip(2, "/Rock & Roll.wav"), 7) +
		`<AudioTrack><ClipSlotList>${clip(3, "/in a slot.wav")}</ClipSlotList></AudioTrack>`;
	const locators = '<Locators><Locators><Locator Id="1"></Locator><Locator Id="2" /></Locators></Locators>';
	// Four clips are written but two are found: the third copy of the song is nowhere, and the
	// last clip lies in a slot, outside the arrangement. That leaves 2 in the wrong container.
	const paths = ["/Rock & Roll.wav", "/Rock & Roll.wav", "/Rock & Roll.wav", "/in a slot.wav"];
	const written = paths.map((filePath) => ({ filePath }));

	expect(collectVisibleArrangementPlacement(makeSet(tracks, locators), written, 3)).toEqual({
		visibleArrangementAudioClipCount: 2,
		visibleArrangementLocatorCount: 2,
		generatedAudioClipParentPaths: ["AudioTrack/Sample/ArrangerAutomation/Events/AudioClip"],
		generatedLocatorParentPath: "LiveSet/Locators/Locators/Locator",
		targetTrackVisibleClipCounts: {
			CLICK: 2,
			"Guide +GUIDE": 0,
			"Inst 1": 0,
			"BV 1": 0,
			"11 CLICK/CLICK": 2,
			"SOUNDCHECK/CLICK": 0,
		},
		clipsInWrongContainerCount: 2,
		locatorsInWrongContainerCount: 1,
		visibleArrangementPlacementValid: false,
	});

	// The locator stands next to the empty inner list instead of in it, so 0 of 1 are found.
	const besideTheInnerList = "<Locators><Locators /><Locator></Locator></Locators>";
	expect(collectVisibleArrangementPlacement(makeSet("", besideTheInnerList), [], 1)).toMatchObject({
		visibleArrangementLocatorCount: 0,
		locatorsInWrongContainerCount: 1,
	});
});
