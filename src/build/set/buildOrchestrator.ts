import { existsSync, rmSync } from "node:fs";
import type { Message } from "../../core/messages.ts";
import { createOpenSets, type OpenSets, type SetText } from "../../live-set/openSets.ts";
import type { PlannedShow } from "../../planning/plannedShow.ts";
import { startStep } from "../exportProgress.ts";
import { putExportInPlace } from "../project/abletonProjectWriter.ts";
import { finishExportedFiles, listPlayedFiles } from "../project/exportedFiles.ts";
import {
	type BuildOutcome,
	type BuildRecords,
	recordFinalChecks,
	recordOutcome,
	recordStage,
	startRecords,
} from "../records/stages/buildRecords.ts";
import { checkFinalSet } from "../records/stages/finalChecks.ts";
import { explainFailure, type StageFailure } from "./buildFailure.ts";
import { decideGate, findRefusal, readBuildChoices } from "./buildModes.ts";
import type { BuildStage, GoldFullBuildRequest, StageOutcome } from "./buildStage.ts";
import { completeSet, fitLiveVersion, type LastSteps } from "./lastSteps.ts";
import {
	buildAudioClips,
	buildAutomation,
	buildLocators,
	buildMidiClips,
	buildStructure,
	buildTimecode,
	fileAnalysis,
	timecodeRate,
} from "./stages.ts";

/** In their order, each with its usual share of the work. */
const STAGES: readonly { stage: string; weight: number; build: BuildStage }[] = [
	{ stage: "analysis", weight: 8, build: fileAnalysis },
	{ stage: "structure_clean", weight: 5, build: buildStructure },
	{ stage: "locators", weight: 6, build: buildLocators },
	{ stage: "audio_clips", weight: 20, build: buildAudioClips },
	{ stage: "ltc_timecode", weight: 15, build: buildTimecode },
	{ stage: "midi_clips", weight: 12, build: buildMidiClips },
	{ stage: "automation", weight: 7, build: buildAutomation },
];

export interface StagesResult {
	/** Null where nothing speaks against the set. */
	failure: StageFailure | null;
	/** The gate at which the build waits for the user to check the set in Live. */
	waitsAt: StageFailure | null;
	/** Only all stages together make a show. */
	extent: "no_set" | "part" | "whole";
	/** Why there is no new set. */
	blockers: Message[];
	/** What the set lacks. */
	warnings: Message[];
	/** Frames per second of its timecode, if it has any. */
	ltcFps?: number;
}

export interface GoldFullBuildResult extends StagesResult, Partial<Omit<LastSteps, "warnings">> {
	outcome: BuildOutcome;
}

/**
 * Makes the show's set from the reference set, stage by stage, and puts it in the place of the last one.
 * When a stage fails, the last one stays. Throws when a file cannot be written.
 */
export function runGoldFullBuild(request: GoldFullBuildRequest): GoldFullBuildResult {
	const { projectPath, projectAlsPath, workingAlsPath, show } = request;
	const records = startRecords(request);
	const sets = createOpenSets();
	try {
		const stages = runStages(request, records, sets);
		if (stages.failure || stages.extent === "no_set") {
			return { ...stages, outcome: recordOutcome(records, stages) };
		}
		const lastSteps = stages.extent === "whole" ? completeSet(request, sets) : fitLiveVersion(request, sets);
		if (lacksPlayedStem(sets.read(workingAlsPath), show)) {
			const refused = failAt("final", "failed_stems_vanished", stages, request);
			return { ...refused, outcome: recordOutcome(records, refused) };
		}
		const notes = putExportInPlace(projectPath, workingAlsPath, projectAlsPath, show.timelinePlan);
		finishExportedFiles(projectPath, {
			isLoudnessMatched: request.loudnessGainsBySongId !== null,
			// While sets have none, the lighting desk keeps the rate of the last one that did.
			...(stages.ltcFps && { ltcFps: stages.ltcFps }),
		});
		const warnings = [...stages.warnings, ...lastSteps.warnings, ...notes];
		const result = { ...stages, ...lastSteps, warnings };
		return { ...result, outcome: recordOutcome(records, result) };
	} finally {
		rmSync(workingAlsPath, { force: true });
	}
}

/** A second export into the same project can take the copies of the first one for leftovers. */
function lacksPlayedStem({ xml }: SetText, { stemDeepAnalysis }: PlannedShow): boolean {
	const missing = stemDeepAnalysis.stems.filter(({ filePath }) => !existsSync(filePath));
	if (missing.length === 0) return false;
	const played = new Set(listPlayedFiles(xml));
	return missing.some(({ relativePath }) => relativePath !== null && played.has(relativePath.normalize()));
}

function failAt(
	stage: string,
	failureCode: string,
	result: StagesResult,
	{ show }: GoldFullBuildRequest,
): StagesResult {
	const blockers = [explainFailure(failureCode, show.timelinePlan.songs)];
	return { ...result, failure: { stage, failureCode }, blockers };
}

/** As many as the build's mode names, or until the set has to be checked in Live first. */
function runStages(request: GoldFullBuildRequest, records: BuildRecords, sets: OpenSets): StagesResult {
	const choices = readBuildChoices(request.project.buildSettings);
	const result: StagesResult = {
		failure: null,
		waitsAt: null,
		extent: "no_set",
		blockers: [],
		warnings: [],
	};
	const fail = (stage: string, failureCode: string) => failAt(stage, failureCode, result, request);

	const lastIndex = STAGES.findIndex(({ stage }) => stage === choices.mode.lastStage);
	for (const [index, row] of STAGES.slice(0, lastIndex + 1).entries()) {
		// An analysis alone needs no set.
		const refusal = index > 0 && findRefusal(choices);
		if (refusal) return fail(row.stage, refusal);
		const { warnings = [], failureCode, ltcFps } = runStage(index, row, request, records, sets);
		result.warnings.push(...warnings);
		result.ltcFps ??= ltcFps;
		if (failureCode) return fail(row.stage, failureCode);
		if (index > 0) result.extent = index + 1 === STAGES.length ? "whole" : "part";

		const gate = decideGate(row.stage, choices);
		if (!gate) continue;
		records.gates.push(gate);
		if (gate.verdict === "fail") return fail(gate.stage, gate.failureCode);
		if (gate.verdict === "wait") return { ...result, waitsAt: gate };
	}
	const checks = checkFinalSet({ ...request, sets }, result.extent !== "no_set");
	return recordFinalChecks(records, checks) ? result : fail("final", "failed_forbidden_state");
}

function runStage(
	index: number,
	{ stage, build }: (typeof STAGES)[number],
	request: GoldFullBuildRequest,
	records: BuildRecords,
	sets: OpenSets,
): StageOutcome {
	const step = {
		stage,
		percent: percentBefore(index, request),
		nextPercent: percentBefore(index + 1, request),
	};
	const isSwitchedOff = stage === "ltc_timecode" && !timecodeRate(request);
	const onStageProgress = isSwitchedOff ? () => {} : startStep(step, request.onProgress);
	const outcome = build({ ...request, reference: records.reference, sets, onStageProgress });
	recordStage(records, stage, outcome.records, Boolean(outcome.failureCode));
	return outcome;
}

/** Where the progress bar stands when this many stages are done. */
function percentBefore(
	stageCount: number,
	{ progressBasePercent, progressOrchestratorSpan }: GoldFullBuildRequest,
): number {
	const share = sumWeights(STAGES.slice(0, stageCount)) / sumWeights(STAGES);
	return Math.round(progressBasePercent + share * progressOrchestratorSpan);
}

function sumWeights(stages: readonly { weight: number }[]): number {
	return stages.reduce((sum, { weight }) => sum + weight, 0);
}
