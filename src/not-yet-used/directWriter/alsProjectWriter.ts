import { type AlsWriteReport, createAlsWriteReport } from "../../build/records/setWriteReport.ts";
import { writeSideFiles } from "../../compiler/sideFiles.ts";
import { writeAlsFromXml } from "../../compiler/structure.ts";
import { createOpenSets } from "../../live-set/openSets.ts";
import { inspectFinalAlsIntegrity } from "../../live-set/setIntegrity.ts";
import { backUpSet } from "../../writers/setBackups.ts";
import { findClipDonor } from "./clipFixture.ts";
import {
	type DirectExecutionPlan,
	type DirectWriteRequest,
	fileSources,
	lacksGroupTemplate,
	prepareRun,
} from "./preparedRun.ts";
import { type CommandOutcome, type EditedSet, editSet, isWrittenOutcome } from "./setEdits.ts";
import {
	discoverMainTracksBlock,
	extractGroupTrackTemplateFromReference,
	inspectAlsFile,
	inspectReferenceAls,
} from "./setInspection.ts";
import { validateAlsXmlStructure, validateWrittenAls } from "./structureCheck.ts";
import { describeMissingTemplate, describeRun, describeWrite } from "./writeReport.ts";

export {
	backUpSet as createAlsBackup,
	createAlsWriteReport,
	discoverMainTracksBlock,
	extractGroupTrackTemplateFromReference,
	inspectAlsFile,
	inspectReferenceAls,
	validateAlsXmlStructure,
	validateWrittenAls,
};

/** A run that got as far as its commands also tells what became of each. */
export type DirectWriteReport = AlsWriteReport & {
	executionPlan?: Omit<DirectExecutionPlan, "commands"> & { commands: readonly CommandOutcome[] };
};

/**
 * Adds the tracks and clips of a plan to a set. Everything is checked before the set is written; when a check
 * fails, the set stays as it is, and the report says why. Throws when the set cannot be written.
 */
export function writeBuildPlanToAls(request: DirectWriteRequest): DirectWriteReport {
	const { alsPath, buildPlan, templateContract, executionPlan, options } = request;
	const start = { mode: "experimental_als_write", inputAlsPath: alsPath, outputAlsPath: alsPath };
	if (!options.experimentalAlsWriteEnabled) {
		const message = "Experimental ALS Writer ist deaktiviert.";
		return createAlsWriteReport({ ...start, warnings: [{ code: "als_write_pending_verify", message }] });
	}
	const { status, blockers = ["als_inspection_failed"] } = inspectAlsFile(alsPath);
	if (status !== "ok") return createAlsWriteReport({ ...start, status: "failed", blockers });
	if (!templateContract || !executionPlan) {
		const blockers = ["missing_template_contract_or_execution_plan"];
		return createAlsWriteReport({ ...start, status: "failed", blockers });
	}

	const sets = createOpenSets();
	const set = sets.read(alsPath);
	const run = prepareRun(set, executionPlan.commands, request);
	const { commands, removedTracks, templates } = run;
	const described = { ...start, ...describeRun(run) };
	fileSources(run);
	if (!templates.AudioTrack || lacksGroupTemplate(run)) {
		return createAlsWriteReport({ ...described, ...describeMissingTemplate(run) });
	}

	const edited = editSet(commands, {
		set,
		removedTracks,
		templates,
		clipDonor: findClipDonor(options.projectPath, options.clipFixtureAlsPath),
		supportedTargets: [...templateContract.technicalTracks.map(({ name }) => name), "Arrangement"],
		tempos: new Map(buildPlan.songs.map(({ songId, bpm }) => [songId, bpm])),
	});
	const hasChanges = edited.outcomes.some(isWrittenOutcome);
	const validation = validateAlsXmlStructure(hasChanges ? edited.xml : set.xml);
	const isWritten = hasChanges && validation.ok;
	const backupPath = isWritten && !options.isFreshCopy ? backUpSet(options.projectPath, alsPath) : null;
	if (isWritten) writeAlsFromXml(alsPath, edited.xml, buildPlan.projectName, sets);
	const copyName = validation.ok ? "project-after-write.xml" : "invalid-after-write.xml";
	if (hasChanges) writeSideFiles(options.projectPath, { [copyName]: edited.xml });

	const integrity = inspectFinalAlsIntegrity({
		finalAlsPath: alsPath,
		defaultAlsPath: options.defaultTemplatePath,
		profile: options.playbackProfileId ?? "",
		sets,
	});
	const writtenSet = validateWrittenAls(alsPath);
	const result = isWritten ? edited : withoutChanges(edited);
	const finished = { run, edited: result, validation, isWritten, backupPath, integrity, writtenSet };
	return {
		...createAlsWriteReport({ ...described, ...describeWrite(finished) }),
		executionPlan: {
			...executionPlan,
			writeStatus: isWritten ? "pending_m4l_verify" : "m4l_remote_write_planned",
			commands: result.outcomes,
		},
	};
}

/** What was made and then refused is not in the set. */
function withoutChanges(edited: EditedSet): EditedSet {
	const outcomes = edited.outcomes.map((outcome) =>
		isWrittenOutcome(outcome)
			? { ...outcome, status: "failed" as const, reason: "structural_validation_failed" }
			: outcome,
	);
	return { ...edited, outcomes, newTracks: [], clipFileRefs: [] };
}
