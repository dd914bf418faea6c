import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { buildPlanFromProject } from "../../build-plan/buildPlanFromProject.ts";
import { createProjectModel } from "../../core/project/projectModel.ts";
import { startNodeProcess } from "../desktop/browserHost/childProcess.ts";
import { type BuildJob, runGenerateProjectArtifactsOffMain } from "./buildProcess.ts";

const folder = temporaryFolder(afterAll);

const project = createProjectModel({ name: "Summer" });
const job: BuildJob = {
	outputRoot: folder,
	project,
	buildPlan: buildPlanFromProject(project),
	options: { loudnessGainsBySongId: null, ltcFps: null, useAudioEngine: false, withMidiDevices: false },
	applicationFolders: null,
};

test.each([
	[
		"answers with the build's result, after its progress",
		`process.on("message", (text) => {
			const { outputRoot, project } = JSON.parse(text);
			process.send(JSON.stringify({ type: "progress", event: { stage: "prepare", percent: 1, nextPercent: 4 } }));
			process.send(JSON.stringify({ type: "result", result: { projectPath: outputRoot + "/" + project.name } }));
		});`,
		{ projectPath: `${folder}/Summer`, stages: ["prepare"] },
	],
	[
		"fails with the build's message",
		`process.on("message", () => {
			process.send(JSON.stringify({ type: "error", error: "No space left", stack: null }));
		});`,
		"No space left",
	],
	[
		"fails when the process ends without an answer",
		"process.exit(3);",
		"The build process ended unexpectedly (code 3). Details: gigloom.log",
	],
])("%s", async (name, script, expected) => {
	const worker = join(folder, `${name.replaceAll(/\W/g, "-")}.mjs`);
	writeFileSync(worker, script);
	const stages: string[] = [];
	const outcome = await runGenerateProjectArtifactsOffMain(
		{ startProcess: startNodeProcess },
		job,
		({ stage }) => stages.push(stage),
		worker,
	).then(
		({ projectPath }) => ({ projectPath, stages }),
		(error) => error.message,
	);
	expect(outcome).toEqual(expected);
});

test("builds in the main process where there can be no other", async () => {
	const worker = join(folder, "main-process.mjs");
	writeFileSync(worker, "export const build = ({ outputRoot }) => ({ projectPath: outputRoot });");
	const startProcess = () => {
		throw new Error("No process left");
	};
	const result = runGenerateProjectArtifactsOffMain({ startProcess }, job, () => {}, worker);
	expect(await result).toEqual({ projectPath: folder });
});
