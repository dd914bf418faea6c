/*
 * Keeps the running records of one build and files them in the project. startRecords opens a
 * BuildRecords object, which the other functions change in place: recordStage files the reports of
 * a stage and adds its checks and history, recordFinalChecks adds the last checks, and
 * recordOutcome derives the status and files the summaries. The order matters, since recordOutcome
 * reads what the earlier calls have gathered. Every file written here goes through the file
 * helper, which also notes its name for the index.
 */
import { nowIso } from "../../../core/ids.ts";
import { type GateDecision, readBuildChoices } from "../../set/buildModes.ts";
import type { StagesResult } from "../../set/buildOrchestrator.ts";
import type { GoldFullBuildRequest } from "../../set/buildStage.ts";
import type { LastSteps } from "../../set/lastSteps.ts";
import { writeBoth } from "../projectRecords.ts";
import { getFileIdentity, getReferenceIdentity, type ReferenceIdentity } from "../setScans.ts";
import {
	type AcceptanceCheck,
	type AcceptanceMatrix,
	createAcceptanceCheck,
	type StageCheck,
	summarizeChecks,
} from "./acceptanceMatrix.ts";
import type { StageRecords } from "./stageRecords.ts";

/** What a build has recorded so far. */
export interface BuildRecords {
	runId: string;
	request: GoldFullBuildRequest;
	/**
	 * Taken when the records are started, so the hash is that of the reference as the build found
	 * it.
	 */
	reference: ReferenceIdentity;
	history: { stage: string; at: string; status: string; [detail: string]: unknown }[];
	checks: AcceptanceCheck[];
	/**
	 * The functions here just read this list, for manual-verify-gates.json, so decisions have to
	 * be in it before recordOutcome runs.
	 */
	gates: GateDecision[];
	/**
	 * In the order of filing. The report index is made from it.
	 */
	fileNames: string[];
}

/** What came of a build, in the words of its records. */
export interface BuildOutcome extends Pick<StagesResult, "blockers" | "warnings"> {
	/** A set is "blocked" until the user has checked it in Live; then it is "ok", or "partial" if not whole. */
	status: "ok" | "partial" | "blocked" | "failed";
	/**
	 * Stages whose history entry reads "completed"; a skipped one is in the history but not here.
	 */
	completedStages: string[];
	/** What the build waits for, or the stage that failed. */
	blockedStage: string | null;
	failureCode: string | null;
}

export function startRecords(request: GoldFullBuildRequest): BuildRecords {
	return {
		runId: `gold_full_${Date.now()}`,
		request,
		reference: getReferenceIdentity(request.referenceAlsPath),
		history: [],
		checks: [],
		gates: [],
		fileNames: [],
	};
}

export function recordStage(
	records: BuildRecords,
	stage: string,
	{ files, checks = [], summary }: StageRecords,
	hasFailed: boolean,
): void {
	// A null record is replaced by one that names its own absence: for "midi-clip-plan.json" the
	// blocker reads "midi_clip_plan_missing".
	for (const [fileName, record] of Object.entries(files)) {
		// Without a record in its place, that of an earlier build would stay.
		const missing = { ...nameMode(records), stage, blockers: [`${wordsOf(fileName).join("_")}_missing`] };
		file(records, fileName, record ?? missing);
	}
	records.checks.push(...checks.map((row) => createAcceptanceCheck(stage, row)));
	// The summary is spread last, so a status in it replaces "completed" or "failed". That is how
	// the timecode stage gets "skipped" into the history.
	records.history.push({ stage, at: nowIso(), status: hasFailed ? "failed" : "completed", ...summary });
}

/** Gives whether no check of the whole build has failed. */
export function recordFinalChecks(records: BuildRecords, checks: readonly StageCheck[]): boolean {
	records.checks.push(...checks.map((row) => createAcceptanceCheck("final", row)));
	// Looks at the checks of earlier stages too, not just the rows added above. Rows that are not
	// applicable count as skipped and leave the result true.
	return summarizeChecks(records.checks).fail === 0;
}

/** Completes the records, and sums them up. The set is in its place by now, or was given up. */
export function recordOutcome(
	records: BuildRecords,
	{
		failure,
		waitsAt,
		extent,
		blockers,
		warnings,
		midiDevices,
	}: StagesResult & Pick<LastSteps, "midiDevices">,
): BuildOutcome {
	const { runId, request, reference, history, checks, gates } = records;
	const { projectPath, projectAlsPath } = request;
	const completedStages = history.filter(({ status }) => status === "completed").map(({ stage }) => stage);
	// The order decides: a failure outranks a waiting gate, and the extent counts only when there
	// is neither.
	const status = failure ? "failed" : waitsAt ? "blocked" : extent === "whole" ? "ok" : "partial";
	const { stage: blockedStage = null, failureCode = null } = failure ?? waitsAt ?? {};
	// Where nothing failed or waits, this is the last completed stage: after "a" and "b" it is
	// "b". With none completed it falls back to "analysis".
	const currentStage = blockedStage ?? completedStages.at(-1) ?? "analysis";
	const { mode, manualVerify } = readBuildChoices(request.project.buildSettings);
	const modeNames = nameMode(records);
	const devManualVerifyOverrideUsed = mode.unverified === "go_on";
	// Read once and spread into the matrix, the orchestrator report and the index, so that these
	// carry the same identity of the set.
	const set = getFileIdentity(projectAlsPath);
	const reportGeneratedAt = nowIso();

	const matrix: AcceptanceMatrix = {
		runId,
		projectPath,
		currentStage,
		completedStages,
		blockedStage,
		overallStatus: status === "ok" ? "partial" : status,
		checks,
		summary: summarizeChecks(checks),
		...set,
		reportGeneratedAt,
	};
	file(records, "acceptance-matrix.json", matrix);
	file(records, "stage-h-orchestrator-report.json", {
		runId,
		...modeNames,
		executedStages: completedStages,
		stoppedAtStage: currentStage,
		nextRequiredManualGate: blockedStage,
		manualVerifyRequired: true,
		verifiedByAbleton: false,
		devManualVerifyOverrideUsed,
		blockers,
		warnings,
		...set,
		...reference,
		reportGeneratedAt,
	});
	if (midiDevices) file(records, "midi-devices-report.json", midiDevices);
	// A gate can be satisfied and still carry a reason: satisfied follows the verdict, the reason
	// follows isVerified. A build that goes on unverified therefore shows true beside
	// "manual_verify_missing".
	file(records, "manual-verify-gates.json", {
		...modeNames,
		verifiedStage: manualVerify.verifiedStage ?? "",
		verifiedByAbletonInput: manualVerify.verifiedByAbleton === true,
		devManualVerifyOverrideUsed,
		gates: gates.map(({ stage: gate, verdict, isVerified }) => ({
			gate,
			satisfied: verdict === "go_on",
			reason: isVerified ? null : "manual_verify_missing",
		})),
	});
	file(records, "build-stage-history.json", { ...modeNames, executedStages: completedStages, history });
	// Has to be filed last, because it lists the names noted so far; its own is added after the
	// list is made and so is not in it. "build-stage-history.json" appears under the key
	// buildStageHistory.
	file(records, "build-report-index.json", {
		reports: Object.fromEntries(records.fileNames.map((name) => [camelCase(name), `GigLoom/${name}`])),
		missingReports: [],
		lastUpdated: reportGeneratedAt,
		...set,
		...reference,
		reportGeneratedAt,
	});
	return { status, completedStages, blockedStage, failureCode, warnings, blockers };
}

function nameMode({ request }: BuildRecords) {
	const { fullBuildMode, mode } = readBuildChoices(request.project.buildSettings);
	return { requestedBuildMode: fullBuildMode, normalizedBuildMode: mode.name };
}

/**
 * The name is noted after the write, so a write that throws leaves no entry for the index.
 */
function file({ request, fileNames }: BuildRecords, fileName: string, record: object): void {
	writeBoth(request.projectPath, fileName, record);
	fileNames.push(fileName);
}

/** The names of "audio-clip-write-report.json" in other records are made of its words. */
function wordsOf(fileName: string): string[] {
	return fileName.replace(".json", "").split("-");
}

/**
 * Makes index keys: "midi-devices-report.json" becomes "midiDevicesReport".
 */
function camelCase(fileName: string): string {
	const [first = "", ...others] = wordsOf(fileName);
	return first + others.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join("");
}
