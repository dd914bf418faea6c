import { LOUDNESS_TARGET_LIVE_MAX, LOUDNESS_TARGET_LIVE_MIN } from "./genreFile.ts";
import { isRecord } from "./isRecord.ts";
import { roundTo } from "./numbers.ts";

const THEMES = ["dark", "light"] as const;
const ABLETON_VERSIONS = ["Live 11", "Live 12"] as const;
const SAMPLE_RATES = ["44100", "48000", "96000"] as const;
const BIT_DEPTHS = ["16", "24", "32"] as const;
const LTC_FRAME_RATES = [24, 25, 30] as const;
const LONGEST_SONG_GAP_BARS = 128;

/** Settings of the application, the same for every project. */
export interface AppSettings {
	schemaVersion: 1;
	/** Null: the new-project dialog asks each time. */
	defaultProjectLocation: string | null;
	theme: (typeof THEMES)[number];
	autoCheckUpdates: boolean;
	onboardingCompleted: boolean;
	abletonVersion: (typeof ABLETON_VERSIONS)[number];
	sampleRate: (typeof SAMPLE_RATES)[number];
	bitDepth: (typeof BIT_DEPTHS)[number];
	songGapBars: number;
	ltcFps: (typeof LTC_FRAME_RATES)[number];
	autoMixStems: boolean;
	deepSections: boolean;
	tempoFusion: boolean;
	loudnessNormalize: boolean;
	loudnessTargetLufs: number;
	/** Null: no genre, the loudness target is set by hand. */
	selectedGenreId: string | null;
}

export const DEFAULT_SETTINGS: Readonly<AppSettings> = {
	schemaVersion: 1,
	defaultProjectLocation: null,
	theme: "dark",
	autoCheckUpdates: true,
	onboardingCompleted: false,
	abletonVersion: "Live 12",
	sampleRate: "48000",
	bitDepth: "24",
	songGapBars: 16,
	ltcFps: 30,
	autoMixStems: true,
	deepSections: false,
	tempoFusion: true,
	loudnessNormalize: false,
	loudnessTargetLufs: -18,
	selectedGenreId: null,
};

/** Settings with a code for every value that had to be replaced by its default. */
export interface CheckedSettings {
	settings: AppSettings;
	warnings: string[];
}

interface SettingsField {
	type: string;
	values?: readonly (string | number | null)[];
	min?: number;
	max?: number;
}

export interface SettingsSchema {
	schemaVersion: 1;
	defaults: AppSettings;
	fields: Record<Exclude<keyof AppSettings, "schemaVersion">, SettingsField>;
}

/** What the settings dialog builds its choices from. */
export const SETTINGS_FIELDS: SettingsSchema["fields"] = {
	defaultProjectLocation: { type: "string|null" },
	theme: { type: "enum", values: THEMES },
	autoCheckUpdates: { type: "boolean" },
	onboardingCompleted: { type: "boolean" },
	abletonVersion: { type: "enum", values: ABLETON_VERSIONS },
	sampleRate: { type: "enum", values: SAMPLE_RATES },
	bitDepth: { type: "enum", values: BIT_DEPTHS },
	songGapBars: { type: "int", min: 0, max: LONGEST_SONG_GAP_BARS },
	ltcFps: { type: "enum", values: LTC_FRAME_RATES },
	autoMixStems: { type: "boolean" },
	deepSections: { type: "boolean" },
	tempoFusion: { type: "boolean" },
	loudnessNormalize: { type: "boolean" },
	loudnessTargetLufs: { type: "number", min: LOUDNESS_TARGET_LIVE_MIN, max: LOUDNESS_TARGET_LIVE_MAX },
	selectedGenreId: {
		type: "enum|null",
		values: ["pop", "rock", "edm", "hiphop", "singerSongwriter", "soulRnb", "funk", "worship", null],
	},
};

export function defaultsWith(...warnings: string[]): CheckedSettings {
	return { settings: { ...DEFAULT_SETTINGS }, warnings };
}

/** Complete settings from any value. A field that is missing gets its default, an invalid one a warning too. */
export function checkSettings(
	input: unknown,
	isKnownGenre: (id: unknown) => id is string | null,
): CheckedSettings {
	if (!isRecord(input)) return defaultsWith("input_not_object");
	const warnings: string[] = [];
	const take = <Name extends keyof AppSettings>(
		name: Name,
		read: (value: unknown) => AppSettings[Name] | undefined,
	): AppSettings[Name] => {
		if (input[name] === undefined) return DEFAULT_SETTINGS[name];
		const value = read(input[name]);
		if (value === undefined) warnings.push(`${name}_invalid`);
		return value ?? DEFAULT_SETTINGS[name];
	};
	const settings: AppSettings = {
		schemaVersion: 1,
		defaultProjectLocation: take("defaultProjectLocation", (value) =>
			value === null || typeof value === "string" ? value : undefined,
		),
		theme: take("theme", (value) => oneOf(THEMES, value)),
		autoCheckUpdates: input.autoCheckUpdates !== false,
		onboardingCompleted: input.onboardingCompleted === true,
		abletonVersion: take("abletonVersion", (value) =>
			oneOf(ABLETON_VERSIONS, value === "Live 12 Suite" ? "Live 12" : value),
		),
		sampleRate: take("sampleRate", (value) => oneOf(SAMPLE_RATES, String(value))),
		bitDepth: take("bitDepth", (value) => oneOf(BIT_DEPTHS, String(value))),
		songGapBars: take("songGapBars", (value) => roundedWithin(value, 0, LONGEST_SONG_GAP_BARS, 0)),
		ltcFps: take("ltcFps", (value) => oneOf(LTC_FRAME_RATES, numberOf(value))),
		autoMixStems: input.autoMixStems !== false,
		deepSections: input.deepSections === true,
		tempoFusion: input.tempoFusion !== false,
		loudnessNormalize: input.loudnessNormalize === true,
		loudnessTargetLufs: take("loudnessTargetLufs", (value) =>
			roundedWithin(value, LOUDNESS_TARGET_LIVE_MIN, LOUDNESS_TARGET_LIVE_MAX, 1),
		),
		selectedGenreId: take("selectedGenreId", (value) => (isKnownGenre(value) ? value : undefined)),
	};
	return { settings, warnings };
}

function oneOf<Choice>(choices: readonly Choice[], value: unknown): Choice | undefined {
	return choices.find((choice) => choice === value);
}

/** Dialogs send numbers as text. */
function numberOf(value: unknown): number {
	return typeof value === "number" || (typeof value === "string" && value.trim())
		? Number(value)
		: Number.NaN;
}

function roundedWithin(value: unknown, min: number, max: number, decimals: number): number | undefined {
	const number = numberOf(value);
	return number >= min && number <= max ? roundTo(decimals, number) : undefined;
}
