import { rmSync } from "node:fs";
import type { Message } from "../../core/messages.ts";
import { createOpenSets, type OpenSets } from "../../live-set/openSets.ts";
import { startStep } from "../exportProgress.ts";
import { putSetInPlace } from "../project/abletonProjectWriter.ts";
import {
	type BuildOutcome,
	type BuildRecords,
	recordOutcome,
	recordStage,
	startRecords,
} from "../records/stages/buildRecords.ts";
import { explainFailure, type StageFailure } from "./buildFailure.ts";
import type { BuildStage, GoldFullBuildRequest } from "./buildStage.ts";
import { completeSet, type LastSteps } from "./lastSteps.ts";
import { fileAnalysis } from "./stages/analysis.ts";
import { buildAutomation } from "./stages/automation.ts";
import { buildAudioClips, buildMidiClips } from "./stages/clips.ts";
import { buildLocators } from "./stages/locators.ts";
import { buildStructure } from "./stages/structure.ts";
import { buildTimecode, shouldWriteLtc } from "./stages/timecode.ts";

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
	/** Null for a whole set. */
	failure: StageFailure | null;
	/** Why there is no new set. */
	blockers: Message[];
	/** What the set lacks. */
	warnings: Message[];
}

export interface GoldFullBuildResult extends StagesResult, Partial<Omit<LastSteps, "warnings">> {
	outcome: BuildOutcome;
}

/**
 * Makes the show's set from the reference set, stage by stage, and puts it in the place of the last one.
 * When a stage fails, the last one stays. Throws when a file cannot be written.
 */
export function runGoldFullBuild(request: GoldFullBuildRequest): GoldFullBuildResult {
	const { projectPath, projectAlsPath, workingAlsPath, analysis } = request;
	const records = startRecords(request);
	const sets = createOpenSets();
	try {
		const stages = runStages(request, records, sets);
		if (stages.failure) return { ...stages, outcome: recordOutcome(records, stages) };
		const lastSteps = completeSet(request, sets);
		putSetInPlace(projectPath, workingAlsPath, projectAlsPath, analysis.timelinePlan);
		const result = { ...stages, ...lastSteps, warnings: [...stages.warnings, ...lastSteps.warnings] };
		return { ...result, outcome: recordOutcome(records, result) };
	} finally {
		rmSync(workingAlsPath, { force: true });
	}
}

function runStages(request: GoldFullBuildRequest, records: BuildRecords, sets: OpenSets): StagesResult {
	const result: StagesResult = { failure: null, blockers: [], warnings: [] };
	for (const [index, { stage, build }] of STAGES.entries()) {
		const step = {
			stage,
			percent: percentBefore(index, request),
			nextPercent: percentBefore(index + 1, request),
		};
		const isSwitchedOff = stage === "ltc_timecode" && !shouldWriteLtc(request.project);
		const onStageProgress = isSwitchedOff ? () => {} : startStep(step, request.onProgress);
		const outcome = build({ ...request, reference: records.reference, sets, onStageProgress });
		const { warnings = [], failureCode } = outcome;
		recordStage(records, stage, outcome.records, Boolean(failureCode));
		result.warnings.push(...warnings);
		if (failureCode) {
			const blockers = [explainFailure(failureCode, request.analysis.timelinePlan.songs)];
			return { ...result, failure: { stage, failureCode }, blockers };
		}
	}
	return result;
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
