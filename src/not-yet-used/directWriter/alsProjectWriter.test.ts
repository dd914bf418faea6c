import { copyFileSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { createBuildPlan } from "../../build-plan/buildPlan.ts";
import { GOLD_PLAYBACK_PROFILE_ID, getGoldPlaybackProfile } from "../../live-set/goldPlaybackProfile.ts";
import { setText } from "../../live-set/openSets.ts";
import { packAlsXml, readAlsXml } from "../../live-set/setFile.ts";
import { applyEdits, cutsOf } from "../../live-set/textEdits.ts";
import {
	collectTopLevelTracks,
	findTrackByName,
	parseTrackId,
	readTrackGroupId,
} from "../../live-set/tracks.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { writeBuildPlanToAls } from "./alsProjectWriter.ts";
import type { DirectWriteRequest } from "./preparedRun.ts";
import { buildGoldProfileOperations } from "./setCommands.ts";

const template = getBundledDefaultTemplateAssetPath();
let folder: string;
beforeEach(() => {
	folder = temporaryFolder(onTestFinished);
});

/** Asks for the whole reference layout. */
function requestFor(alsPath: string): DirectWriteRequest {
	return {
		alsPath,
		buildPlan: createBuildPlan({ projectName: "Show" }),
		templateContract: { technicalTracks: [] },
		executionPlan: { commands: buildGoldProfileOperations() },
		options: {
			experimentalAlsWriteEnabled: true,
			projectPath: folder,
			playbackProfileId: GOLD_PLAYBACK_PROFILE_ID,
			alsWriteStage: "structure",
			referenceAlsPath: template,
			clipFixtureAlsPath: null,
			defaultTemplatePath: template,
			isFreshCopy: false,
		},
	};
}

test("the reference layout grows in a set of two tracks, group by group", () => {
	const { xml, tracks } = setText(readAlsXml(template));
	const starters = ["Drums 1", "AbleSet"].map((name) => findTrackByName(tracks, name));
	const others = tracks.filter((track) => track.type !== "ReturnTrack" && !starters.includes(track));
	const names = new Map([
		["Drums 1", "3-Audio"],
		["AbleSet", "1-MIDI"],
	]);
	const smallSet = applyEdits(xml, cutsOf(others))
		.replace(/(?<=<(?:EffectiveName|UserName) Value=")[^"]+/g, (name) => names.get(name) ?? name)
		.replace(/(?<=<TrackGroupId Value=")\d+/g, "-1");
	const alsPath = join(folder, "Show.als");
	writeFileSync(alsPath, packAlsXml(smallSet));

	const report = writeBuildPlanToAls(requestFor(alsPath));
	expect(report).toMatchObject({ status: "written_structure_only", operationsWritten: 69 });
	const written = collectTopLevelTracks(readAlsXml(alsPath)).filter(({ type }) => type !== "ReturnTrack");
	const layout = written.map(({ name, xml }) => {
		const group = written.find((track) => parseTrackId(track.xml, track.type) === readTrackGroupId(xml));
		return [name, group?.name ?? null];
	});
	expect(layout).toEqual(getGoldPlaybackProfile().operations.map(({ name, parent }) => [name, parent]));
	const [backup = ""] = readdirSync(join(folder, "Backups"));
	expect(readAlsXml(join(folder, "Backups", backup))).toBe(smallSet);
});

test.each<[string, string, (request: DirectWriteRequest) => void]>([
	["nobody has asked for it", "skipped", ({ options }) => (options.experimentalAlsWriteEnabled = false)],
	["there is no set", "failed", (request) => (request.alsPath = "gone.als")],
	["there is no plan", "failed", (request) => (request.executionPlan = null)],
	[
		"no group can serve as a model",
		"failed_group_track_template_unavailable",
		({ options }) => (options.referenceAlsPath = null),
	],
])("a set stays as it is when %s", (_what, status, change) => {
	const alsPath = join(folder, "Show.als");
	copyFileSync(template, alsPath);
	const request = requestFor(alsPath);
	change(request);
	expect(writeBuildPlanToAls(request)).toMatchObject({ status, operationsWritten: 0 });
	expect(readFileSync(alsPath).equals(readFileSync(template))).toBe(true);
});
