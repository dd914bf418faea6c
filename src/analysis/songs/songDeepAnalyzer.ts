import { groupBy } from "../../core/groupBy.ts";
import { nowIso } from "../../core/ids.ts";
import { roundTo } from "../../core/numbers.ts";
import type { ProjectModel } from "../../core/project/projectModel.ts";
import {
	type AbleSetOptions,
	type HeardClick,
	NO_HEARD_CLICK,
	type SongModel,
} from "../../core/project/songModel.ts";
import type { SectionFlagMap } from "../../core/sections/sectionFlags.ts";
import { normalizeDetectedSections } from "../../core/sections/sectionGuard.ts";
import type { StemDeepAnalysis, StemDeepRow } from "../stems/stemDeepAnalyzer.ts";
import { STEM_ROLES, type StemRole } from "../stems/stemRoles.ts";
import { isReferenceRole, orderStemsByTempoRelevance } from "../stems/stemTempoOrder.ts";
import { aggregateSong, aggregateSongLoudness, type SongAnalysisVerdict } from "./audioResultAggregator.ts";
import { getKey, type KeyDecision } from "./songKey.ts";
import { lengthOfSong } from "./songLength.ts";
import { getMeter, type MeterDecision } from "./songMeter.ts";
import { getSongSections, type SectionsDecision } from "./songSections.ts";
import { getBpm, type TempoDecision } from "./songTempo.ts";

/** What the build decided about every song, and why: each decision names its source and its doubts. */
export interface SongDeepAnalysis {
	generatedAt: string;
	songCount: number;
	/** In setlist order. */
	songs: SongDeepRow[];
}

export interface SongDeepRow extends TempoDecision, KeyDecision, MeterDecision, SectionsDecision {
	songId: string;
	title: string;
	artist: string | null;
	/** From 1. */
	orderIndex: number;
	/** Null takes the project's gap. */
	gapBarsBefore: number | null;
	countInBars: number;
	clickOn: boolean;
	heardClick: HeardClick;
	hasSectionCues: boolean;
	ableSet: AbleSetOptions;
	sectionLoops: SectionFlagMap<number>;
	sectionPause: SectionFlagMap<boolean>;
	sectionLoopFull: SectionFlagMap<boolean>;
	sectionQuickJump: SectionFlagMap<boolean>;
	sourceFiles: Pick<StemDeepRow, "stemId" | "filePath" | "relativePath" | "role">[];
	primaryTimingSource: TimingSource | null;
	durationSeconds: number;
	durationBeats: number;
	loudness: {
		/** Of the loudest stem. */
		peakDb: number | null;
		truePeakDb: number | null;
		/** Of the quietest stem. */
		rmsDb: number | null;
		/** Of all music together. */
		integratedLufs: number | null;
		loudnessRangeLra: number | null;
		source: "computed_basic" | "unavailable";
	};
	silence: StemDeepRow["silence"];
	analysisConfidence: number;
	warnings: string[];
	blockers: string[];
}

export interface TimingSource {
	stemId: string;
	role: StemRole;
	filePath: string;
	reason: "best_length_reference";
}

export function analyzeSongDeep(project: ProjectModel, stemDeepAnalysis: StemDeepAnalysis): SongDeepAnalysis {
	const rowsOfSongs = groupBy(stemDeepAnalysis.stems, ({ songId }) => songId);
	const songs = project.setlist.songs.map((song, index) =>
		analyzeSong(song, index + 1, rowsOfSongs.get(song.id) ?? []),
	);
	return { generatedAt: nowIso(), songCount: songs.length, songs };
}

function analyzeSong(song: SongModel, orderIndex: number, rows: readonly StemDeepRow[]): SongDeepRow {
	// The window has counted those muted stems that somebody plays on stage.
	const sounding = rows.filter(({ muted }) => !muted);
	const durationSeconds = Math.max(song.durationSeconds, lengthOfSong(sounding));
	const hasLength = durationSeconds > 0;
	const heard = weighResults(song, rows);
	const tempo = getBpm(song, rows, heard);
	const meter = getMeter(song, rows, tempo.bpm);
	const durationBeats = roundTo(3, (durationSeconds * tempo.bpm) / 60);
	const songSections = song.sections.length > 0 ? song.sections : normalizeDetectedSections(heard.sections);
	const sections = getSongSections(
		{ sections: songSections, timeSignature: meter.meter, changingClick: song.changingClick },
		durationBeats,
		tempo.bpm,
	);
	return {
		songId: song.id,
		title: song.name,
		artist: song.artist || null,
		orderIndex,
		gapBarsBefore: song.placementGapBars ?? null,
		clickOn: song.click?.enabled !== false,
		heardClick: song.heardClick ?? NO_HEARD_CLICK,
		hasSectionCues: Object.values(song.sectionCues ?? {}).some(Boolean),
		countInBars: Math.max(0, Number(song.click?.countIn) || 0),
		ableSet: { ...song.ableSet },
		sectionLoops: { ...song.sectionLoops },
		sectionPause: { ...song.sectionPause },
		sectionLoopFull: { ...song.sectionLoopFull },
		sectionQuickJump: { ...song.sectionQuickJump },
		sourceFiles: rows.map(({ stemId, filePath, relativePath, role }) => ({
			stemId,
			filePath,
			relativePath,
			role,
		})),
		primaryTimingSource: pickPrimaryTimingSource(rows),
		durationSeconds,
		durationBeats,
		...tempo,
		...getKey(song, rows, heard),
		...meter,
		loudness: loudnessOf(song, rows),
		silence: {
			leadingSilenceMs: lowest(rows.map(({ silence }) => silence.leadingSilenceMs)),
			trailingSilenceMs: highest(rows.map(({ silence }) => silence.trailingSilenceMs)),
			firstAudioMs: null,
			lastAudioMs: hasLength ? Math.round(durationSeconds * 1000) : null,
			thresholdDb: -60,
		},
		...sections,
		analysisConfidence: hasLength ? 0.65 : 0.2,
		warnings: [
			...(hasLength ? [] : ["duration_missing_or_unreadable"]),
			...sections.sectionsWarnings,
			...tempo.bpmWarnings,
		],
		blockers: hasLength ? [] : ["song_duration_unavailable"],
	};
}

/** What the stems say of a song that lacks something, weighed as the page weighs it. */
function weighResults(
	{ stemAssignments }: Pick<SongModel, "stemAssignments">,
	rows: readonly StemDeepRow[],
): SongAnalysisVerdict {
	const slots = new Map(stemAssignments.map(({ id, assignedStemSlot }) => [id, assignedStemSlot]));
	const results = orderStemsByTempoRelevance(rows).flatMap(({ stemId, role, audioAnalysis }) => {
		if (!audioAnalysis || role === "cue" || role === "ltc") return [];
		return [{ ...audioAnalysis, role: role === "click" ? role : (slots.get(stemId) ?? role) }];
	});
	return aggregateSong(results, { tempoFusion: true });
}

function pickPrimaryTimingSource(rows: readonly StemDeepRow[]): TimingSource | null {
	const [best] = rows
		.filter(({ durationSeconds }) => durationSeconds)
		.toSorted(
			(a, b) =>
				STEM_ROLES[b.role].lengthTrust - STEM_ROLES[a.role].lengthTrust ||
				(b.durationSeconds ?? 0) - (a.durationSeconds ?? 0),
		);
	if (!best) return null;
	const { stemId, role, filePath } = best;
	return { stemId, role, filePath, reason: "best_length_reference" };
}

function loudnessOf(song: SongModel, rows: readonly StemDeepRow[]): SongDeepRow["loudness"] {
	const music = rows
		.filter(({ role, coveredByStems }) => !isReferenceRole(role) && !coveredByStems)
		.map(({ loudness, audioAnalysis }) => ({ ...audioAnalysis, integratedLufs: loudness.integratedLufs }));
	return {
		peakDb: highest(rows.map(({ loudness }) => loudness.peakDb)),
		truePeakDb: null,
		rmsDb: lowest(rows.map(({ loudness }) => loudness.rmsDb)),
		integratedLufs: song.integratedLufs ?? aggregateSongLoudness(music).integratedLufs,
		loudnessRangeLra: null,
		source: rows.length > 0 ? "computed_basic" : "unavailable",
	};
}

/** Null where nothing is known. */
export function highest(values: readonly (number | null)[]): number | null {
	const known = values.filter((value) => value !== null);
	return known.length > 0 ? Math.max(...known) : null;
}

function lowest(values: readonly (number | null)[]): number | null {
	const known = values.filter((value) => value !== null);
	return known.length > 0 ? Math.min(...known) : null;
}
