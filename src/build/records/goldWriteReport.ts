import { GOLD_PLAYBACK_PROFILE_ID } from "../../live-set/goldPlaybackProfile.ts";
import type { ReferencePathResolution } from "../set/simpleGoldBuildPipeline.ts";
import type { BuildOutcome } from "./stages/buildRecords.ts";

/** What became of the set. The export completes it. */
export type GoldWriteReport = ReturnType<typeof createGoldWriteReport>;

export function createGoldWriteReport(
	{ status, ...outcome }: BuildOutcome,
	reference: ReferencePathResolution,
) {
	return {
		status: status === "failed" ? "failed" : "generated_needs_manual_verify",
		buildStrategy: "gold_full_build_orchestrator",
		profile: GOLD_PLAYBACK_PROFILE_ID,
		profileRequested: GOLD_PLAYBACK_PROFILE_ID,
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
