import { readFileSync } from "node:fs";
import { tellOfQuietSongs } from "../../compiler/automation/songGains.ts";
import { warnOfStemsWithoutClip } from "../../compiler/clips/stemsWithoutClip.ts";
import type { CompileReport } from "../../compiler/compileReport.ts";
import { writeSideFiles } from "../../compiler/sideFiles.ts";
import { type Message, tell } from "../../core/messages.ts";
import type { ProjectModel } from "../../core/project/projectModel.ts";
import { FALLBACK_BPM } from "../../core/project/songModel.ts";
import { isIgnoredStem } from "../../import/songs/songArrangement.ts";
import { tellOfEmptyTracks } from "../../writers/clips/emptyTracks.ts";
import { type LtcStageResult, writeLtcToProjectAls } from "../../writers/timecode/ltcStage.ts";
import { CANONICAL_FRAME_RATE } from "../../writers/timecode/slotPlanner.ts";
import { type ExportedFiles, readExportedFiles } from "../project/exportedFiles.ts";
import { scanSoundcheckInAls } from "../records/setScans.ts";
import {
	describeAnalysis,
	describeAudioClips,
	describeAutomation,
	describeLocators,
	describeMidiClips,
	describeTimecode,
} from "../records/stages/stageRecords.ts";
import { describeStructure } from "../records/stages/structureRecords.ts";
import {
	compileStage,
	type GoldFullBuildRequest,
	type StagedBuild,
	type StageOutcome,
} from "./buildStage.ts";

// The stages in their order, each with its records and warnings. Most of their work on the set is in compiler/stages.

/** Files what the set will be made from. */
export function fileAnalysis({ show }: StagedBuild): StageOutcome {
	return { records: describeAnalysis(show), warnings: show.laneAssignmentPlan.warnings };
}

/** Begins the set with the tracks, the routing and the mixer of the reference set. */
export function buildStructure(build: StagedBuild): StageOutcome {
	const result = compileStage("structure_clean", build);
	const { failureCode, referenceVisibleEditBasis } = result.report;
	// A set for a local trial has no soundcheck.
	const soundcheck = referenceVisibleEditBasis ? scanSoundcheckInAls(build.workingAlsPath, build.sets) : null;
	const isLeft = soundcheck?.failedBecauseSoundcheckPresent;
	return {
		records: describeStructure(result, soundcheck, build),
		failureCode: failureCode ?? (isLeft ? "failed_mvp_soundcheck_not_removed" : null),
	};
}

/** Marks where songs begin and end, and gives the set its time signatures and first tempo. */
export function buildLocators(build: StagedBuild): StageOutcome {
	const { report } = compileStage("locators", build);
	return { records: describeLocators(report), failureCode: report.failureCode };
}

/** Puts every stem on its lane. */
export function buildAudioClips(build: StagedBuild): StageOutcome {
	const { report } = compileStage("audio_clips", build);
	const { writtenAudioClipCount: written, plannedAudioClipCount: planned } = report;
	const isSilent = written === 0 && hasStems(build.project);
	// A set for a local trial holds every planned clip.
	const lacksClips = report.referenceVisibleEditBasis && written < planned;
	const failureCode =
		report.failureCode ?? (isSilent || lacksClips ? "failed_mvp_audio_clip_write_count" : null);
	if (failureCode) {
		writeSideFiles(build.projectPath, { "fallback-locators-only.als": readFileSync(build.workingAlsPath) });
	}
	return {
		records: describeAudioClips(report),
		warnings: warnOfStemsWithoutClip(report.stemsWithoutClip),
		failureCode,
	};
}

/** A show can also be click, cues and locators alone. */
function hasStems({ setlist }: ProjectModel): boolean {
	return setlist.songs.some(({ stemAssignments }) => !stemAssignments.every(isIgnoredStem));
}

const TIMECODE_FAILURES = new Map([
	["ltc_audio_track_not_found", tell("timecode_without_track")],
	["ltc_events_container_missing", tell("timecode_without_track")],
	["ltc_too_many_songs", tell("timecode_day_full")],
]);

/** Frames per second, unless the user has switched timecode off for the project. */
export function timecodeRate({ project, ltcFps }: GoldFullBuildRequest): number | undefined {
	const isOn = project.templateRoutingConfig?.ltcConfig.enabled !== false;
	return isOn ? (ltcFps ?? CANONICAL_FRAME_RATE) : undefined;
}

/** Lights and video follow the songs by it. The show plays without it, so its failure is a warning. */
export function buildTimecode(build: StagedBuild): StageOutcome {
	const fps = timecodeRate(build);
	if (!fps) return { records: describeTimecode(null) };
	const { songs, totalLengthBeats } = build.show.timelinePlan;
	const bpm = songs.at(-1)?.bpm ?? FALLBACK_BPM;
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
	const records = describeTimecode({ totalLengthBeats, bpm, ...result });
	if (!result.ok) return { records, warnings: [explainTimecodeFailure(result)] };
	const warnings = [...tellOfOtherRate(fps, readExportedFiles(build.projectPath)), ...result.warnings];
	return { records, warnings, ltcFps: fps };
}

/** Every computer has a setting of its own for it, and the lighting desk has its cues at the rate of the last set. */
function tellOfOtherRate(fps: number, { ltcFps: lastFps = fps }: ExportedFiles): Message[] {
	return lastFps !== fps ? [tell("timecode_rate_changed", { fps, lastFps })] : [];
}

function explainTimecodeFailure({ reason, error = reason }: Extract<LtcStageResult, { ok: false }>): Message {
	return TIMECODE_FAILURES.get(reason) ?? tell("timecode_failed", { error });
}

/** Shows the sections of every song. */
export function buildMidiClips(build: StagedBuild): StageOutcome {
	const { report } = compileStage("midi_clips", build);
	const { failedClips = [], writtenMidiClips, failureCode } = report;
	const clipsWritten = Object.fromEntries([
		...failedClips.map(({ targetTrack }) => [targetTrack, 0]),
		...writtenMidiClips.map(({ targetTrack }) => [targetTrack, 1]),
	]);
	return { records: describeMidiClips(report), warnings: tellOfEmptyTracks(clipsWritten), failureCode };
}

/** Moves tempo, time signature, faders and mutes from song to song. */
export function buildAutomation(build: StagedBuild): StageOutcome {
	const { report } = compileStage("automation", build);
	return {
		records: describeAutomation(report),
		warnings: [...warnOfTempo(report), ...warnOfFaders(report), ...warnOfLoudness(report, build)],
		failureCode: report.failureCode,
	};
}

/** One tempo for all songs can be what the user wants: the report says so, and nobody else. */
function warnOfTempo({ tempoCollapseWarning }: CompileReport): Message[] {
	return tempoCollapseWarning && tempoCollapseWarning.code !== "one_tempo_for_all"
		? [tempoCollapseWarning]
		: [];
}

function warnOfFaders({ automationPlan, warnings = [] }: CompileReport): Message[] {
	if (!automationPlan) return [];
	const { trackVolumeAutomation, trackMuteAutomation } = automationPlan;
	const moved = new Set([...trackVolumeAutomation, ...trackMuteAutomation].map(({ trackPath }) => trackPath));
	return Array.from(moved)
		.filter((lane) => warnings.includes(`lane_track_missing:${lane}`))
		.map((lane) => tell("faders_missing", { lane }));
}

function warnOfLoudness({ automationPlan }: CompileReport, build: StagedBuild): Message[] {
	const { projectPath, loudnessGainsBySongId, show } = build;
	// Every computer has a setting of its own for it.
	const isNoLongerMatched = !loudnessGainsBySongId && readExportedFiles(projectPath).isLoudnessMatched;
	return [
		...(isNoLongerMatched ? [tell("loudness_no_longer_matched")] : []),
		...(automationPlan ? tellOfQuietSongs(automationPlan.quietSongs, show.timelinePlan.songs) : []),
	];
}
