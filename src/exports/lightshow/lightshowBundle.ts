import { join } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { nowIso } from "../../core/ids.ts";
import type { DeskProject } from "../../planning/setlist/deskProject.ts";
import { writeFileSafely } from "../../services/safeFiles.ts";
import { type DeskBundle, openDeskFiles } from "../deskFiles.ts";
import { cachingMixStem } from "../mixCache.ts";
import { type MixingDependencies, mixSongs, SONGS_DIR_NAME, type TellSong } from "../songMixes.ts";
import { buildInfoCsv, buildInfoJson, buildInfoTxt } from "./lightshowInfo.ts";
import type { LightshowManifest, LightshowOptions } from "./lightshowRecords.ts";

const LIGHTSHOW: DeskBundle = {
	folder: "Lightshow",
	subfolders: [SONGS_DIR_NAME],
	record: "info.json",
};

/** With mixes that were made before, where nothing has changed since. */
export function exportLightshowBundleCached(
	project: DeskProject,
	outputDir: string,
	options: LightshowOptions,
	onSong: TellSong,
): Promise<LightshowManifest> {
	return exportLightshowBundle(project, outputDir, options, { mixStem: cachingMixStem, onSong });
}

/** Mixes every song, and lists the mixes. */
export async function exportLightshowBundle(
	project: DeskProject,
	outputDir: string,
	options: LightshowOptions,
	dependencies: MixingDependencies,
): Promise<LightshowManifest> {
	const { summary, ...mixes } = await mixSongs(project, outputDir, LIGHTSHOW, options, dependencies);
	if (!summary) return mixes;
	try {
		return { ...mixes, summary, ...(await writeInfoFiles(mixes, options)) };
	} catch (error) {
		return { ...mixes, ok: false, error: `Failed to write info files: ${errorMessage(error)}` };
	}
}

async function writeInfoFiles(
	{ outputDir, slotPlan, songResults, backups }: LightshowManifest,
	options: LightshowOptions,
): Promise<Pick<LightshowManifest, "infoFiles" | "backups">> {
	const files = openDeskFiles(outputDir, LIGHTSHOW);
	const meta = { ...options, nowIso: nowIso() };
	const write = (name: string, text: string) =>
		files.write(name, null, (path) => {
			writeFileSafely(path, text);
			return path;
		});
	const txt = await write("info.txt", buildInfoTxt(slotPlan, songResults, meta));
	files.writeRecord(buildInfoJson(slotPlan, songResults, meta));
	const csv = await write("info.csv", buildInfoCsv(slotPlan, songResults));
	const json = join(outputDir, LIGHTSHOW.folder, LIGHTSHOW.record);
	return { infoFiles: { txt, json, csv }, backups: [...backups, ...files.backups] };
}
