/*
 * Runs the audio clip stage on small planned shows and reads the clips back out of the resulting
 * set text, so that the written XML and the report are checked against each other. Three tiny
 * files in a temporary folder stand in for the stems, and a file that was not put there serves as
 * the missing one. The cases go from placement and length through warping, stems without a clip,
 * targets and donor clips to the two refusals that come before any writing.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { planShow, type SongOfShow } from "../../../test/plannedShow.ts";
import { editedSet, stageInput } from "../../../test/stageInput.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import type { StemRole } from "../../analysis/stems/stemRoles.ts";
import { tell } from "../../core/messages.ts";
import { setText } from "../../live-set/openSets.ts";
import { findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import { buildSafePlannedAudioClipsFromInputs } from "../clips/plannedAudioClips.ts";
import { warnOfStemsWithoutClip } from "../clips/stemsWithoutClip.ts";
import type { CompileOptions, StageInput } from "../compileStage.ts";
import { compileAudioClips } from "./audioClips.ts";

const folder = temporaryFolder(afterAll);
// The files hold four letters and no sound, so the lengths expected below cannot have been read
// from them. The stage needs them merely to exist, and the ampersand in one name tests escaping.
beforeAll(() => {
	for (const name of ["Drums.wav", "R&B.wav", "Click.wav"]) writeFileSync(join(folder, name), "RIFF");
});

/**
 * The id is made from role and file name, so two songs with the same stem would share one unless
 * the test adds a prefix.
 */
const stem = (role: StemRole, fileName: string) => {
	return { stemId: `${role} ${fileName}`, role, fileName, filePath: join(folder, fileName) };
};

/**
 * Lifts the manual check by default, so that the tests reach the writing. Options given by a test
 * are spread last and win.
 */
function inputFor(songs: readonly SongOfShow[], options: CompileOptions = {}): StageInput {
	return stageInput(planShow(songs), {
		projectPath: folder,
		options: { allowUnverifiedClipWrite: true, ...options },
	});
}

const compile = (input: StageInput) => editedSet(compileAudioClips, input);

/** The clips of every track with what these elements hold. */
function readClips(xml: string, elements: readonly string[]): Record<string, (string | undefined)[][]> {
	// Values come back as they stand in the XML, still escaped, and an element that is absent
	// gives undefined.
	const tracks = setText(xml).tracks.map(({ name = "", xml: track }) => {
		const clips = Array.from(findTagBlocks(track, "AudioClip"), ({ content }) =>
			elements.map((element) => readAttrValue(content, element)),
		);
		return [name, clips] as const;
	});
	// Tracks without clips are dropped, so an exact comparison also proves that no other track
	// received one.
	return Object.fromEntries(tracks.filter(([, clips]) => clips.length > 0));
}

test("every stem plays on its lane, and a song that overlaps the next one gives up only the lanes it must", () => {
	// The index before each stem id keeps the two songs apart, since both have the same drums and
	// click files.
	const songs = [
		{ stems: [stem("drums", "Drums.wav"), stem("bass", "R&B.wav"), stem("click", "Click.wav")] },
		{ placementGapBars: -10, stems: [stem("drums", "Drums.wav"), stem("click", "Click.wav")] },
	].map((song, index) => ({
		...song,
		bpm: 120,
		stems: song.stems.map((row) => ({ ...row, stemId: `${index} ${row.stemId}` })),
	}));
	const { xml, report } = compile(inputFor(songs));
	const elements = ["CurrentStart", "CurrentEnd", "LoopEnd", "DefaultDuration", "Name", "Color", "IsWarped"];
	// At 120 bpm, 200 seconds are 400 beats, so the first song runs from 4 to 404. A gap of minus
	// 10 bars takes 40 beats off, and the second starts at 364. Its drums move to a second lane,
	// as the first is taken until 404. The click has one lane, so its first clip is cut at 364:
	// 360 beats, or 180 seconds. LoopEnd is in seconds here because the clips are not warped, and
	// DefaultDuration stays whole for the cut clip.
	expect(readClips(xml, elements)).toEqual({
		"Drums 1": [["4", "404", "200", "9600000", "Drums", "15", "false"]],
		"Drums 2": [["364", "764", "200", "9600000", "Drums", "15", "false"]],
		"Bass 1": [["4", "404", "200", "9600000", "R&amp;B", "17", "false"]],
		"Click Audio": [
			["4", "364", "180", "9600000", "Click", "19", "false"],
			["364", "764", "200", "9600000", "Click", "19", "false"],
		],
	});
	expect(report).toMatchObject({
		writtenAudioClipCount: 5,
		clipWriteStatus: "written_experimental",
		touringWarpOffEnforced: true,
		transplantedClipTargetTrackCountsByPath: { "11 CLICK/Click Audio": 2 },
		stemsWithoutClip: [],
		warnings: [],
	});
});

test("where clips follow the tempo, a song's own timecode plays as it is", () => {
	const stems = [stem("drums", "Drums.wav"), stem("ltc", "Click.wav")];
	const { xml, report } = compile(inputFor([{ bpm: 90, stems }], { warpEnabled: true }));
	// A warped clip has its LoopEnd in beats: 200 seconds at 90 bpm are 200 * 90 / 60 = 300. The
	// timecode is not warped and keeps its 200 seconds.
	expect(readClips(xml, ["IsWarped", "LoopEnd"])).toEqual({
		"Drums 1": [["true", "300"]],
		"8 LTC TIMECODE": [["false", "200"]],
	});
	expect(report).toMatchObject({ warpedAudioClipCount: 1, warpMode: "complex_pro" });
});

test("what has no clip is named with its song, its file and the reason", () => {
	const stems = [
		stem("drums", "Drums.wav"),
		stem("bass", "Gone.wav"),
		stem("misc", "Take 4.wav"),
		stem("click", "Click.wav"),
		stem("click", "Second Click.wav"),
	];
	// In the replacement text of String.replace, a dollar sign with an ampersand stands for the
	// match. The name must come through unchanged, quotes included.
	const { report } = compile(inputFor([{ name: 'Say "$&"', stems }]));
	const song = 'Say "$&"';
	// None of these three files exists, yet just the bass is reported as not found: an unknown
	// role and a full lane are the reasons given for the other two.
	expect(report.stemsWithoutClip).toEqual([
		{ stemId: "bass Gone.wav", song, fileName: "Gone.wav", reason: "audio_file_not_found" },
		{ stemId: "misc Take 4.wav", song, fileName: "Take 4.wav", reason: "unknown_role_requires_review" },
		{
			stemId: "click Second Click.wav",
			song,
			fileName: "Second Click.wav",
			reason: "lane_overflow_max_5",
		},
	]);
	// Of the three, the vanished file alone becomes a warning to the user.
	expect(warnOfStemsWithoutClip(report.stemsWithoutClip ?? [])).toEqual([
		tell("stem_vanished", { song, file: "Gone.wav" }),
	]);
	// The second click has no lane and falls under neither the failed nor the skipped count, so
	// these two add up to less than the list above.
	expect(report).toMatchObject({
		writtenAudioClipCount: 2,
		failedClipCount: 1,
		skippedReviewRequiredCount: 1,
		noMissingSampleFiles: false,
		clipWriteStatus: "written_experimental_with_failures",
	});
});

// Each row changes one good clip; undefined means that it is still written. The role "constructor"
// is a name that plain objects inherit, so a careless lookup would find something for it. The
// lower-case "drums 1" shows that track names must match in case, and ".ASD" that the file ending
// need not.
test.each([
	[{ role: "loop_guide", groupTarget: "12 CUE", targetTrack: "Guide Audio" }, undefined],
	[{ role: "harmonies", groupTarget: "BACKGROUND VOCALS", targetTrack: "BV 5" }, undefined],
	[{ role: "cue", targetTrack: "Guide +GUIDE" }, "guide_donor_missing_deferred"],
	[{ role: "unknown" }, "skipped_review_required_assignment"],
	[{ filePath: "/Drums.wav.ASD" }, "asd_ignored"],
	[{ role: "constructor" }, "failed_clip_target_track_mismatch"],
	[{ targetTrack: "drums 1" }, "failed_clip_target_track_mismatch"],
	[{ groupTarget: "NO GROUP" }, "failed_clip_target_track_missing"],
	[
		{ role: "click", groupTarget: "SOUNDCHECK", targetTrack: "Click Audio" },
		"failed_clip_target_track_missing",
	],
])("a planned clip with %o: %s", (changes, reason) => {
	const input = inputFor([{ stems: [stem("drums", "Drums.wav")] }]);
	const { laneAssignmentPlan, stemDeepAnalysis } = input.show;
	const [clip] = buildSafePlannedAudioClipsFromInputs(stemDeepAnalysis, laneAssignmentPlan);
	if (!clip) throw new Error("The show has no clip.");
	// A list that is not empty replaces the clips the stage would build from the lane plan, so the
	// changed clip reaches placement as it is.
	const options = { ...input.options, plannedAudioClips: [{ ...clip, ...changes }] };
	const { report } = compile({ ...input, options });
	expect(report.stemsWithoutClip?.map((missing) => missing.reason)).toEqual(reason ? [reason] : []);
	expect(report.writtenAudioClipCount).toBe(reason ? 0 : 1);
});

test("a track's own clip in the reference set is the donor, and its sample is noted where it still plays", () => {
	const oldClip = compile(inputFor([{ stems: [stem("drums", "Click.wav")] }]));
	// Gives the old clip a colour of its own, 3 instead of 15, to show later where a clip was
	// copied from. The following LaunchMode makes the match specific; without a match the colour
	// would stay 15 and the expectation below would fail.
	const reference = setText(
		oldClip.xml.replace('<Color Value="15" />\n\t<LaunchMode', '<Color Value="3" />\n\t<LaunchMode'),
	);
	const input = inputFor([{ stems: [stem("drums", "Drums.wav")] }]);
	const { xml, report } = compile({ ...input, reference });
	// The colour comes from the donor, the name from the new stem.
	expect(readClips(xml, ["Color", "Name"])).toEqual({ "Drums 1": [["3", "Drums"]] });
	expect(report).toMatchObject({ audioClipTemplateSource: "reference", noStaleSampleRefs: true });
	const path = join(folder, "Click.wav");
	// Here the old set is the one written into, not the reference, so its clip still points to the
	// earlier sample and must be listed.
	expect(compile({ ...input, set: reference }).report.staleReferenceFileRefs).toEqual([
		{ index: 0, path, relativePath: null },
	]);
});

test("nothing is written without a look at the set, or for a timeline that was made up", () => {
	const input = inputFor([{}]);
	const unmeasured = Array.from({ length: 4 }, () => ({ durationSeconds: 0 }));
	// Calls the stage directly, since a refusal at the gate returns a report and no set text.
	const outcome = (changes: Partial<StageInput>) => compileAudioClips({ ...input, ...changes });
	// Empty options drop the override that inputFor sets, so the gate refuses.
	expect(outcome({ options: {} })).toMatchObject({
		failureCode: "failed_clip_stage_prerequisites",
		report: { audioStagePrerequisiteFailures: ["manual_verify_required"], manualVerifyRequired: true },
	});
	const { show } = inputFor(unmeasured);
	// Four songs without a length, set at beats 0, 128, 256 and 384: even spacing that looks
	// invented rather than measured. The override is still in place, so the refusal comes from the
	// timeline and not from the gate.
	const songs = show.timelinePlan.songs.map((song, index) => ({ ...song, startBeat: index * 128 }));
	expect(outcome({ show: { ...show, timelinePlan: { ...show.timelinePlan, songs } } })).toMatchObject({
		failureCode: "failed_low_confidence_timeline",
		report: { fake128SpacingDetected: true },
	});
});
