import {
	compileReferenceSession,
	type ReferenceCompileResult,
} from "../../compiler/referenceSessionCompiler.ts";
import type { Message } from "../../core/messages.ts";
import type { ProjectModel } from "../../core/project/projectModel.ts";
import type { OpenSets } from "../../live-set/openSets.ts";
import type { PlannedShow } from "../../planning/plannedShow.ts";
import { chosenOutputs } from "../../templates/trackOutputs.ts";
import type { TellProgress } from "../exportProgress.ts";
import type { ReferenceIdentity } from "../records/setScans.ts";
import type { StageRecords } from "../records/stages/stageRecords.ts";
import { readBuildChoices } from "./buildModes.ts";

export interface GoldFullBuildRequest {
	projectPath: string;
	/** The place of the finished set. */
	projectAlsPath: string;
	/** The file that the stages work on until then. */
	workingAlsPath: string;
	referenceAlsPath: string | null;
	/** Only compared with the set. */
	defaultAlsPath: string;
	project: ProjectModel;
	show: PlannedShow;
	/** In dB, on top of the faders of the song's stems. */
	loudnessGainsBySongId: Readonly<Record<string, number>> | null;
	ltcFps: number | null;
	withMidiDevices: boolean;
	onProgress: TellProgress;
	/** The part of the export's progress bar that belongs to this build. */
	progressBasePercent: number;
	progressOrchestratorSpan: number;
}

/** One step on the way to the set: works on the set in progress and tells what came of it. */
export type BuildStage = (build: StagedBuild) => StageOutcome;

export interface StagedBuild extends GoldFullBuildRequest {
	sets: OpenSets;
	reference: ReferenceIdentity;
	/** Takes the share of the stage's work that is done. */
	onStageProgress: (share: number) => void;
}

export interface StageOutcome {
	records: StageRecords;
	warnings?: Message[];
	/** Why there can be no set. */
	failureCode?: string | null;
	/** Frames per second of the timecode that it wrote. */
	ltcFps?: number;
}

/** Every stage is given all that is known of the show, and takes what it needs. */
export function compileStage(stage: string, build: StagedBuild): ReferenceCompileResult {
	const { buildSettings } = build.project;
	const { mode, manualVerify, ...choices } = readBuildChoices(buildSettings);
	return compileReferenceSession({
		stage,
		show: build.show,
		referenceAlsPath: build.referenceAlsPath,
		projectAlsPath: build.workingAlsPath,
		set: build.sets.read(build.workingAlsPath),
		defaultAlsPath: build.defaultAlsPath,
		manualVerify,
		options: {
			projectName: build.project.name,
			...choices,
			requestedBuildMode: mode.name,
			mvpMode: mode.withoutSoundcheck,
			sectionConfidenceThreshold: buildSettings.sectionConfidenceThreshold,
			minMidiConfidence: buildSettings.sectionConfidenceThreshold,
			warpEnabled: buildSettings.warpEnabled === true,
			loudnessGainsBySongId: build.loudnessGainsBySongId,
			outputs: chosenOutputs(build.project.templateRoutingConfig),
		},
		sets: build.sets,
	});
}
