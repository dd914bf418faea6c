/*
 * Translates what came of a gold build into members of the set's write report. The status goes
 * through a table, the rest of the outcome is spread in unchanged, and the resolved reference path
 * fills the remaining members.
 */
import { GOLD_PLAYBACK_PROFILE_ID } from "../../live-set/goldPlaybackProfile.ts";
import type { ReferencePathResolution } from "../set/simpleGoldBuildPipeline.ts";
import type { BuildOutcome } from "./stages/buildRecords.ts";

/** What became of the set. The export completes it. */
export type GoldWriteReport = ReturnType<typeof createGoldWriteReport>;

/**
 * A partial and a blocked build share one word here; blockedStage still tells them apart.
 */
const STATUSES = {
	ok: "written_structure_only",
	partial: "generated_needs_manual_verify",
	blocked: "generated_needs_manual_verify",
	failed: "failed",
} as const satisfies Record<BuildOutcome["status"], string>;

export function createGoldWriteReport(
	{ status, ...outcome }: BuildOutcome,
	reference: ReferencePathResolution,
	profileRequested: string,
) {
	// The raw status was taken out of outcome in the parameters, so the spread below cannot put it
	// back over the translated one.
	return {
		status: STATUSES[status],
		buildStrategy: "gold_full_build_orchestrator",
		profile: GOLD_PLAYBACK_PROFILE_ID,
		profileRequested,
		profileUsedInRealAppPath: true,
		writerExpected: true,
		writerInvoked: true,
		currentStage: outcome.blockedStage,
		manualVerifyRequired: true,
		...outcome,
		referenceAlsPath: reference.resolved,
		referenceAlsPathOriginal: reference.original,
		referenceAlsPathResolved: reference.resolved,
		referenceAlsPathExists: reference.exists,
		referencePathResolutionCandidates: reference.candidates,
	};
}
