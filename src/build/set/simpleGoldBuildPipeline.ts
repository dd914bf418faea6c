import { existsSync } from "node:fs";
import { isAbsolute, join } from "node:path";
import { applicationRoot } from "../../services/applicationRoot.ts";
import { DEFAULT_TEMPLATE_PATH } from "../../templates/templatePathHints.ts";
import { createGoldWriteReport, type GoldWriteReport } from "../records/goldWriteReport.ts";
import { readBuildChoices } from "./buildModes.ts";
import { type GoldFullBuildResult, runGoldFullBuild } from "./buildOrchestrator.ts";
import type { GoldFullBuildRequest } from "./buildStage.ts";

export interface ReferencePathResolution {
	original: string;
	/** Null when the set is at none of the places. */
	resolved: string | null;
	exists: boolean;
	candidates: { path: string; exists: boolean }[];
}

export interface SimpleGoldBuildResult extends GoldFullBuildResult {
	alsWriteReport: GoldWriteReport;
}

/** Finds a reference set; without a path, the one that comes with the application. */
export function resolveReferenceAlsPath(inputPath: string | null = null): ReferencePathResolution {
	const original = inputPath?.trim() || DEFAULT_TEMPLATE_PATH;
	const folders = [applicationRoot, process.cwd()];
	const places = isAbsolute(original) ? [original] : folders.map((folder) => join(folder, original));
	const candidates = Array.from(new Set(places), (path) => ({ path, exists: existsSync(path) }));
	const resolved = candidates.find(({ exists }) => exists)?.path ?? null;
	return { original, resolved, exists: resolved !== null, candidates };
}

/** Builds the set of a show from its reference set. */
export function runSimpleGoldBuild(request: GoldFullBuildRequest): SimpleGoldBuildResult {
	const reference = resolveReferenceAlsPath(request.referenceAlsPath);
	const result = runGoldFullBuild({ ...request, referenceAlsPath: reference.resolved });
	const { playbackProfileId } = readBuildChoices(request.project.buildSettings);
	return { ...result, alsWriteReport: createGoldWriteReport(result.outcome, reference, playbackProfileId) };
}
