import type { ManualVerify } from "../core/project/projectModel.ts";
import { countProfileTracks } from "../live-set/goldPlaybackProfile.ts";
import type { CompileOptions, ExistingIntegrity, StageInput } from "./compileStage.ts";

export type GateFailure = "manual_verify_required" | "existing_integrity_failed";

/** In the order in which a set comes to be: who has checked one stage in Live has seen all before it. */
const VERIFIABLE_STAGES = [
	"structure_clean",
	"structure_repair",
	"locators",
	"audio_clips",
	"midi_clips",
	"automation",
	"final",
] as const;

export type VerifiableStage = (typeof VERIFIABLE_STAGES)[number];

const OVERRIDES = {
	locators: "allowUnverifiedLocatorWrite",
	audio_clips: "allowUnverifiedClipWrite",
	midi_clips: "allowUnverifiedMidiWrite",
	automation: "allowUnverifiedAutomationWrite",
} as const satisfies Partial<Record<VerifiableStage, keyof CompileOptions>>;

export function isVerified(stage: VerifiableStage, manualVerify: ManualVerify | null): boolean {
	const stages: readonly string[] = VERIFIABLE_STAGES;
	const { verifiedByAbleton, verifiedStage = "" } = manualVerify ?? {};
	return verifiedByAbleton === true && stages.indexOf(verifiedStage) >= stages.indexOf(stage);
}

/**
 * What keeps a stage from writing. The user must have checked the set in Live before, unless the caller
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
	const isSound =
		!existingIntegrity ||
		(existingIntegrity.finalFileEqualsDefault === false &&
			(existingIntegrity.missingRequiredGoldTracks ?? []).length === 0 &&
			(stage === "locators"
				? isEmpty(existingIntegrity)
				: (existingIntegrity.groupTrackCount ?? 0) >= countProfileTracks("group")));

	const failures: GateFailure[] = [];
	if (!isVerified("structure_clean", manualVerify) && options[OVERRIDES[stage]] !== true)
		failures.push("manual_verify_required");
	if (!isSound) failures.push("existing_integrity_failed");
	return failures;
}

function isEmpty(integrity: ExistingIntegrity): boolean {
	const audioClips = integrity.remainingAudioClipCount ?? integrity.audioClipCount ?? 0;
	const midiClips = integrity.remainingMidiClipCount ?? integrity.midiClipCount ?? 0;
	return audioClips === 0 && midiClips === 0 && (integrity.remainingAutomationEventCount ?? 0) === 0;
}
