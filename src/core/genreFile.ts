import { clamp } from "./clamp.ts";
import { isRecord } from "./isRecord.ts";

type Range = [low: number, high: number];

interface FrequencyBand {
	strength: "weak" | "moderate" | "strong" | "dominant";
	dbRel1khz: Range;
}

/** How a genre usually sounds: its masters, the balance of its stems, its levels on stage. */
export interface GenreProfile {
	id: string;
	name: string;
	displayName: string;
	loudness: {
		integratedLufs: number;
		integratedLufsRange: Range;
		/** Null where no source gives one. */
		shortTermMaxLufs: number | null;
		truePeakDbtp: number;
		comment: string;
	};
	/** Levels in dB relative to the lead vocal. */
	stems: Record<string, Range>;
	frequencyProfile: {
		subBass: FrequencyBand;
		bass: FrequencyBand;
		lowMids: FrequencyBand;
		highMids: FrequencyBand;
		air: FrequencyBand;
		signature: string;
	};
	dynamics: {
		dr: number;
		drRange: Range;
		plr: number;
		plrRange: Range;
		psr: number;
		psrRange: Range;
		crest: number;
		character: string;
	};
	live: { fohAvgDbA: number; fohAvgDbARange: Range; fohPeakDbC: number; fohPeakDbCRange: Range };
	confidence: "high" | "medium" | "low_medium" | "low";
	/** The stems that lead the mix. */
	stars: string[];
	notes: string;
}

interface SoundLevelLimit {
	limit: number;
	unit: string;
	window: string;
	status: string;
	appliesTo: string;
}

export interface SoundLevelCompliance {
	din15905_5_germany?: SoundLevelLimit;
	who_global_2022?: SoundLevelLimit;
	warning?: string;
}

export interface GenreSource {
	id: string;
	title: string;
	url: string;
}

/** What the application ships as its genre data. */
export interface GenreFile {
	schemaVersion: string;
	genres: Record<string, Omit<GenreProfile, "id">>;
	compliance?: SoundLevelCompliance;
	sources?: GenreSource[];
}

/** Masters may be louder; a show needs headroom. */
export const LOUDNESS_TARGET_LIVE_MAX = -9;
export const LOUDNESS_TARGET_LIVE_MIN = -24;

const SCHEMA_VERSION = "1.0.0";
const REQUIRED = "name displayName loudness stems frequencyProfile dynamics live confidence".split(" ");
const CONFIDENCES: readonly unknown[] = ["high", "medium", "low_medium", "low"];
const STRENGTHS: readonly unknown[] = ["weak", "moderate", "strong", "dominant"];

/** What a show aims at for a genre with these finished masters. */
export function liveLoudnessTarget(integratedLufs: number): number {
	return clamp(integratedLufs, LOUDNESS_TARGET_LIVE_MIN, LOUDNESS_TARGET_LIVE_MAX);
}

/** Throws at the first fault: the library serves every genre or none. */
export function checkGenreFile(file: unknown): asserts file is GenreFile {
	const { schemaVersion, genres } = isRecord(file) ? file : {};
	if (schemaVersion !== SCHEMA_VERSION) {
		fail(
			`schemaVersion mismatch (file=${schemaVersion}, supported=${SCHEMA_VERSION}). ` +
				"Code- oder Datei-Update vergessen?",
		);
	}
	if (!isRecord(genres)) fail('"genres" fehlt oder ist kein Objekt');
	for (const [id, genre] of Object.entries(genres)) checkGenre(id, genre);
}

function checkGenre(id: string, genre: unknown): void {
	if (!isRecord(genre)) fail(`Genre "${id}" ist kein Objekt`);
	const missing = REQUIRED.find((field) => !Object.hasOwn(genre, field));
	if (missing) fail(`Genre "${id}" fehlt Pflichtfeld "${missing}"`);
	if (!CONFIDENCES.includes(genre.confidence)) {
		fail(`Genre "${id}" hat ungültige confidence "${genre.confidence}"`);
	}
	const section = (name: string) => {
		const value = genre[name];
		return isRecord(value) ? value : fail(`${id}.${name} ist kein Objekt`);
	};
	checkLoudness(`${id}.loudness`, section("loudness"));
	for (const [stem, range] of Object.entries(section("stems"))) checkRange(`${id}.stems.${stem}`, range);
	for (const [band, profile] of Object.entries(section("frequencyProfile"))) {
		if (band !== "signature" && isRecord(profile) && !STRENGTHS.includes(profile.strength)) {
			fail(`${id}.frequencyProfile.${band}.strength ungültig: "${profile.strength}"`);
		}
	}
	const { fohAvgDbA } = section("live");
	if (!isNumberWithin(fohAvgDbA, 60, 130)) fail(`${id}.live.fohAvgDbA außerhalb 60..130 dB(A): ${fohAvgDbA}`);
}

function checkLoudness(path: string, loudness: Record<string, unknown>): void {
	const { integratedLufs, integratedLufsRange, truePeakDbtp, shortTermMaxLufs } = loudness;
	if (!Number.isFinite(integratedLufs)) fail(`${path}.integratedLufs muss Number sein`);
	if (!isNumberWithin(integratedLufs, -30, 0)) {
		fail(`${path}.integratedLufs außerhalb sinnvoller Range (-30..0): ${integratedLufs}`);
	}
	checkRange(`${path}.integratedLufsRange`, integratedLufsRange);
	if (!Number.isFinite(truePeakDbtp)) fail(`${path}.truePeakDbtp muss Number sein`);
	if (shortTermMaxLufs !== null && !Number.isFinite(shortTermMaxLufs)) {
		fail(`${path}.shortTermMaxLufs muss Number oder null sein`);
	}
}

function checkRange(path: string, range: unknown): void {
	if (!Array.isArray(range) || range.length !== 2) fail(`${path} muss [low, high]-Array sein`);
	if (!range.every(Number.isFinite)) fail(`${path} enthält nicht-numerische Werte`);
	const [low, high] = range;
	if (low > high) fail(`${path} low > high (${low} > ${high})`);
}

export function isNumberWithin(value: unknown, low: number, high: number): value is number {
	return typeof value === "number" && value >= low && value <= high;
}

function fail(fault: string): never {
	throw new Error(`GenreProfiles: ${fault}`);
}
