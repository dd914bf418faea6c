import { countProfileTracks } from "../live-set/goldPlaybackProfile.ts";
import type { CompileOptions, ExistingIntegrity, StageInput } from "./compileStage.ts";

export type GateFailure = "manual_verify_required" | "existing_integrity_failed";

/** In the order in which a set comes to be. */
const VERIFIABLE_STAGES = [
	"structure_clean",
	"structure_repair",
	"locators",
	"audio_clips",
	"midi_clips",
	"automation",
] as const;

const OVERRIDES = {
	locators: "allowUnverifiedLocatorWrite",
	audio_clips: "allowUnverifiedClipWrite",
	midi_clips: "allowUnverifiedMidiWrite",
	automation: "allowUnverifiedAutomationWrite",
} as const satisfies Partial<Record<(typeof VERIFIABLE_STAGES)[number], keyof CompileOptions>>;

/**
 * What keeps a stage from writing. The user must have checked an earlier stage in Live, unless the caller
 * takes the risk; and a set that was inspected before must be the one that the stage expects.
 */
export function findGateFailures(
	stage: keyof typeof OVERRIDES,
	{
		manualVerify,
		existingIntegrity,
		options,
	}: Pick<StageInput, "manualVerify" | "existingIntegrity" | "options">,
): GateFailure[] {
	const earlierStages: readonly string[] = VERIFIABLE_STAGES.slice(0, VERIFIABLE_STAGES.indexOf(stage));
	const isVerified =
		manualVerify?.verifiedByAbleton === true && earlierStages.includes(manualVerify.verifiedStage ?? "");
	const isSound =
		!existingIntegrity ||
		(existingIntegrity.finalFileEqualsDefault === false &&
			(existingIntegrity.missingRequiredGoldTracks ?? []).length === 0 &&
			(stage === "locators"
				? isEmpty(existingIntegrity)
				: (existingIntegrity.groupTrackCount ?? 0) >= countProfileTracks("group")));

	const failures: GateFailure[] = [];
	if (!isVerified && options[OVERRIDES[stage]] !== true) failures.push("manual_verify_required");
	if (!isSound) failures.push("existing_integrity_failed");
	return failures;
}

function isEmpty(integrity: ExistingIntegrity): boolean {
	const audioClips = integrity.remainingAudioClipCount ?? integrity.audioClipCount ?? 0;
	const midiClips = integrity.remainingMidiClipCount ?? integrity.midiClipCount ?? 0;
	return audioClips === 0 && midiClips === 0 && (integrity.remainingAutomationEventCount ?? 0) === 0;
}
