import { readFileSync } from "node:fs";
import { warnOfStemsWithoutClip } from "../../../compiler/clips/stemsWithoutClip.ts";
import { writeSideFiles } from "../../../compiler/sideFiles.ts";
import type { ProjectModel } from "../../../core/project/projectModel.ts";
import { isIgnoredStem } from "../../../import/songs/songArrangement.ts";
import { checkMembers } from "../../records/stages/acceptanceMatrix.ts";
import { compileStage, type StagedBuild, type StageOutcome } from "../buildStage.ts";

/** Puts every stem on its lane. */
export function buildAudioClips(build: StagedBuild): StageOutcome {
	const { report } = compileStage("audio_clips", build);
	const { writtenAudioClipCount } = report;
	const isSilent = writtenAudioClipCount === 0 && hasStems(build.project);
	const failureCode = report.failureCode ?? (isSilent ? "failed_mvp_audio_clip_write_count" : null);
	if (failureCode) {
		writeSideFiles(build.projectPath, { "fallback-locators-only.als": readFileSync(build.workingAlsPath) });
	}
	return {
		files: {
			"audio-clip-write-report.json": report,
			"audio-clip-target-validation.json": report.audioClipTargetValidation,
			"sample-ref-validation.json": report.sampleRefValidation,
		},
		checks: checkMembers(report, true, {
			noClipsOnGroupTracks: "failed_clip_target_grouptrack",
			noUnknownRoleToInst1: "failed_unknown_role_silent_inst1_write",
			noAsdFilesWritten: "failed_asd_reference_found",
			noStaleSampleRefs: "failed_stale_reference_sample_ref",
			noMissingSampleFiles: "failed_missing_sample_file",
			audioClipTargetsMatchLanePlan: "failed_clip_target_track_mismatch",
			audioClipTargetsAreGoldChildAudioTracks: "failed_clip_target_group_mismatch",
		}),
		summary: { writtenAudioClipCount },
		warnings: warnOfStemsWithoutClip(report.stemsWithoutClip),
		failureCode,
	};
}

/** A show can also be click, cues and locators alone. */
function hasStems({ setlist }: ProjectModel): boolean {
	return setlist.songs.some(({ stemAssignments }) => !stemAssignments.every(isIgnoredStem));
}

/** Shows the sections of every song. */
export function buildMidiClips(build: StagedBuild): StageOutcome {
	const { report } = compileStage("midi_clips", build);
	return {
		files: {
			"midi-clip-write-report.json": report,
			"midi-clip-plan.json": report.midiControlPlan,
			"midi-clip-target-validation.json": report.midiClipTargetValidation,
			"midi-clip-schema-validation.json": report.midiClipSchemaValidation,
		},
		checks: checkMembers(report, true, {
			noMidiClipsOnAudioTracks: "failed_midi_target_audiotrack",
			noMidiClipsOnGroupTracks: "failed_midi_target_grouptrack",
			noUnknownMidiTargets: "failed_unknown_midi_target",
			noStaleReferenceMidiClips: "failed_stale_reference_midi_clips",
			midiClipTargetsMatchPlan: "failed_midi_target_track_mismatch",
			midiClipTargetsAreGoldMidiTracks: "failed_midi_target_not_gold_midi_track",
			midiClipSchemaValid: "failed_midi_clip_schema_invalid",
			noDuplicateMidiClipIds: "failed_duplicate_midi_clip_ids",
			noDuplicateMidiEventIds: "failed_duplicate_midi_event_ids",
		}),
		summary: { writtenMidiClipCount: report.writtenMidiClipCount },
		failureCode: report.failureCode,
	};
}
