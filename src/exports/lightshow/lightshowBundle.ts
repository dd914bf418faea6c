import { join } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { nowIso } from "../../core/ids.ts";
import type { DeskProject } from "../../planning/setlist/deskProject.ts";
import { writeFileSafely } from "../../services/safeFiles.ts";
import { type DeskBundle, mixSongs, type TellSong } from "../songMixes.ts";
import { buildInfoCsv, buildInfoJson, buildInfoTxt } from "./lightshowInfo.ts";
import type { LightshowManifest, LightshowOptions } from "./lightshowRecords.ts";

const LIGHTSHOW: DeskBundle = { folder: "Lightshow", record: "info.json" };

/** Mixes every song, and lists the mixes. */
export async function exportLightshowBundleCached(
	project: DeskProject,
	outputDir: string,
	options: LightshowOptions,
	onSong: TellSong,
): Promise<LightshowManifest> {
	const { summary, ...mixes } = await mixSongs(project, outputDir, LIGHTSHOW, options, onSong);
	if (!summary) return mixes;
	try {
		return { ...mixes, summary, infoFiles: writeInfoFiles(mixes, options) };
	} catch (error) {
		return { ...mixes, ok: false, error: `Failed to write info files: ${errorMessage(error)}` };
	}
}

function writeInfoFiles(
	{ outputDir, slotPlan, songResults, warnings }: LightshowManifest,
	options: LightshowOptions,
): LightshowManifest["infoFiles"] {
	const folder = join(outputDir, LIGHTSHOW.folder);
	const files = {
		txt: join(folder, "info.txt"),
		json: join(folder, LIGHTSHOW.record),
		csv: join(folder, "info.csv"),
	};
	const about = { ...options, nowIso: nowIso(), warnings };
	writeFileSafely(files.txt, buildInfoTxt(slotPlan, songResults, about));
	writeFileSafely(files.json, buildInfoJson(slotPlan, songResults, about));
	writeFileSafely(files.csv, buildInfoCsv(songResults));
	return files;
}
