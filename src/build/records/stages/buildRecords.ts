import { nowIso } from "../../../core/ids.ts";
import type { StagesResult } from "../../set/buildOrchestrator.ts";
import { BUILD_MODE, type GoldFullBuildRequest } from "../../set/buildStage.ts";
import type { LastSteps } from "../../set/lastSteps.ts";
import { fileRecord } from "../projectRecords.ts";
import { getFileIdentity, getReferenceIdentity, type ReferenceIdentity } from "../setScans.ts";
import {
	type AcceptanceCheck,
	type AcceptanceMatrix,
	createAcceptanceCheck,
	summarizeChecks,
} from "./acceptanceMatrix.ts";
import type { StageRecords } from "./stageRecords.ts";

/** What a build has recorded so far. */
export interface BuildRecords {
	runId: string;
	request: GoldFullBuildRequest;
	reference: ReferenceIdentity;
	history: { stage: string; at: string; status: string; [detail: string]: unknown }[];
	checks: AcceptanceCheck[];
	fileNames: string[];
}

/** What came of a build, in the words of its records. */
export interface BuildOutcome extends Omit<StagesResult, "failure"> {
	/** A finished set is "blocked" until the user has checked it in Live. */
	status: "blocked" | "failed";
	completedStages: string[];
	/** What the build waits for, or the stage that failed. */
	blockedStage: string;
	failureCode: string;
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

export function startRecords(request: GoldFullBuildRequest): BuildRecords {
	return {
		runId: `gold_full_${Date.now()}`,
		request,
		reference: getReferenceIdentity(request.referenceAlsPath),
		history: [],
		checks: [],
		fileNames: [],
	};
}

export function recordStage(
	records: BuildRecords,
	stage: string,
	{ files, checks = [], summary }: StageRecords,
	hasFailed: boolean,
): void {
	for (const [fileName, record] of Object.entries(files)) {
		// Without a record in its place, that of an earlier build would stay.
		const missing = { ...MODE, stage, blockers: [`${wordsOf(fileName).join("_")}_missing`] };
		file(records, fileName, record ?? missing);
	}
	records.checks.push(...checks.map((row) => createAcceptanceCheck(stage, row)));
	records.history.push({ stage, at: nowIso(), status: hasFailed ? "failed" : "completed", ...summary });
}

/** Completes the records, and sums them up. The set is in its place by now, or was given up. */
export function recordOutcome(
	records: BuildRecords,
	{ failure, blockers, warnings, midiDevices }: StagesResult & Pick<LastSteps, "midiDevices">,
): BuildOutcome {
	const { runId, request, reference, history, checks } = records;
	const { projectPath, projectAlsPath } = request;
	const completedStages = history.filter(({ status }) => status === "completed").map(({ stage }) => stage);
	const status = failure ? "failed" : "blocked";
	const blockedStage = failure?.stage ?? FINAL_GATE;
	const set = getFileIdentity(projectAlsPath);
	const reportGeneratedAt = nowIso();

	const matrix: AcceptanceMatrix = {
		runId,
		projectPath,
		currentStage: blockedStage,
		completedStages,
		blockedStage,
		overallStatus: status,
		checks,
		summary: summarizeChecks(checks),
		...set,
		reportGeneratedAt,
	};
	file(records, "acceptance-matrix.json", matrix);
	file(records, "stage-h-orchestrator-report.json", {
		runId,
		...MODE,
		executedStages: completedStages,
		stoppedAtStage: blockedStage,
		nextRequiredManualGate: blockedStage,
		manualVerifyRequired: true,
		verifiedByAbleton: false,
		devManualVerifyOverrideUsed: true,
		blockers,
		warnings,
		...set,
		...reference,
		reportGeneratedAt,
	});
	if (midiDevices) file(records, "midi-devices-report.json", midiDevices);
	file(records, "manual-verify-gates.json", {
		...MODE,
		verifiedStage: "",
		verifiedByAbletonInput: false,
		devManualVerifyOverrideUsed: true,
		gates: completedStages
			.map((stage) => GATES.get(stage))
			.filter((gate) => gate !== undefined)
			.map((gate) => ({ gate, satisfied: gate !== FINAL_GATE, reason: "manual_verify_missing" })),
	});
	file(records, "build-stage-history.json", { ...MODE, executedStages: completedStages, history });
	file(records, "build-report-index.json", {
		reports: Object.fromEntries(records.fileNames.map((name) => [camelCase(name), `GigLoom/${name}`])),
		missingReports: [],
		lastUpdated: reportGeneratedAt,
		...set,
		...reference,
		reportGeneratedAt,
	});
	const failureCode = failure?.failureCode ?? "failed_final_not_verified";
	return { status, completedStages, blockedStage, failureCode, warnings, blockers };
}

function file({ request, fileNames }: BuildRecords, fileName: string, record: object): void {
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
