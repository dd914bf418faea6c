import { getResolvedAudioScriptPath, runAudioEngineSync } from "../analysis/engine/audioEngineSubprocess.ts";
import type { AudioOut } from "../analysis/engine/engineRecords.ts";
import {
	applyAudioAnalysisToStemDeep,
	type DeepAnalysisGroup,
	planDeepAnalysisGroups,
} from "../analysis/stems/engineResults.ts";
import { analyzeStemsDeep, type StemDeepAnalysis } from "../analysis/stems/stemDeepAnalyzer.ts";
import { errorMessage } from "../core/errorMessage.ts";
import type { ProjectModel } from "../core/project/projectModel.ts";
import type { SongModel } from "../core/project/songModel.ts";
import { type PlannedShow, planShow } from "../planning/plannedShow.ts";
import { openHeardSongs } from "./heardSongs.ts";
import type { StemAssetPlacement } from "./project/stemAssetManager.ts";
import { pushTelemetryEvent, type TelemetrySession } from "./telemetry.ts";

export interface AnalysisPassOptions {
	projectPath: string;
	project: ProjectModel;
	placement: StemAssetPlacement;
	telemetry: TelemetrySession;
	/** Without the engine, tempo, key and sections come from the project, file names and headers. */
	useAudioEngine: boolean;
	onProgress: (share: number) => void;
}

/** Plans the show of the stems that reached the project folder; the set plays no others. */
export function runBuildAnalysis(options: AnalysisPassOptions): PlannedShow {
	const copiedStems = analyzeCopies(options);
	const heardStems = options.useAudioEngine ? addEngineResults(copiedStems, options) : copiedStems;
	return planShow(options.project, heardStems);
}

/** The rows name the copies, so that the engine hears and the set plays the project's own files. */
function analyzeCopies({ project, placement, telemetry }: AnalysisPassOptions): StemDeepAnalysis {
	const { copies, copiedAssets } = placement;
	const audioOfStems = new Map(Array.from(copies, ([stemId, { audio }]) => [stemId, audio]));
	const analysis = analyzeStemsDeep(project, audioOfStems);
	const stems = analysis.stems.map((row) => {
		const { path: filePath = row.filePath, relativePath = null } = copies.get(row.stemId) ?? {};
		return { ...row, filePath, relativePath };
	});
	pushTelemetryEvent(telemetry, "stem_paths_patched_to_copies", {
		patched: stems.length,
		totalCopied: copiedAssets.length,
	});
	return { ...analysis, stems };
}

/** What the page has analysed is not heard again. */
export function songsToHear({ setlist }: ProjectModel): SongModel[] {
	return setlist.songs.filter(
		({ analysisSource, stemAssignments }) => analysisSource !== "audio" && stemAssignments.length > 0,
	);
}

/** Every song has an engine run of its own: one that fails or takes too long costs no other its results. */
function addEngineResults(
	analysis: StemDeepAnalysis,
	{ projectPath, project, placement, telemetry, onProgress }: AnalysisPassOptions,
): StemDeepAnalysis {
	const unheard = new Set(songsToHear(project).map(({ id }) => id));
	const songs = planDeepAnalysisGroups(analysis.stems.filter(({ songId }) => unheard.has(songId)));
	const deep = project.buildSettings.deepSections === true;
	const heardBefore = openHeardSongs(projectPath, placement.copies.values(), deep);
	const kept = songs.map(heardBefore.find);
	const newSongs = songs.filter((_, index) => !kept[index]);
	const jobs = newSongs.map(({ paths: filePaths, roles }) => ({ filePaths, roles, deep }));
	let heardSongs = 0;
	const newReplies = runAudioEngineSync(jobs, () => {
		heardSongs += 1;
		onProgress(heardSongs / newSongs.length);
	});
	const replies = kept.map((reply) => reply ?? newReplies.shift() ?? {});
	heardBefore.keep(songs, replies);
	return songs.reduce((heard, song, index) => {
		try {
			return addReplyOfSong(heard, song, replies[index] ?? {}, !kept[index], telemetry);
		} catch (error) {
			pushTelemetryEvent(telemetry, "audio_engine_error_in_build", { error: errorMessage(error) });
			return heard;
		}
	}, analysis);
}

function addReplyOfSong(
	analysis: StemDeepAnalysis,
	{ songId, paths }: DeepAnalysisGroup,
	reply: AudioOut,
	isNew: boolean,
	telemetry: TelemetrySession,
): StemDeepAnalysis {
	if (!reply.ok) {
		const { errorCode: reason = "unknown", errorMessage: message = null } = reply;
		pushTelemetryEvent(telemetry, "audio_engine_skipped_in_build", { songId, reason, message });
		return analysis;
	}
	pushTelemetryEvent(telemetry, isNew ? "audio_engine_ran_in_build" : "audio_engine_answer_kept", {
		songId,
		stems: paths.length,
		successCount: Object.values(reply.results ?? {}).filter(({ ok }) => ok).length,
		scriptPath: getResolvedAudioScriptPath(),
		engineMarker: reply.engineMarker ?? "(absent → altes Script)",
	});
	return applyAudioAnalysisToStemDeep(analysis, reply);
}
