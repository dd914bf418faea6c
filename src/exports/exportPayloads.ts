import type { DeskProject } from "../planning/setlist/deskProject.ts";
import {
	CANONICAL_START_TC_HMS,
	SLOT_MINUTES_AUTO,
	SUPPORTED_FRAME_RATES,
} from "../writers/timecode/slotPlanner.ts";
import type { CuePointsOptions } from "./cuePoints/cuePointsRecords.ts";
import { DEFAULT_CUE_TYPE } from "./cuePoints/cueSheet.ts";
import type { LightshowOptions } from "./lightshow/lightshowRecords.ts";
import { MIX_PARAMS_DEFAULT } from "./mixRecords.ts";

/** What the page asks for. Numbers may come as text; an option that is missing has its default. */
interface ExportPayload<Options> {
	project: DeskProject;
	outputDir: string;
	options: { [Name in keyof Options]?: Options[Name] | string | null };
}

export type LightshowExportPayload = ExportPayload<Omit<LightshowOptions, "gigloomVersion">>;
export type CuePointsExportPayload = ExportPayload<
	Pick<CuePointsOptions, "sampleRate" | "bitDepth" | "ltcChannel" | "cueType" | "fade" | "format">
>;

type Prepared<Options> =
	| { ok: true; payload: { project: DeskProject; outputDir: string; options: Options } }
	| { ok: false; error: string };

export function prepareLightshowExportPayload(
	raw: Partial<LightshowExportPayload> | null,
	setFrameRate: number,
	gigloomVersion: string | null,
): Prepared<LightshowOptions> {
	const choice = raw?.options ?? {};
	const options = resolveExportOptions(
		{
			startTcHms: choice.startTcHms?.trim() ?? null,
			frameRate: numberOr(choice.frameRate, null),
			slotMinutesOverride: numberOr(choice.slotMinutesOverride, null),
			targetSampleRate: numberOr(choice.targetSampleRate, MIX_PARAMS_DEFAULT.sampleRate),
			targetBitDepth: numberOr(choice.targetBitDepth, MIX_PARAMS_DEFAULT.bitDepth),
			targetPeakDbfs: numberOr(choice.targetPeakDbfs, MIX_PARAMS_DEFAULT.peakDbfs),
			gigloomVersion,
		},
		{ startTcHms: CANONICAL_START_TC_HMS, frameRate: setFrameRate },
	);
	const { frameRate, slotMinutesOverride } = options;
	const isKnownSlot =
		slotMinutesOverride === null || SLOT_MINUTES_AUTO.some((minutes) => minutes === slotMinutesOverride);
	return prepare(
		raw,
		options,
		choice.startTcHms?.trim() === "" && "Payload.options.startTcHms required.",
		!SUPPORTED_FRAME_RATES.includes(frameRate) && `Unsupported frameRate ${choice.frameRate}.`,
		!isKnownSlot && `Unsupported slotMinutesOverride ${choice.slotMinutesOverride}.`,
	);
}

type TimecodeStart = Pick<LightshowOptions, "startTcHms" | "frameRate">;

/** What the user chose counts; all else is as in the set's timecode. */
export function resolveExportOptions(
	options: Omit<LightshowOptions, keyof TimecodeStart> & {
		[Name in keyof TimecodeStart]: TimecodeStart[Name] | null;
	},
	canonical: TimecodeStart,
): LightshowOptions {
	const { startTcHms, frameRate } = options;
	return {
		...options,
		startTcHms: startTcHms?.trim() ? startTcHms : canonical.startTcHms,
		frameRate: frameRate ?? canonical.frameRate,
	};
}

/** The cues have to meet the set's timecode, so that is no choice. */
export function prepareCuePointsExportPayload(
	raw: Partial<CuePointsExportPayload> | null,
	setFrameRate: number,
): Prepared<CuePointsOptions> {
	const { sampleRate, bitDepth, ltcChannel, cueType, fade, format } = raw?.options ?? {};
	return prepare(raw, {
		startTcHms: CANONICAL_START_TC_HMS,
		frameRate: setFrameRate,
		slotMinutesOverride: null,
		sampleRate: numberOr(sampleRate, MIX_PARAMS_DEFAULT.sampleRate),
		bitDepth: numberOr(bitDepth, MIX_PARAMS_DEFAULT.bitDepth),
		ltcChannel: ltcChannel === "left" ? "left" : "right",
		cueType: cueType?.trim() || DEFAULT_CUE_TYPE,
		fade: fade ?? "+",
		format: format === "tab" ? "tab" : "csv",
		stripeLtc: false,
	});
}

function numberOr<Fallback>(value: number | string | null | undefined, fallback: Fallback) {
	return value === null || value === undefined ? fallback : Number(value);
}

function prepare<Options>(
	raw: Partial<ExportPayload<unknown>> | null,
	options: Options,
	...objections: (string | false)[]
): Prepared<Options> {
	const { project, outputDir = "" } = raw ?? {};
	if (!raw) return { ok: false, error: "Payload missing." };
	if (!project) return { ok: false, error: "Payload.project required." };
	if (!project.songs?.length) return { ok: false, error: "Payload.project.songs is empty." };
	if (!outputDir.trim()) return { ok: false, error: "Payload.outputDir required." };
	const objection = objections.find(Boolean);
	if (objection) return { ok: false, error: objection };
	return { ok: true, payload: { project, outputDir: outputDir.trim(), options } };
}
