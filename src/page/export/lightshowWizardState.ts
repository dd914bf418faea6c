import type { LightshowExportPayload } from "../../exports/exportPayloads.ts";
import type { LightshowManifest } from "../../exports/lightshow/lightshowRecords.ts";
import { MIX_PARAMS_DEFAULT } from "../../exports/mixRecords.ts";
import type { DeskSong } from "../../planning/setlist/deskProject.ts";
import {
	CANONICAL_FRAME_RATE,
	CANONICAL_START_TC_HMS,
	parseSmpteHmsToFrames,
	resolveLightshowSlotPlan,
	SLOT_MINUTES_AUTO,
	type SlotPlan,
	SUPPORTED_FRAME_RATES,
} from "../../writers/timecode/slotPlanner.ts";
import { t } from "../texts/texts.ts";

/** How long each song's slot is, where the first one starts, what comes of it, and where it goes. */
export const STEPS = ["slot", "tc", "preview", "output"] as const;
export const STEP_INDEX = { slot: 0, tc: 1, preview: 2, output: 3 } as const;

export const DEFAULT_AUDIO = {
	targetSampleRate: MIX_PARAMS_DEFAULT.sampleRate,
	targetBitDepth: MIX_PARAMS_DEFAULT.bitDepth,
	targetPeakDbfs: MIX_PARAMS_DEFAULT.peakDbfs,
};

export interface LightshowWizardState {
	numSongs: number;
	songs: DeskSong[];
	/** In `STEPS`. */
	currentStep: number;
	/** Null: the number of songs decides. */
	slotMinutesOverride: number | null;
	startTcHms: string;
	frameRate: number;
	targetSampleRate: number;
	targetBitDepth: number;
	targetPeakDbfs: number;
	/** Empty until the user has chosen. */
	outputDir: string;
	/** Why an entry was refused, or why there is no export. */
	error: string | null;
	exportInFlight: boolean;
	/** The song that is being mixed then, from 1. */
	songInFlight: number;
	/** Of the finished export. */
	manifest: LightshowManifest | null;
}

type FirstValues = Omit<
	LightshowWizardState,
	"numSongs" | "songs" | "currentStep" | "error" | "exportInFlight" | "songInFlight" | "manifest"
>;

export function createInitialState(
	numSongs: number,
	songs: readonly DeskSong[],
	defaults: Partial<FirstValues> = {},
): LightshowWizardState {
	return {
		numSongs,
		songs: [...songs],
		currentStep: 0,
		slotMinutesOverride: null,
		startTcHms: CANONICAL_START_TC_HMS,
		...DEFAULT_AUDIO,
		outputDir: "",
		...defaults,
		frameRate: SUPPORTED_FRAME_RATES.find((rate) => rate === defaults.frameRate) ?? CANONICAL_FRAME_RATE,
		error: null,
		exportInFlight: false,
		songInFlight: 1,
		manifest: null,
	};
}

const accepted = <Value>(normalized: Value) => ({ valid: true, normalized, error: null }) as const;
const refused = (error: string) => ({ valid: false, normalized: null, error }) as const;

export function validateStartTcInput(raw: string, frameRate: number) {
	const start = raw.trim();
	if (!start) return { ...refused(t("light.start.required")), frames: null };
	const known = SUPPORTED_FRAME_RATES.includes(frameRate) ? frameRate : CANONICAL_FRAME_RATE;
	const frames = parseSmpteHmsToFrames(start, known);
	if (frames !== null) return { ...accepted(start), frames };
	return { ...refused(t("light.start.invalid", { limit: known, rate: frameRate })), frames };
}

export function validateFrameRate(raw: number | string) {
	const frameRate = Number(raw);
	if (SUPPORTED_FRAME_RATES.includes(frameRate)) return accepted(frameRate);
	return refused(t("light.frameRate.invalid", { rates: SUPPORTED_FRAME_RATES.join(", ") }));
}

/** Null is accepted too: the number of songs decides. */
export function validateSlotOverride(raw: number | string | null) {
	if (raw === null || raw === "" || raw === "auto") return accepted(null);
	const slotMinutes = SLOT_MINUTES_AUTO.find((minutes) => minutes === Number(raw));
	if (slotMinutes) return accepted(slotMinutes);
	return refused(t("light.slot.invalid", { sizes: SLOT_MINUTES_AUTO.join(", ") }));
}

export function setSlotOverride(
	state: LightshowWizardState,
	raw: number | string | null,
): LightshowWizardState {
	const { valid, normalized, error } = validateSlotOverride(raw);
	return valid ? { ...state, slotMinutesOverride: normalized, error } : { ...state, error };
}

export function setStartTc(state: LightshowWizardState, raw: string): LightshowWizardState {
	const { valid, normalized, error } = validateStartTcInput(raw, state.frameRate);
	return valid ? { ...state, startTcHms: normalized, error } : { ...state, error };
}

/** A start that has no such frame gives way to the usual one. */
export function setFrameRate(state: LightshowWizardState, raw: number | string): LightshowWizardState {
	const { valid, normalized: frameRate, error } = validateFrameRate(raw);
	if (!valid) return { ...state, error };
	const { normalized: startTcHms } = validateStartTcInput(state.startTcHms, frameRate);
	return { ...state, frameRate, startTcHms: startTcHms ?? CANONICAL_START_TC_HMS, error };
}

export function setOutputDir(state: LightshowWizardState, outputDir: string): LightshowWizardState {
	return { ...state, outputDir, error: null };
}

export function goToStep(state: LightshowWizardState, index: number): LightshowWizardState {
	return index in STEPS ? { ...state, currentStep: index } : state;
}

export function setExportInFlight(
	state: LightshowWizardState,
	exportInFlight: boolean,
): LightshowWizardState {
	return { ...state, exportInFlight };
}

export function setExportError(state: LightshowWizardState, error: string | null): LightshowWizardState {
	return { ...state, error, exportInFlight: false };
}

export function computePlanFromState(state: LightshowWizardState): SlotPlan {
	const { numSongs, songs, startTcHms, frameRate, slotMinutesOverride } = state;
	return resolveLightshowSlotPlan(numSongs, { startTcHms, frameRate, slotMinutesOverride, songs });
}

export function canProceedFromStep(state: LightshowWizardState): boolean {
	switch (STEPS[state.currentStep]) {
		case "slot":
			return state.numSongs > 0;
		case "tc":
			return parseSmpteHmsToFrames(state.startTcHms, state.frameRate) !== null;
		case "preview":
			return computePlanFromState(state).error === null;
		case "output":
			return state.outputDir !== "";
		default:
			return false;
	}
}

/** Where the set's own timecode is another one, so that cues made with these files would miss it. */
export function departuresFromSet(
	{ numSongs, startTc, frameRate, slotMinutes }: SlotPlan,
	setFrameRate: number,
): { start?: string; frameRate?: number; slotMinutes?: number } {
	const set = resolveLightshowSlotPlan(numSongs, {
		startTcHms: CANONICAL_START_TC_HMS,
		frameRate: setFrameRate,
	});
	return {
		...(set.startTc && set.startTc.hms !== startTc?.hms && { start: set.startTc.hms }),
		...(set.frameRate !== frameRate && { frameRate: set.frameRate }),
		...(set.slotMinutes && set.slotMinutes !== slotMinutes && { slotMinutes: set.slotMinutes }),
	};
}

/** Without the project, which goes along with it. */
export function buildExportPayload(state: LightshowWizardState): Omit<LightshowExportPayload, "project"> {
	const { startTcHms, frameRate, slotMinutesOverride, outputDir } = state;
	const { targetSampleRate, targetBitDepth, targetPeakDbfs } = state;
	const timecode = { startTcHms, frameRate, slotMinutesOverride };
	return { options: { ...timecode, targetSampleRate, targetBitDepth, targetPeakDbfs }, outputDir };
}
