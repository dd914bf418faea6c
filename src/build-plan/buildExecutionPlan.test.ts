import { expect, test } from "vitest";
import { SIMPLE_BASE_WRITER_TARGETS } from "../templates/manifest/manifestVerification.ts";
import { createBuildExecutionPlan } from "./buildExecutionPlan.ts";

test("on the simple template the missing tracks come first, each of its kind", () => {
	const { commands, summary } = createBuildExecutionPlan(
		{ stemPlacements: [], markers: [] },
		{ templateStructureMode: "simple_base_template", writerCreatedTargets: SIMPLE_BASE_WRITER_TARGETS },
		{ executionMode: "template_copy_only", writeStatus: "m4l_remote_write_planned" },
	);
	const ofType = (wanted: string) =>
		commands.filter(({ type }) => type === wanted).map(({ targetTrack }) => targetTrack);
	expect(ofType("create_audio_track")).toEqual(["FULL MIX", "BACKING TRACK", "INSTRUMENTAL", "MARKER TRACK"]);
	expect(ofType("create_group_track")).toEqual(["STEM GROUPS"]);
	expect(summary).toMatchObject({ totalCommands: 11, planned: 0 });
});
