import type { BuildPlan } from "../build-plan/buildPlan.ts";
import { groupBy } from "../core/groupBy.ts";
import { type Message, messageOfIssue, tell } from "../core/messages.ts";
import type { ProjectModel } from "../core/project/projectModel.ts";
import { findClickFaults } from "../planning/clickFaults.ts";
import type { PlannedShow } from "../planning/plannedShow.ts";
import { runBuildAnalysis, songsToHear } from "./analysisPass.ts";
import { startStep, type TellProgress } from "./exportProgress.ts";
import { writeAbletonProjectSkeleton } from "./project/abletonProjectWriter.ts";
import {
	finishExportedFiles,
	removeFilesOfKilledExport,
	removeUnfinishedFiles,
} from "./project/exportedFiles.ts";
import { copyM4LCorePackage } from "./project/m4lPackageWriter.ts";
import { attachPlacementTargetsToSongs } from "./project/plannedStems.ts";
import { findProjectTemplate } from "./project/projectTemplate.ts";
import { type LeftOutAsset, leaveOutRemovedCopies, placeStemAssets } from "./project/stemAssetManager.ts";
import { tellOfDoubts } from "./project/stemDoubts.ts";
import type { ProjectArtifactsResult } from "./projectArtifacts.ts";
import { writeBuildFiles } from "./records/buildFiles.ts";
import { buildSet, type SetBuilder } from "./set/projectSet.ts";
import { createTelemetrySession, pushTelemetryEvent, type TelemetrySession } from "./telemetry.ts";

export interface ExportOptions {
	/** In dB, for the songs that are to become louder or softer. */
	loudnessGainsBySongId: Readonly<Record<string, number>> | null;
	/** Frames per second of the timecode; null takes the usual number. */
	ltcFps: number | null;
	/** Without it, tempo, key and sections come from the project and the file names alone. */
	useAudioEngine: boolean;
	/** Whether the set gets the tracks that change the scenes of MIDI devices. */
	withMidiDevices: boolean;
	onProgress: TellProgress;
	/** Without it, the set is built stage by stage from the reference set. */
	buildSet?: SetBuilder;
}

/**
 * Makes the project folder of a show: the stems, the Live set and the records of both. When there can be no
 * new set, the result says why. Throws when a file cannot be written.
 */
export function generateProjectArtifacts(
	outputRoot: string,
	plannedProject: ProjectModel,
	plan: BuildPlan,
	options: ExportOptions,
): ProjectArtifactsResult {
	const { onProgress } = options;
	startStep({ stage: "prepare", percent: 1, nextPercent: 4 }, onProgress);
	const blockers = [...plan.blockers.map(messageOfIssue), ...checkVerification(plannedProject)];
	if (blockers.length > 0) return refuse(blockers);
	const telemetry = createTelemetrySession(plannedProject, plan);
	pushTelemetryEvent(telemetry, "build_started", { mode: plan.buildMode });
	const projectPath = writeAbletonProjectSkeleton(outputRoot, plannedProject.name);
	pushTelemetryEvent(telemetry, "project_skeleton_written", { projectPath });
	removeFilesOfKilledExport(projectPath);
	try {
		return exportInto(projectPath, plannedProject, plan, telemetry, options);
	} catch (error) {
		removeUnfinishedFiles(projectPath);
		throw error;
	}
}

function exportInto(
	projectPath: string,
	plannedProject: ProjectModel,
	buildPlan: BuildPlan,
	telemetry: TelemetrySession,
	options: ExportOptions,
): ProjectArtifactsResult {
	const { useAudioEngine, onProgress, buildSet: makeSet = buildSet } = options;
	const onStems = startStep({ stage: "stems", percent: 4, nextPercent: 9 }, onProgress);
	const project = attachPlacementTargetsToSongs(plannedProject, buildPlan);
	const placement = placeStemAssets(projectPath, project.setlist.songs, onStems);
	const { copiedAssets, skippedAssets, missingSourceFiles } = placement;
	const counts = { copied: copiedAssets.length, blockers: missingSourceFiles.length };
	pushTelemetryEvent(telemetry, "stems_processed", counts);

	startStep({ stage: "template", percent: 9, nextPercent: 12 }, onProgress);
	const template = findProjectTemplate(project);
	const m4lPackageReport = copyM4LCorePackage(projectPath);

	const progressBasePercent = percentWhenHeard(project, useAudioEngine);
	const hearing = { stage: "analysis", percent: 12, nextPercent: progressBasePercent };
	const onSongHeard = startStep(hearing, onProgress);
	const placed = { project, placement, telemetry };
	const show = runBuildAnalysis({ ...placed, projectPath, useAudioEngine, onProgress: onSongHeard });
	const build = { ...placed, projectPath, template, m4lPackageReport, show, buildPlan };
	const { alsWriteReport, ...set } = makeSet({ ...build, ...options, progressBasePercent });
	if (set.buildStatus === "assisted_only") finishExportedFiles(projectPath, {});

	const missing = nameStems(missingSourceFiles);
	const notes = [...warnOfTempos(show), ...warnOfClicks(show), ...warnOfIncompleteStems(show)];
	const result: ProjectArtifactsResult = {
		...set,
		projectPath,
		blockers: [...set.blockers, ...missing],
		warnings: [
			...missing,
			...tellOfDoubts(placement),
			...nameStems(skippedAssets),
			...set.warnings,
			...notes,
		],
	};
	startStep({ stage: "finalize", percent: 100, nextPercent: 100 }, onProgress);
	removeUnfinishedFiles(projectPath);
	writeBuildFiles({
		...build,
		...result,
		projectPath,
		alsWriteReport,
		placement: leaveOutRemovedCopies(placement),
	});
	return result;
}

/** Hearing a song takes far longer than writing it into the set. */
function percentWhenHeard(project: ProjectModel, useAudioEngine: boolean): number {
	const share = useAudioEngine ? songsToHear(project).length / project.setlist.songs.length : 0;
	return 12 + Math.round(60 * share);
}

/** Of the template; the user can override it. */
function checkVerification({ templateVerifyReport }: ProjectModel): Message[] {
	const isBlocked = templateVerifyReport?.status === "blocker" && !templateVerifyReport.overrideUsed;
	return isBlocked ? [tell("template_verify_blocked")] : [];
}

function refuse(blockers: Message[]): ProjectArtifactsResult {
	return {
		projectPath: null,
		targetAlsPath: null,
		hasAls: false,
		buildMode: "experimental_als_write",
		buildStatus: "failed",
		blockers,
		warnings: [],
	};
}

function nameStems(stems: readonly LeftOutAsset[]): Message[] {
	return stems.map(({ songName: song, reason }) => ({ ...reason, values: { ...reason.values, song } }));
}

/** Of some files, the set can only play a part. */
function warnOfIncompleteStems({ stemDeepAnalysis, songDeepAnalysis }: PlannedShow): Message[] {
	const titles = new Map(songDeepAnalysis.songs.map(({ songId, title }) => [songId, title]));
	return stemDeepAnalysis.stems.flatMap(({ songId, fileName: file, quality: { warnings } }) => {
		const about = { song: titles.get(songId), file };
		return [
			...(warnings.includes("audio_data_truncated") ? [tell("stem_truncated", about)] : []),
			...(warnings.includes("front_pair_only") ? [tell("stem_front_pair", about)] : []),
		];
	});
}

function warnOfTempos({ songDeepAnalysis }: PlannedShow): Message[] {
	return songDeepAnalysis.songs
		.filter(isTempoUnknown)
		.map(({ title: song }) => tell("tempo_unknown", { song }));
}

function isTempoUnknown({ bpmSource }: PlannedShow["songDeepAnalysis"]["songs"][number]): boolean {
	return bpmSource === "fallback_default_120";
}

function warnOfClicks({ songDeepAnalysis, stemDeepAnalysis }: PlannedShow): Message[] {
	const stemsOfSongs = groupBy(stemDeepAnalysis.stems, ({ songId }) => songId);
	return songDeepAnalysis.songs.flatMap((song) => {
		if (isTempoUnknown(song)) return [];
		const stems = (stemsOfSongs.get(song.songId) ?? []).map((stem) => {
			const { lastAudioMs } = stem.silence;
			return { ...stem, endSeconds: lastAudioMs === null ? (stem.durationSeconds ?? 0) : lastAudioMs / 1000 };
		});
		return findClickFaults(song, stems);
	});
}
