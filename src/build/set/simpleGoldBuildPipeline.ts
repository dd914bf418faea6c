import { existsSync } from "node:fs";
import { isAbsolute, join } from "node:path";
import { GOLD_PLAYBACK_PROFILE_ID } from "../../live-set/goldPlaybackProfile.ts";
import { applicationRoot } from "../../services/applicationRoot.ts";
import { DEFAULT_TEMPLATE_PATH } from "../../templates/templatePathHints.ts";
import type { GoldFullBuildResult } from "../records/stages/buildRecords.ts";
import { runGoldFullBuild } from "./buildOrchestrator.ts";
import type { GoldFullBuildRequest } from "./buildStage.ts";

export interface ReferencePathResolution {
	original: string;
	/** Null when the set is at none of the places. */
	resolved: string | null;
	exists: boolean;
	candidates: { path: string; exists: boolean }[];
}

export interface SimpleGoldBuildResult {
	/** Whether the project has a new set. */
	ok: boolean;
	alsWriteReport: GoldWriteReport;
}

/** What became of the set. The export completes it. */
export interface GoldWriteReport extends Omit<GoldFullBuildResult, "status"> {
	status: "generated_needs_manual_verify" | "failed";
	buildStrategy: "gold_full_build_orchestrator";
	profile: string;
	profileRequested: string;
	profileUsedInRealAppPath: true;
	writerExpected: true;
	writerInvoked: true;
	currentStage: string;
	manualVerifyRequired: true;
	referenceAlsPath: string | null;
	referenceAlsPathOriginal: string;
	referenceAlsPathResolved: string | null;
	referenceAlsPathExists: boolean;
	referencePathResolutionCandidates: ReferencePathResolution["candidates"];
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
	const { status, ...result } = runGoldFullBuild({ ...request, referenceAlsPath: reference.resolved });
	const ok = status !== "failed";
	return {
		ok,
		alsWriteReport: {
			status: ok ? "generated_needs_manual_verify" : "failed",
			buildStrategy: "gold_full_build_orchestrator",
			profile: GOLD_PLAYBACK_PROFILE_ID,
			profileRequested: GOLD_PLAYBACK_PROFILE_ID,
			profileUsedInRealAppPath: true,
			writerExpected: true,
			writerInvoked: true,
			currentStage: result.blockedStage,
			manualVerifyRequired: true,
			...result,
			referenceAlsPath: reference.resolved,
			referenceAlsPathOriginal: reference.original,
			referenceAlsPathResolved: reference.resolved,
			referenceAlsPathExists: reference.exists,
			referencePathResolutionCandidates: reference.candidates,
		},
	};
}
