import { readFileSync } from "node:fs";
import { warnOfStemsWithoutClip } from "../../../compiler/clips/stemsWithoutClip.ts";
import { writeSideFiles } from "../../../compiler/sideFiles.ts";
import type { ProjectModel } from "../../../core/project/projectModel.ts";
import { isIgnoredStem } from "../../../import/songs/songArrangement.ts";
import { tellOfEmptyTracks } from "../../../writers/clips/emptyTracks.ts";
import { describeAudioClips, describeMidiClips } from "../../records/stages/stageRecords.ts";
import { compileStage, type StagedBuild, type StageOutcome } from "../buildStage.ts";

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
