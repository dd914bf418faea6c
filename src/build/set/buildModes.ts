import { isVerified, type VerifiableStage } from "../../compiler/stageGate.ts";
import type { BuildChoices, BuildSettings } from "../../core/project/projectModel.ts";
import { fillRecord } from "../../core/records.ts";
import { GOLD_PLAYBACK_PROFILE_ID } from "../../live-set/goldPlaybackProfile.ts";
import type { StageFailure } from "./buildFailure.ts";

/** How far a build goes, and how it takes a stage that nobody has checked in Live. */
export interface BuildMode {
	name: string;
	lastStage: string;
	/** Also the boldest waits at the gate after its last stage. */
	unverified: GateDecision["verdict"];
	withoutSoundcheck?: boolean;
}

/** What a build does after a stage that the user can check in Live. */
export interface GateDecision extends StageFailure {
	verdict: "go_on" | "wait" | "fail";
	isVerified: boolean;
}

const BUILD_MODE = "full_with_dev_overrides";

/** The usual export. */
const DEFAULT_CHOICES: BuildChoices = {
	fullBuildMode: BUILD_MODE,
	simpleAlsAction: true,
	playbackProfileId: GOLD_PLAYBACK_PROFILE_ID,
	referenceBuildStage: "structure_clean",
	manualVerify: {},
	allowUnverifiedLocatorWrite: true,
	allowUnverifiedClipWrite: true,
	allowUnverifiedMidiWrite: true,
	allowUnverifiedAutomationWrite: true,
};

/** An unknown mode builds like this one. */
const STEP_BY_STEP: BuildMode = {
	name: "full_until_next_manual_verify",
	lastStage: "automation",
	unverified: "wait",
};

const MODES: readonly BuildMode[] = [
	{ name: "analysis_only", lastStage: "analysis", unverified: "fail" },
	{ name: "structure_only", lastStage: "structure_clean", unverified: "fail" },
	{ name: "locators_only", lastStage: "locators", unverified: "fail" },
	{ name: "audio_clips_only", lastStage: "ltc_timecode", unverified: "fail" },
	{ name: "midi_clips_only", lastStage: "midi_clips", unverified: "fail" },
	{ name: "automation_only", lastStage: "automation", unverified: "fail" },
	{ name: "mvp_local", lastStage: "ltc_timecode", unverified: "go_on", withoutSoundcheck: true },
	STEP_BY_STEP,
	{ name: BUILD_MODE, lastStage: "automation", unverified: "go_on" },
];

/** After these stages the user can check the set in Live. */
const GATES: ReadonlyMap<string, { name: string; verified: VerifiableStage }> = new Map([
	["structure_clean", { name: "structure", verified: "structure_clean" }],
	["locators", { name: "locators", verified: "locators" }],
	["ltc_timecode", { name: "audio_clips", verified: "audio_clips" }],
	["midi_clips", { name: "midi_clips", verified: "midi_clips" }],
	["automation", { name: "final", verified: "final" }],
]);

const STAGES_ON_STRUCTURE = ["locators", "audio_clips", "midi_clips", "automation", "clips"];

type ReadChoices = BuildChoices & { mode: BuildMode };

export function readBuildChoices(settings: BuildSettings): ReadChoices {
	const choices = fillRecord(DEFAULT_CHOICES, settings);
	return { ...choices, mode: MODES.find(({ name }) => name === choices.fullBuildMode) ?? STEP_BY_STEP };
}

/** Why there can be no set as it was asked for. */
export function findRefusal({
	playbackProfileId,
	referenceBuildStage,
	manualVerify,
}: BuildChoices): string | null {
	if (playbackProfileId !== GOLD_PLAYBACK_PROFILE_ID) return "failed_gold_profile_not_propagated";
	const needsStructure = STAGES_ON_STRUCTURE.includes(referenceBuildStage);
	return needsStructure && !isVerified("structure_clean", manualVerify)
		? "failed_structure_not_verified"
		: null;
}

/** Null after a stage without a gate. */
export function decideGate(
	stage: string,
	{ mode: { lastStage, unverified, withoutSoundcheck = false }, manualVerify }: ReadChoices,
): GateDecision | null {
	const gate = GATES.get(stage);
	if (!gate) return null;
	const isLast = stage === lastStage;
	// Without its soundcheck a set cannot have the whole layout, which a verified one is checked for.
	const isProven = isVerified(gate.verified, manualVerify) && !(isLast && withoutSoundcheck);
	return {
		stage: `manual_verify_${gate.name}`,
		verdict: isProven ? "go_on" : isLast ? "wait" : unverified,
		isVerified: isProven,
		failureCode: `failed_${gate.name}_not_verified`,
	};
}
