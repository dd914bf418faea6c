import { readExportedFiles } from "../../build/project/exportedFiles.ts";
import { findStemPaths } from "../../build/project/keptCopies.ts";
import { errorMessage } from "../../core/errorMessage.ts";
import { tell, wordMessage } from "../../core/messages.ts";
import { runCuePointsExportFlow } from "../../exports/cuePoints/cuePointsFlow.ts";
import {
	prepareCuePointsExportPayload,
	prepareLightshowExportPayload,
} from "../../exports/exportPayloads.ts";
import { exportLightshowBundleCached } from "../../exports/lightshow/lightshowBundle.ts";
import type { TellSong } from "../../exports/songMixes.ts";
import type { DeskProject } from "../../planning/setlist/deskProject.ts";
import { getLanguage } from "../../services/language.ts";
import { writeMainLog } from "../../services/log.ts";
import { loadSettings } from "../../services/settings.ts";
import {
	cuePointsRequests,
	type DeskExportRefusal,
	lightshowRequests,
	type OfProject,
	type OutputDirResult,
	pushes,
} from "../bridge.ts";
import type { Desktop, Page } from "../desktop/desktop.ts";
import { finishBeforeQuit } from "../unfinishedWork.ts";
import { chooseFolder } from "./choosePath.ts";

type RequestDesktop = Pick<Desktop, "answer" | "version">;

export function registerLightshowIpc(desktop: RequestDesktop): void {
	desktop.answer(lightshowRequests.pickOutputDir, (_, page) => pickOutputDir(page, "lightshow"));
	desktop.answer(lightshowRequests.exportBundle, (raw, page) => {
		const prepared = prepareLightshowExportPayload(raw, loadSettings().ltcFps, desktop.version);
		if (!prepared.ok) return refuse("invalid_payload", prepared.error);
		const { project, outputDir, options } = prepared.payload;
		return exportAlone("lightshow", project.songs.length, outputDir, page, async (onSong) =>
			exportLightshowBundleCached(await findAudio(project, raw), outputDir, options, onSong),
		);
	});
}

export function registerCuePointsIpc(desktop: RequestDesktop): void {
	desktop.answer(cuePointsRequests.pickOutputDir, (_, page) => pickOutputDir(page, "cuepoints"));
	desktop.answer(cuePointsRequests.exportBundle, (raw, page) => {
		const prepared = prepareCuePointsExportPayload(raw, loadSettings().ltcFps);
		if (!prepared.ok) return refuse("invalid_payload", prepared.error);
		const { project, outputDir, options } = prepared.payload;
		return exportAlone("cuepoints", project.songs.length, outputDir, page, async (onSong) => ({
			...(await runCuePointsExportFlow(await findAudio(project, raw), outputDir, options, onSong)),
			setFrameRate: raw.projectPath ? readExportedFiles(raw.projectPath).ltcFps : undefined,
		}));
	});
}

/** Every stem with the place of its audio. */
async function findAudio({ songs }: DeskProject, { projectPath }: OfProject): Promise<DeskProject> {
	const savedPaths = songs.flatMap(({ stems }) => stems.map(({ path }) => path));
	const paths = (await findStemPaths(projectPath, savedPaths)).values();
	return {
		songs: songs.map((song) => ({
			...song,
			stems: song.stems.map((stem) => ({ ...stem, path: paths.next().value ?? stem.path })),
		})),
	};
}

type DeskExport = "lightshow" | "cuepoints";

async function pickOutputDir(page: Page, kind: DeskExport): Promise<OutputDirResult> {
	const language = getLanguage();
	const title = wordMessage(tell(`choose_${kind}_folder`), language);
	const button = wordMessage(tell("choose_folder"), language);
	try {
		const path = await chooseFolder(page, "exports", { title, button });
		return { ok: true, canceled: path === null, path };
	} catch (error) {
		const message = errorMessage(error);
		writeMainLog("error", `[${kind}] pick-output-dir failed: ${message}`);
		return { ok: false, error: "pick_failed", message };
	}
}

function refuse(error: DeskExportRefusal["error"], message: string): DeskExportRefusal {
	return { ok: false, error, message };
}

let exportRuns = false;

/** Two exports could write into one folder, and would share the machine. */
async function exportAlone<Result extends { ok: boolean; error: string | null }>(
	kind: DeskExport,
	total: number,
	outputDir: string,
	page: Page,
	run: (onSong: TellSong) => Promise<Result>,
): Promise<Result | DeskExportRefusal> {
	if (exportRuns) return refuse("export_runs", wordMessage(tell("export_still_runs"), getLanguage()));
	exportRuns = true;
	try {
		const result = await finishBeforeQuit(
			run((song) => page.push(pushes.onDeskExportProgress, { song, total })),
		);
		if (result.ok) writeMainLog("info", `[${kind}] exported ${total} song(s) to ${outputDir}`);
		else writeMainLog("warn", `[${kind}] export reported failure: ${result.error}`);
		return result;
	} catch (error) {
		const message = errorMessage(error);
		writeMainLog("error", `[${kind}] export-bundle failed: ${message}`);
		return refuse("export_failed", message);
	} finally {
		exportRuns = false;
	}
}
