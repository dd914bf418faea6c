import { type Message, tell } from "../../../core/messages.ts";
import type { ProjectModel } from "../../../core/project/projectModel.ts";
import { FALLBACK_BPM } from "../../../core/project/songModel.ts";
import { readProjectRecord } from "../../../services/projectFiles.ts";
import { CANONICAL_FRAME_RATE } from "../../../writers/timecode/canonicalSlotPlan.ts";
import { type LtcStageResult, writeLtcToProjectAls } from "../../../writers/timecode/ltcStage.ts";
import { describeTimecode } from "../../records/stages/stageRecords.ts";
import type { StagedBuild, StageOutcome } from "../buildStage.ts";

const EXPLANATIONS = new Map([
	["ltc_audio_track_not_found", tell("timecode_without_track")],
	["ltc_events_container_missing", tell("timecode_without_track")],
	["ltc_too_many_songs", tell("timecode_day_full")],
]);

/** The user can switch timecode off for a project. */
export function shouldWriteLtc({ templateRoutingConfig }: ProjectModel): boolean {
	return templateRoutingConfig?.ltcConfig.enabled !== false;
}

/** Lights and video follow the songs by it. The show plays without it, so its failure is a warning. */
export function buildTimecode(build: StagedBuild): StageOutcome {
	if (!shouldWriteLtc(build.project)) return { records: describeTimecode(null) };
	const { songs, totalLengthBeats } = build.show.timelinePlan;
	const bpm = songs.at(-1)?.bpm ?? FALLBACK_BPM;
	const fps = build.ltcFps ?? CANONICAL_FRAME_RATE;
	const lastFps = readProjectRecord(build.projectPath, "ltc-stage-report.json")?.fps;
	const result = writeLtcToProjectAls({
		sets: build.sets,
		projectPath: build.projectPath,
		projectAlsPath: build.workingAlsPath,
		songs,
		fps,
		totalLengthBeats,
		bpm,
		onProgress: build.onStageProgress,
	});
	return {
		records: describeTimecode({ totalLengthBeats, bpm, ...result }),
		warnings: result.ok ? [...tellOfOtherRate(fps, lastFps), ...result.warnings] : [explainFailure(result)],
	};
}

/** Every computer has a setting of its own for it, and the lighting desk has its cues at the rate of the last set. */
function tellOfOtherRate(fps: number, lastFps: unknown): Message[] {
	const isOther = typeof lastFps === "number" && lastFps !== fps;
	return isOther ? [tell("timecode_rate_changed", { fps, lastFps })] : [];
}

function explainFailure({ reason, error = reason }: Extract<LtcStageResult, { ok: false }>): Message {
	return EXPLANATIONS.get(reason) ?? tell("timecode_failed", { error });
}
