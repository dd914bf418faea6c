import { roundTo } from "../../core/numbers.ts";
import type { StemDeepAnalysis } from "../stems/stemDeepAnalyzer.ts";
import { highest, type SongDeepAnalysis, type SongDeepRow } from "./songDeepAnalyzer.ts";
import { CHOSEN_METER_SOURCES, DETECTABLE_METERS } from "./songMeter.ts";

/** The whole setlist at a glance, for reports. */
export interface SessionAnalysisSummary {
	songCount: number;
	stemCount: number;
	readableStemCount: number;
	unreadableStemCount: number;
	projectBpmPolicy: "single_bpm" | "per_song_bpm" | "unknown_default";
	defaultBpm: number;
	bpmConfidenceSummary: { high: number; medium: number; low: number };
	projectMeterPolicy: "default_4_4";
	defaultMeter: "4/4";
	keySummary: { known: number; unknown: number };
	sectionsSummary: { songsWithReliableSections: number; songsWithFallbackOnly: number };
	loudnessSummary: { peakDbMax: number | null; rmsDbAverage: number | null; clippingStemCount: number };
	/** How many stems there are of each role. */
	roleSummary: Record<string, number>;
	warnings: string[];
	blockers: string[];
}

/** The meter that each song gets in the set. */
export interface MeterPlan {
	timeSignaturePolicy: "per_song_meter" | "default_4_4";
	defaultMeter: "4/4";
	meterDefaultedToFourFour: boolean;
	insertedProjectTimeSignatureCount: number;
	songMeters: SongMeterEntry[];
	warnings: string[];
}

export interface SongMeterEntry {
	songId: string;
	meter: string;
	/** What the analysis says; `source` tells why the set gets another one. */
	sourceMeter: string;
	confidence: number;
	source: string;
}

export interface TempoPlan {
	tempoPolicy: "single_bpm" | "per_song_bpm" | "unknown_default_120";
	projectDefaultBpm: number;
	removedReferenceTempoAutomationEventCount: number;
	insertedTempoAutomationEventCount: number;
	songBpms: SongBpmEntry[];
	warnings: string[];
}

export interface SongBpmEntry {
	songId: string;
	bpm: number;
	confidence: number;
	source: string;
	/** Of the song's start marker, before its count-in; null for a song that is not on the timeline. */
	absoluteStartBeat: number | null;
}

const LOWEST_METER_CONFIDENCE = 0.7;

export function buildSessionAnalysisSummary(
	{ songs }: SongDeepAnalysis,
	{ stems }: StemDeepAnalysis,
	lanePlan: { reviewRequiredAssignments: readonly unknown[]; overflowAssignments: readonly unknown[] },
): SessionAnalysisSummary {
	const songsWith = (test: (song: SongDeepRow) => boolean) => songs.filter(test).length;
	const readableStemCount = stems.filter(({ fileInfo }) => fileInfo.isReadable).length;
	const known = songsWith(({ key }) => key !== "unknown");
	const levels = stems.map(({ loudness }) => loudness.rmsDb).filter((level) => level !== null);
	const roleSummary: Record<string, number> = {};
	for (const { role } of stems) roleSummary[role] = (roleSummary[role] ?? 0) + 1;
	const warnings: string[] = [];
	if (lanePlan.reviewRequiredAssignments.length > 0) {
		warnings.push("review_required_role_assignments_present");
	}
	if (lanePlan.overflowAssignments.length > 0) warnings.push("lane_overflow_detected");
	const { policy, defaultBpm } = tempoPolicy(songs);
	return {
		songCount: songs.length,
		stemCount: stems.length,
		readableStemCount,
		unreadableStemCount: stems.length - readableStemCount,
		projectBpmPolicy: policy ?? "unknown_default",
		defaultBpm,
		bpmConfidenceSummary: {
			high: songsWith(({ bpmConfidence }) => bpmConfidence >= 0.8),
			medium: songsWith(({ bpmConfidence }) => bpmConfidence >= 0.5 && bpmConfidence < 0.8),
			low: songsWith(({ bpmConfidence }) => bpmConfidence < 0.5),
		},
		projectMeterPolicy: "default_4_4",
		defaultMeter: "4/4",
		keySummary: { known, unknown: songs.length - known },
		sectionsSummary: {
			songsWithReliableSections: songsWith(({ sectionsConfidence }) => sectionsConfidence >= 0.7),
			songsWithFallbackOnly: songsWith(({ sectionsSource }) => sectionsSource.includes("fallback")),
		},
		loudnessSummary: {
			peakDbMax: highest(stems.map(({ loudness }) => loudness.peakDb)),
			rmsDbAverage:
				levels.length > 0 ? roundTo(3, levels.reduce((sum, level) => sum + level) / levels.length) : null,
			clippingStemCount: stems.filter(({ quality }) => quality.hasClipping).length,
		},
		roleSummary,
		warnings,
		blockers: songs
			.filter(({ blockers }) => blockers.length > 0)
			.map(({ songId }) => `song_blocker:${songId}`),
	};
}

export function buildMeterPlan({ songs }: SongDeepAnalysis): MeterPlan {
	const songMeters = songs.map(planMeter);
	const isFourFour = songMeters.every(({ meter }) => meter === "4/4");
	return {
		timeSignaturePolicy: isFourFour ? "default_4_4" : "per_song_meter",
		defaultMeter: "4/4",
		meterDefaultedToFourFour: isFourFour,
		insertedProjectTimeSignatureCount: 1,
		songMeters,
		warnings: songs.some(({ meterSource }) => meterSource === "default_4_4")
			? ["meter_defaulted_to_4_4"]
			: [],
	};
}

function planMeter({ songId, meter, meterConfidence, meterSource }: SongDeepRow): SongMeterEntry {
	const entry = { songId, meter, sourceMeter: meter, confidence: meterConfidence, source: meterSource };
	if (meter === "4/4" || CHOSEN_METER_SOURCES.includes(meterSource)) return entry;
	if (!DETECTABLE_METERS.includes(meter)) {
		return { ...entry, meter: "4/4", source: `non_standard_filtered:${meter}` };
	}
	if (meterConfidence < LOWEST_METER_CONFIDENCE) {
		const reason = `${meter}@${meterConfidence.toFixed(2)}<${LOWEST_METER_CONFIDENCE}`;
		return { ...entry, meter: "4/4", source: `below_confidence_gate:${reason}` };
	}
	return entry;
}

export function buildTempoPlan(
	{ songs }: SongDeepAnalysis,
	timelinePlan?: { songs: readonly { songId: string; startBeat: number }[] },
): TempoPlan {
	const { policy, defaultBpm } = tempoPolicy(songs);
	const startBeats = new Map(
		timelinePlan?.songs.map(({ songId, startBeat }) => [songId, startBeat] as const),
	);
	return {
		tempoPolicy: policy ?? "unknown_default_120",
		projectDefaultBpm: defaultBpm,
		removedReferenceTempoAutomationEventCount: 0,
		insertedTempoAutomationEventCount: 0,
		songBpms: songs.map(({ songId, bpm, bpmConfidence, bpmSource }) => ({
			songId,
			bpm,
			confidence: bpmConfidence,
			source: bpmSource,
			absoluteStartBeat: startBeats.get(songId) ?? null,
		})),
		warnings: songs.some(({ bpmSource }) => bpmSource.includes("fallback")) ? ["bpm_fallback_present"] : [],
	};
}

/** The first song's tempo is the set's; null where there is no song. */
function tempoPolicy(songs: readonly SongDeepRow[]) {
	const [defaultBpm = 120, ...others] = new Set(songs.map(({ bpm }) => roundTo(3, bpm)));
	const policy = others.length > 0 ? ("per_song_bpm" as const) : ("single_bpm" as const);
	return { policy: songs.length > 0 ? policy : null, defaultBpm };
}
