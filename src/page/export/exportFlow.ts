import type { ExportProgressEvent } from "../../build/exportProgress.ts";
import { errorMessage } from "../../core/errorMessage.ts";
import {
	messageOfError,
	messageOfIssue,
	tellsOfMissingStem,
	wordMessage,
	wordNotes,
} from "../../core/messages.ts";
import type { ExportResult } from "../../main/bridge.ts";
import { buildProjectModel, loudnessSourcesBySongId } from "../../planning/setlist/exportModel.ts";
import { gigLoom } from "../bridge.ts";
import { creepOn } from "../helpers/creepingBar.ts";
import { hideNotice } from "../notices.ts";
import { flushSaveNow, isRefusedForNow, savedProject, whySaveFailed } from "../project/projectFile.ts";
import { makeProjectFolder } from "../project/projectFolder.ts";
import { openSet, showProjectFolder } from "../project/shownPlaces.ts";
import { noticeNewBounces } from "../setlist/newBounces.ts";
import { sendAppSettings } from "../settings/appSettings.ts";
import { type ExportState, IDLE_EXPORT, state, update } from "../store.ts";
import { getLang, t } from "../texts/texts.ts";
import { computeStatus, findOlderMixes, findOutdated } from "./exportStatus.ts";

type ExportEnd = Pick<ExportState, "status" | "result" | "error" | "notes" | "missingStems">;

const TICK_MS = 250;

export async function startExport(): Promise<void> {
	if (isRefusedForNow()) return;
	// The list says what is missing.
	if (computeStatus(state).level === "red") return update({ statusOpen: true });
	hideNotice();
	update({
		statusOpen: false,
		export: { ...IDLE_EXPORT, status: "running", stage: "prepare", nextPercent: 1 },
	});
	const stopListening = gigLoom.onExportProgress?.(handleExportProgressEvent);
	const ticker = setInterval(showThatWorkGoesOn, TICK_MS);
	const end = await exportProject().catch((error) =>
		fail(wordMessage(messageOfError(errorMessage(error)), getLang())),
	);
	clearInterval(ticker);
	stopListening?.();
	update({ export: { ...IDLE_EXPORT, ...end } });
}

/** Events can overtake one another; the bar never goes back. */
function handleExportProgressEvent({ stage, percent, nextPercent }: ExportProgressEvent): void {
	const shown = state.export;
	update({ export: { ...shown, stage, percent: Math.max(shown.percent, percent), nextPercent } });
}

function showThatWorkGoesOn(): void {
	const { percent, nextPercent } = state.export;
	update({ export: { ...state.export, percent: creepOn(percent, nextPercent) } });
}

async function exportProject(): Promise<ExportEnd> {
	const outputRoot = state.project.path ?? (await makeProjectFolder());
	if (!outputRoot) return IDLE_EXPORT;
	await noticeNewBounces();
	if (!(await flushSaveNow())) return fail(t("export.notSaved"), [whySaveFailed()]);
	await sendAppSettings();
	const shown = savedProject();
	const project = buildProjectModel(shown);
	const buildPlan = await gigLoom.generateBuildPlan?.({ project, mode: "template_copy" });
	if (!buildPlan) return fail();
	const [blocker, ...others] = buildPlan.blockers.map(messageOfIssue);
	if (blocker) {
		const message = wordMessage(blocker, getLang());
		return fail(t("export.error.blocked", { message }), wordNotes(others, getLang()));
	}
	const result = await gigLoom.generateProjectFolder?.({
		outputRoot,
		project,
		buildPlan,
		loudnessSourcesBySongId: loudnessSourcesBySongId(shown.songs, shown.settings.autoMixStems),
	});
	if (!result) return fail();
	if (result.projectPath) update({ project: { ...state.project, path: result.projectPath } });
	return describeResult(result);
}

/** A set that is not whole is a failure. Its notes tell what else went wrong, or is missing in a whole one. */
function describeResult(result: ExportResult): ExportEnd {
	const { projectPath, targetAlsPath: alsPath, buildStatus, blockers, warnings } = result;
	if (buildStatus !== "generated_with_real_als" || !projectPath || !alsPath) {
		const [reason, ...notes] = [...blockers, ...warnings];
		return fail(reason && wordMessage(reason, getLang()), wordNotes(notes, getLang()));
	}
	const messages = [...blockers, ...warnings, ...findOlderMixes(state)];
	const missing = messages.filter(tellsOfMissingStem).map((message) => wordMessage(message, getLang()));
	return {
		status: "done",
		result: { projectPath, alsPath },
		error: null,
		notes: [...findOutdated(state).map(({ text }) => text), ...wordNotes(messages, getLang())],
		missingStems: new Set(missing).size,
	};
}

function fail(error = t("export.error.unknown"), notes: readonly string[] = []): ExportEnd {
	return { status: "error", result: null, error, notes, missingStems: 0 };
}

export function dismissExport(): void {
	update({ export: IDLE_EXPORT });
}

export function revealExportFolder(): void {
	const { result } = state.export;
	if (result) showProjectFolder(result.projectPath);
}

export function openExportInAbleton(): void {
	const { result } = state.export;
	if (result) openSet(result.alsPath, result.projectPath);
}
