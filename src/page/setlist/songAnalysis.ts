import type { AudioEngineFileResult, AudioOut } from "../../analysis/engine/engineRecords.ts";
import { errorMessage } from "../../core/errorMessage.ts";
import { applySongAnalysis } from "../../planning/setlist/analysedSong.ts";
import type { SetlistSong, SetlistStem } from "../../planning/setlist/setlistSong.ts";
import {
	type AnalysisScope,
	engineRequestFor,
	songHasAnalyzableStems,
	songsToAnalyse,
	stemsToAnalyse,
} from "../../planning/setlist/songsToAnalyse.ts";
import { gigLoom } from "../bridge.ts";
import { creepOn } from "../helpers/creepingBar.ts";
import { hideNotice, reportAnalysisError, showNotice } from "../notices.ts";
import { ensureRoutingConfig } from "../project/routing.ts";
import { secWarmMasterMixes } from "../song/masterMixes.ts";
import { forgetEdits } from "../song/sections/sectionCommands.ts";
import { mutateSong } from "../song/songCommands.ts";
import { type AnalysisErrorReport, type AnalysisProgress, state, update } from "../store.ts";
import { t, tExact } from "../texts/texts.ts";
import { noticeNewBounces } from "./newBounces.ts";

const TICK_MS = 180;
const DOT_MS = 350;

type Results = Record<string, AudioEngineFileResult>;

/** What the engine heard since the page was opened, so that it hears nothing twice. */
const knownResults = new Map<string, Results>();

/**
 * The engine hears one song after another, and each is filled in at once. One that fails keeps its values. It
 * listens deeply when this run or the project asks for it.
 */
export async function chooseAnalyse(deepRun = false, scope: AnalysisScope = {}): Promise<void> {
	const deep = deepRun || state.project.settings.deepSections;
	// The window may not have been left since the last bounce.
	if (songsToAnalyse(state.songs, scope).length === 0) await noticeNewBounces();
	// A second click has waited for them, too.
	if (state.phase === "analyzing") return;
	const songs = songsToAnalyse(state.songs, scope);
	if (songs.length === 0 && state.phase === "ready") {
		showNotice("info", t("analysis.nothingNew.title"), t("analysis.nothingNew.body"));
		return;
	}
	hideNotice();
	if (scope.force) knownResults.clear();
	update({ analysisError: null, phase: "analyzing" });
	const ticker = setInterval(showThatWorkGoesOn, TICK_MS);
	try {
		// A song that is heard now has nothing outdated afterwards.
		await noticeNewBounces();
		for (const [index, song] of songs.entries()) {
			showProgress(index, songs);
			const stems = stemsToAnalyse(song);
			const results = await measureStems(song, stems, deep);
			const { tempoFusion } = state.appSettings ?? {};
			mutateSong(song.id, (song) => {
				const { sections } = song;
				applySongAnalysis(song, stems, results, { tempoFusion });
				if (song.sections !== sections) forgetEdits(song);
			});
		}
	} finally {
		clearInterval(ticker);
		update({ analysisMode: "auto", phase: "ready" });
		ensureRoutingConfig();
		secWarmMasterMixes(songs);
	}
}

/** Runs the analysis for this song alone. */
export function reanalyzeSong(song: SetlistSong): void {
	if (songHasAnalyzableStems(song)) chooseAnalyse(false, { songIds: [song.id] });
	else showNotice("info", t("analysis.nothingNew.title"), t("reanalyze.noStems"));
}

function showProgress(current: number, songs: readonly SetlistSong[]): void {
	const total = songs.length;
	const label = songs[current]?.name ?? null;
	update({ progress: { current, total, label, barPercent: (current / total) * 100, dots: 1 } });
}

function showThatWorkGoesOn(): void {
	update({ progress: { ...state.progress, ...computeAnalyzeTick(state.progress, Date.now()) } });
}

/** The bar waits just before the end of the song. */
function computeAnalyzeTick({ current, total, barPercent }: AnalysisProgress, nowMs: number) {
	const songEnd = ((current + 1) / total) * 100;
	return {
		barPercent: creepOn(barPercent, songEnd - 0.5),
		dots: (Math.floor(nowMs / DOT_MS) % 3) + 1,
	};
}

/** Null when there are no results; if the engine failed, the user has been told. */
async function measureStems(
	{ name }: SetlistSong,
	stems: readonly SetlistStem[],
	deep: boolean,
): Promise<Results | null> {
	if (stems.length === 0) return null;
	const request = { ...engineRequestFor(stems), projectPath: state.project.path, deep };
	const key = await analysisCacheKey(stems, deep);
	const known = knownResults.get(key ?? "");
	if (known) return known;
	const answer = await gigLoom.runAudioEngine?.(request).catch(describeThrown);
	if (!answer?.ok || !answer.results) {
		reportAnalysisError(describeFailure(name, answer));
		return null;
	}
	if (answer.deepSkipped) {
		const reason = tExact(`analysis.deepSkipped.${answer.deepSkipped}`) ?? t("analysis.deepSkipped.generic");
		showNotice("info", t("analysis.deepSkipped.title"), `„${name}": ${reason}`);
	}
	// What failed, or lacked the memory, may succeed next time.
	const isWhole = !answer.deepSkipped && Object.values(answer.results).every(({ ok }) => ok !== false);
	if (key && isWhole) knownResults.set(key, answer.results);
	return answer.results;
}

/** A file that was bounced anew is another one. Null where one is missing. */
async function analysisCacheKey(stems: readonly SetlistStem[], deep: boolean): Promise<string | null> {
	const { filePaths: paths, roles } = engineRequestFor(stems);
	const request = { paths, projectPath: state.project.path };
	const answer = await gigLoom.registerMediaPaths?.(request).catch(() => null);
	const versions = paths.map((path) => answer?.versions[path]);
	return versions.every(Boolean) ? JSON.stringify([paths, roles, versions, deep]) : null;
}

function describeThrown(error: unknown): AudioOut {
	return { ok: false, errorCode: "engine_threw", stderr: errorMessage(error) };
}

function describeFailure(song: string, answer: AudioOut = {}): AnalysisErrorReport {
	const { ok, errorCode = "unknown", errorMessage: message, stderr = null } = answer;
	const code = ok === false ? errorCode : "empty_engine_response";
	return {
		song,
		code,
		message: tExact(`analysis.err.${code}`) ?? message ?? t("analysis.err.generic"),
		stderr,
	};
}
