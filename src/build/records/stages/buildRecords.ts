import { nowIso } from "../../../core/ids.ts";
import { explainFailure, type StageFailure } from "../../set/buildFailure.ts";
import { BUILD_MODE, type GoldFullBuildRequest, type StageOutcome } from "../../set/buildStage.ts";
import { fileRecord } from "../projectRecords.ts";
import { getFileIdentity, getReferenceIdentity, type ReferenceIdentity } from "../setScans.ts";
import {
	type AcceptanceCheck,
	type AcceptanceMatrix,
	createAcceptanceCheck,
	summarizeChecks,
} from "./acceptanceMatrix.ts";

/** What a build has recorded so far. */
export interface BuildRun {
	runId: string;
	request: GoldFullBuildRequest;
	reference: ReferenceIdentity;
	history: { stage: string; at: string; status: string; [detail: string]: unknown }[];
	checks: AcceptanceCheck[];
	warnings: string[];
	fileNames: string[];
}

export interface GoldFullBuildResult {
	/** A finished set is "blocked" until the user has checked it in Live. */
	status: "blocked" | "failed";
	completedStages: string[];
	/** What the build waits for, or the stage that failed. */
	blockedStage: string;
	failureCode: string;
	/** For the user. */
	warnings: string[];
	blockers: string[];
}

const FINAL_GATE = "manual_verify_final";

/** After these stages the user could check the set in Live; an export waits for it only at the end. */
const GATES = new Map([
	["structure_clean", "manual_verify_structure"],
	["locators", "manual_verify_locators"],
	["audio_clips", "manual_verify_audio_clips"],
	["midi_clips", "manual_verify_midi_clips"],
	["automation", FINAL_GATE],
]);

const MODE = { requestedBuildMode: BUILD_MODE, normalizedBuildMode: BUILD_MODE };

export function startRun(request: GoldFullBuildRequest): BuildRun {
	return {
		runId: `gold_full_${Date.now()}`,
		request,
		reference: getReferenceIdentity(request.referenceAlsPath),
		history: [],
		checks: [],
		warnings: [],
		fileNames: [],
	};
}

export function recordStage(run: BuildRun, stage: string, outcome: StageOutcome): void {
	const { files, checks = [], summary, warnings = [], failureCode } = outcome;
	for (const [fileName, record] of Object.entries(files)) {
		// Without a record in its place, that of an earlier build would stay.
		const missing = { ...MODE, stage, blockers: [`${wordsOf(fileName).join("_")}_missing`] };
		file(run, fileName, record ?? missing);
	}
	run.checks.push(...checks.map((row) => createAcceptanceCheck(stage, row)));
	run.history.push({ stage, at: nowIso(), status: failureCode ? "failed" : "completed", ...summary });
	run.warnings.push(...warnings);
}

/** Completes the records. The set is in its place by now, or was given up. */
export function finalize(run: BuildRun, failure: StageFailure | null): GoldFullBuildResult {
	const { runId, reference, history, checks, warnings } = run;
	const { projectPath, projectAlsPath, analysis } = run.request;
	const completedStages = history.filter(({ status }) => status === "completed").map(({ stage }) => stage);
	const result: GoldFullBuildResult = {
		status: failure ? "failed" : "blocked",
		completedStages,
		blockedStage: failure?.stage ?? FINAL_GATE,
		failureCode: failure?.failureCode ?? "failed_final_not_verified",
		warnings,
		blockers: failure ? [explainFailure(failure.failureCode, analysis.timelinePlan.songs)] : [],
	};
	const { blockedStage } = result;
	const set = getFileIdentity(projectAlsPath);
	const reportGeneratedAt = nowIso();

	const matrix: AcceptanceMatrix = {
		runId,
		projectPath,
		currentStage: blockedStage,
		completedStages,
		blockedStage,
		overallStatus: result.status,
		checks,
		summary: summarizeChecks(checks),
		...set,
		reportGeneratedAt,
	};
	file(run, "acceptance-matrix.json", matrix);
	file(run, "stage-h-orchestrator-report.json", {
		runId,
		...MODE,
		executedStages: completedStages,
		stoppedAtStage: blockedStage,
		nextRequiredManualGate: blockedStage,
		manualVerifyRequired: true,
		verifiedByAbleton: false,
		devManualVerifyOverrideUsed: true,
		blockers: result.blockers,
		warnings,
		...set,
		...reference,
		reportGeneratedAt,
	});
	file(run, "manual-verify-gates.json", {
		...MODE,
		verifiedStage: "",
		verifiedByAbletonInput: false,
		devManualVerifyOverrideUsed: true,
		gates: completedStages
			.map((stage) => GATES.get(stage))
			.filter((gate) => gate !== undefined)
			.map((gate) => ({ gate, satisfied: gate !== FINAL_GATE, reason: "manual_verify_missing" })),
	});
	file(run, "build-stage-history.json", { ...MODE, executedStages: completedStages, history });
	file(run, "build-report-index.json", {
		reports: Object.fromEntries(run.fileNames.map((name) => [camelCase(name), `GigLoom/${name}`])),
		missingReports: [],
		lastUpdated: reportGeneratedAt,
		...set,
		...reference,
		reportGeneratedAt,
	});
	return result;
}

function file({ request, fileNames }: BuildRun, fileName: string, record: object): void {
	fileRecord(request.projectPath, fileName, record);
	fileNames.push(fileName);
}

/** The names of "audio-clip-write-report.json" in other records are made of its words. */
function wordsOf(fileName: string): string[] {
	return fileName.replace(".json", "").split("-");
}

function camelCase(fileName: string): string {
	const [first = "", ...others] = wordsOf(fileName);
	return first + others.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join("");
}
