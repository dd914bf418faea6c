import type { LightshowExportPayload } from "../../exports/exportPayloads.ts";
import type { LightshowManifest } from "../../exports/lightshow/lightshowRecords.ts";
import { MIX_PARAMS_DEFAULT } from "../../exports/mixRecords.ts";
import type { DeskProject } from "../../planning/setlist/deskProject.ts";
import { CANONICAL_START_TC_HMS } from "../../writers/timecode/canonicalSlotPlan.ts";
import {
	parseSmpteHmsToFrames,
	resolveLightshowSlotPlan,
	type SlotPlan,
} from "../../writers/timecode/slotPlanner.ts";

/** How long each song's slot is, where the first one starts, what comes of it, and where it goes. */
export const STEPS = ["slot", "tc", "preview", "output"] as const;
export type Step = (typeof STEPS)[number];

export interface LightshowWizardState {
	project: DeskProject;
	step: Step;
	/** Null: the number of songs decides. */
	slotMinutesOverride: number | null;
	/** As typed. */
	startTcHms: string;
	frameRate: number;
	targetSampleRate: number;
	targetBitDepth: number;
	/** Empty until the user has chosen. */
	outputDir: string;
	/** Why there is no export. */
	error: string | null;
	/** The song that is being mixed, from 1; null while no export runs. */
	songInFlight: number | null;
	/** Of the finished export. */
	manifest: LightshowManifest | null;
}

export function createInitialState(
	project: DeskProject,
	format: Pick<LightshowWizardState, "frameRate" | "targetSampleRate" | "targetBitDepth">,
): LightshowWizardState {
	return {
		project,
		step: "slot",
		slotMinutesOverride: null,
		startTcHms: CANONICAL_START_TC_HMS,
		...format,
		outputDir: "",
		error: null,
		songInFlight: null,
		manifest: null,
	};
}

/** A start that has no such frame gives way to the usual one. */
export function setFrameRate(state: LightshowWizardState, frameRate: number): LightshowWizardState {
	const next = { ...state, frameRate };
	return hasValidStart(next) ? next : { ...next, startTcHms: CANONICAL_START_TC_HMS };
}

export function hasValidStart({ startTcHms, frameRate }: LightshowWizardState): boolean {
	return parseSmpteHmsToFrames(startTcHms, frameRate) !== null;
}

export function stepBeside({ step }: LightshowWizardState, distance: 1 | -1): Step | undefined {
	return STEPS[STEPS.indexOf(step) + distance];
}

export function computePlanFromState(state: LightshowWizardState): SlotPlan {
	const { project, startTcHms, frameRate, slotMinutesOverride } = state;
	const { songs } = project;
	return resolveLightshowSlotPlan(songs.length, { startTcHms, frameRate, slotMinutesOverride, songs });
}

export function canProceedFromStep(state: LightshowWizardState): boolean {
	switch (state.step) {
		case "slot":
			return true;
		case "tc":
			return hasValidStart(state);
		case "preview":
			return computePlanFromState(state).error === null;
		case "output":
			return state.outputDir !== "";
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

export function buildExportPayload(state: LightshowWizardState): LightshowExportPayload {
	const { project, outputDir, startTcHms, frameRate, slotMinutesOverride } = state;
	const { targetSampleRate, targetBitDepth } = state;
	const targetPeakDbfs = MIX_PARAMS_DEFAULT.peakDbfs;
	const timecode = { startTcHms, frameRate, slotMinutesOverride };
	return { project, outputDir, options: { ...timecode, targetSampleRate, targetBitDepth, targetPeakDbfs } };
}
