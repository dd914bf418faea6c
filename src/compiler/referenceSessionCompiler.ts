import { existsSync } from "node:fs";
import { dirname } from "node:path";
import type { ManualVerify } from "../core/project/projectModel.ts";
import { createOpenSets, type OpenSets, type SetText } from "../live-set/openSets.ts";
import type { AutomationPlan } from "./automation/automationPlan.ts";
import { finishStage } from "./compileOutcome.ts";
import { type CompileFailure, type CompileReport, createCompileReport } from "./compileReport.ts";
import type {
	CompileOptions,
	CompileStage,
	ExistingIntegrity,
	StageInput,
	StageResult,
} from "./compileStage.ts";
import { completeShow, type GivenPlans } from "./givenPlans.ts";
import { analyzeReferenceSession, type ReferenceSessionAnalysis } from "./referenceSessionAnalyzer.ts";
import { writeSideFiles } from "./sideFiles.ts";
import { compileAudioClips } from "./stages/audioClips.ts";
import { compileAutomation } from "./stages/automation.ts";
import { compileLocators } from "./stages/locators.ts";
import { compileMidiClips } from "./stages/midiClips.ts";
import { compileStructure } from "./stages/structure.ts";

export interface CompileRequest extends GivenPlans {
	stage?: string;
	referenceAlsPath?: string | null;
	/** The set that the stage works on and writes. */
	projectAlsPath?: string | null;
	/** Its contents, where a stage must not begin anew from the reference set when the file is gone. */
	set?: SetText;
	/** Only compared with the result. */
	defaultAlsPath?: string | null;
	/** Used instead of the one that the automation stage would make. */
	automationPlan?: AutomationPlan | null;
	manualVerify?: ManualVerify | null;
	existingIntegrity?: ExistingIntegrity | null;
	options?: CompileOptions;
	/** Pass the same for every stage of an export: each then goes on with the text that the last one wrote. */
	sets?: OpenSets;
}

export interface ReferenceCompileResult {
	/** Whether the report has no failure code. */
	ok: boolean;
	report: CompileReport;
	analysis: ReferenceSessionAnalysis;
}

/** The stages that fill the project's set. All others make it anew from the reference set. */
const FILLING_STAGES: ReadonlyMap<string, CompileStage> = new Map([
	["locators", compileLocators],
	["audio_clips", compileAudioClips],
	["midi_clips", compileMidiClips],
	["automation", compileAutomation],
]);

/**
 * Runs one stage: reads the set, lets the stage edit its text, checks and writes it. What speaks against
 * writing comes back as a failure code; only errors of the file system are thrown.
 */
export function compileReferenceSession(request: CompileRequest): ReferenceCompileResult {
	const { stage = "reference_inspection", options = {}, sets = createOpenSets() } = request;
	const { referenceAlsPath, projectAlsPath, defaultAlsPath = null } = request;
	const analysis = analyzeReferenceSession(referenceAlsPath ?? null, sets);
	const emptyReport = createCompileReport(stage, analysis, options);
	const finish = (report: CompileReport) => ({ ok: report.failureCode === null, report, analysis });
	const refuse = (failureCode: CompileFailure) => finish({ ...emptyReport, failureCode });

	if (!referenceAlsPath || analysis.status === "failed") return refuse("failed_reference_analysis");
	if (stage === "reference_inspection") return finish(emptyReport);
	if (!projectAlsPath) return refuse("failed_project_als_path_missing");

	const projectPath = dirname(projectAlsPath);
	const reference = sets.read(referenceAlsPath);
	const fill = FILLING_STAGES.get(stage);
	const result = fill
		? fillSet(fill, stage, request, {
				set: request.set ?? (existsSync(projectAlsPath) ? sets.read(projectAlsPath) : reference),
				reference,
				projectPath,
			})
		: compileStructure(stage, reference.xml, options);
	writeSideFiles(projectPath, result.sideFiles ?? {});

	const report = { ...emptyReport, ...result.report };
	if ("failureCode" in result) return finish({ ...report, failureCode: result.failureCode });
	const places = { referenceAlsPath, projectAlsPath, defaultAlsPath, projectName: options.projectName, sets };
	return finish(finishStage(result.xml, report, places));
}

function fillSet(
	fill: CompileStage,
	stage: string,
	request: CompileRequest,
	places: Pick<StageInput, "set" | "reference" | "projectPath">,
): StageResult {
	const show = completeShow(stage, places.projectPath, request);
	if ("failureCode" in show) return show;
	const { options = {}, automationPlan = null, manualVerify = null, existingIntegrity = null } = request;
	return fill({ ...places, show, options, automationPlan, manualVerify, existingIntegrity });
}
