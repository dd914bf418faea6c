import { NO_TRACK } from "../../../compiler/clips/stemsWithoutClip.ts";
import { nowIso } from "../../../core/ids.ts";
import type { ProjectModel } from "../../../core/project/projectModel.ts";
import { CANONICAL_FRAME_RATE } from "../../../writers/timecode/canonicalSlotPlan.ts";
import { type LtcStageResult, writeLtcToProjectAls } from "../../../writers/timecode/ltcStage.ts";
import type { StagedBuild, StageOutcome } from "../buildStage.ts";

const EXPLANATIONS = new Map([
	["ltc_audio_track_not_found", NO_TRACK],
	["ltc_events_container_missing", NO_TRACK],
	[
		"ltc_too_many_songs",
		"weil die Setlist mehr Songs hat, als an einem Tag Platz haben. Die Setlist teilen.",
	],
]);

/** The user can switch timecode off for a project. */
export function shouldWriteLtc({ templateRoutingConfig }: ProjectModel): boolean {
	return templateRoutingConfig?.ltcConfig.enabled !== false;
}

/** Lights and video follow the songs by it. The show plays without it, so its failure is a warning. */
export function buildTimecode(build: StagedBuild): StageOutcome {
	const report = { stage: "ltc_timecode", completedAt: nowIso() };
	if (!shouldWriteLtc(build.project)) {
		const off = { ...report, requested: false, reason: "disabled_by_user_toggle" };
		return {
			files: { "ltc-stage-report.json": off },
			summary: { status: "skipped", reason: "ltc_disabled" },
		};
	}

	const { songs, totalLengthBeats } = build.analysis.timelinePlan;
	const bpm = songs.at(-1)?.bpm ?? 120;
	const result = writeLtcToProjectAls({
		sets: build.sets,
		projectPath: build.projectPath,
		projectAlsPath: build.workingAlsPath,
		songs,
		fps: build.ltcFps ?? CANONICAL_FRAME_RATE,
		totalLengthBeats,
		bpm,
		onProgress: build.onStageProgress,
	});
	return {
		files: { "ltc-stage-report.json": { ...report, requested: true, totalLengthBeats, bpm, ...result } },
		...(result.ok ? { summary: { reason: null } } : describeFailure(result)),
	};
}

function describeFailure({ reason, error = reason }: Extract<LtcStageResult, { ok: false }>) {
	const explanation = EXPLANATIONS.get(reason) ?? `weil er nicht geschrieben werden konnte: ${error}`;
	return {
		summary: { status: "skipped_or_failed", reason },
		warnings: [`Der Timecode fehlt im Set, ${explanation}`],
	};
}
