import { expect, test } from "vitest";
import { projectOf, stemAnalysis, stemRow } from "../../../test/stemRows.ts";
import { createSongModel } from "../../core/project/songModel.ts";
import { buildMeterPlan, buildSessionAnalysisSummary, buildTempoPlan } from "./sessionAnalysisBuilder.ts";
import { analyzeSongDeep, type SongDeepRow } from "./songDeepAnalyzer.ts";

function analysisOf(...rows: Partial<SongDeepRow>[]) {
	const songs = rows.map((_, index) => createSongModel({ id: `song${index + 1}`, durationSeconds: 200 }));
	const analysis = analyzeSongDeep(projectOf(songs), stemAnalysis([]));
	return { ...analysis, songs: analysis.songs.map((song, index) => ({ ...song, ...rows[index] })) };
}

test.each([
	["6/8", 0.7, "audio_engine", "6/8", "audio_engine"],
	["6/8", 0.65, "audio_engine", "4/4", "below_confidence_gate:6/8@0.65<0.7"],
	["5/4", 0.95, "filename_pattern", "4/4", "non_standard_filtered:5/4"],
	["5/4", 1, "user", "5/4", "user"],
	["7/8", 0.8, "metadata", "7/8", "metadata"],
])("the set gets %s at %f from %s as %s", (sourceMeter, confidence, meterSource, meter, source) => {
	const { songMeters, timeSignaturePolicy } = buildMeterPlan(
		analysisOf({ meter: sourceMeter, meterConfidence: confidence, meterSource }),
	);
	expect(songMeters).toEqual([{ songId: "song1", meter, sourceMeter, confidence, source }]);
	expect(timeSignaturePolicy).toBe(meter === "4/4" ? "default_4_4" : "per_song_meter");
});

test("the tempo plan knows where each song starts and whether one tempo will do", () => {
	const timeline = { songs: [{ songId: "song2", startBeat: 0 }] };
	expect(buildTempoPlan(analysisOf({ bpm: 120 }, { bpm: 128 }), timeline)).toMatchObject({
		tempoPolicy: "per_song_bpm",
		projectDefaultBpm: 120,
		songBpms: [
			{ songId: "song1", bpm: 120, absoluteStartBeat: null },
			{ songId: "song2", bpm: 128, absoluteStartBeat: 0 },
		],
		warnings: ["bpm_fallback_present"],
	});
	expect(buildTempoPlan(analysisOf({ bpm: 120 }, { bpm: 120.0004 })).tempoPolicy).toBe("single_bpm");
	expect(buildTempoPlan(analysisOf())).toMatchObject({
		tempoPolicy: "unknown_default_120",
		projectDefaultBpm: 120,
	});
});

test("the summary counts what the reports show", () => {
	const songs = analysisOf(
		{ bpmConfidence: 0.8, key: "A minor", sectionsConfidence: 0.7, sectionsSource: "metadata" },
		{ bpmConfidence: 0.5, blockers: ["song_duration_unavailable"] },
	);
	const level = (peakDb: number | null, rmsDb: number | null) => ({
		loudness: { peakDb, rmsDb, truePeakDb: null, integratedLufs: null, source: "" },
	});
	const stems = [
		stemRow(level(-3, -18)),
		stemRow(level(-1, -21)),
		stemRow({ role: "bass", ...level(null, null) }),
	];
	const lanePlan = { reviewRequiredAssignments: [{}], overflowAssignments: [] };
	expect(buildSessionAnalysisSummary(songs, stemAnalysis(stems), lanePlan)).toMatchObject({
		songCount: 2,
		stemCount: 3,
		bpmConfidenceSummary: { high: 1, medium: 1, low: 0 },
		keySummary: { known: 1, unknown: 1 },
		sectionsSummary: { songsWithReliableSections: 1, songsWithFallbackOnly: 1 },
		loudnessSummary: { peakDbMax: -1, rmsDbAverage: -19.5, clippingStemCount: 0 },
		roleSummary: { drums: 2, bass: 1 },
		warnings: ["review_required_role_assignments_present"],
		blockers: ["song_blocker:song2"],
	});
});
