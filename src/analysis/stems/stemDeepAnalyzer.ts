import { nowIso } from "../../core/ids.ts";
import { roundTo } from "../../core/numbers.ts";
import type { ProjectModel } from "../../core/project/projectModel.ts";
import { FALLBACK_BPM, type SongModel, type StemAssignment } from "../../core/project/songModel.ts";
import { extOf, isPlayable, SET_AUDIO_EXTENSIONS } from "../../core/text.ts";
import { analyzeAudioMetadataBatchSync } from "../../import/audio/audioMetadata.ts";
import type { AudioMetadata } from "../../import/fileRecords.ts";
import { type StemAudioAnalysis, withResult } from "./engineResults.ts";
import { findCoveredMixes } from "./fullMix.ts";
import { classifyRole, type RoleDecision, STEM_ROLES, type StemRole } from "./stemRoles.ts";

/** What the build knows of every stem. Null means: not known. */
export interface StemDeepAnalysis {
	generatedAt: string;
	stemCount: number;
	stems: StemDeepRow[];
	/** Files that the set cannot play. */
	skippedStems: SkippedStem[];
	/** Once the engine's results are in the rows. */
	audioAnalysisVersion?: number;
}

export interface SkippedStem {
	stemId: string;
	songId: string;
	songName: string;
	fileName: string;
}

export interface StemDeepRow {
	stemId: string;
	songId: string;
	filePath: string;
	/** Below the project folder, once the stem is copied there. */
	relativePath: string | null;
	fileName: string;
	role: StemRole;
	roleConfidence: number;
	roleSource: RoleDecision["source"];
	roleWarnings: string[];
	groupTarget: string | null;
	laneTarget: string | null;
	laneAssignmentConfidence: number;
	durationSeconds: number | null;
	/** At the song's tempo, as far as it is known before the analysis. */
	durationBeats: number | null;
	bpmHint: number | null;
	keyHint: string | null;
	/** The tempo that the authoring application stored in the file. */
	metadataBpm: number | null;
	metadataBpmSource: string | null;
	/** Fader level; 0 is unity. */
	volumeDb: number;
	volumeDbSource: "auto" | "manual" | null;
	muted: boolean;
	/** A full mix that is muted because its song has the instruments in it. */
	coveredByStems: boolean;
	/** It is silent because other stems play the same, so nobody misses it. */
	isSpare: boolean;
	fileInfo: {
		sampleRate: number | null;
		channels: number | null;
		bitDepth: number | null;
		format: string;
		sizeBytes: number | null;
		isReadable: boolean;
	};
	loudness: {
		peakDb: number | null;
		rmsDb: number | null;
		truePeakDb: number | null;
		/** Measured by the engine. */
		integratedLufs: number | null;
		source: string;
	};
	silence: {
		leadingSilenceMs: number | null;
		trailingSilenceMs: number | null;
		firstAudioMs: number | null;
		lastAudioMs: number | null;
		thresholdDb: number;
	};
	sync: {
		startOffsetMs: number;
		estimatedDownbeatMs: number | null;
		needsWarp: boolean;
		warpConfidence: number;
		syncWarnings: string[];
	};
	quality: {
		hasClipping: boolean;
		clippingSampleCount: number;
		hasDigitalSilence: boolean;
		hasUnexpectedLength: boolean;
		lengthMismatchMs: number;
		isReadable: boolean;
		warnings: string[];
	};
	/** What the engine found in the file. */
	audioAnalysis?: StemAudioAnalysis;
}

interface SongStem extends RoleDecision {
	stem: StemAssignment;
	muted: boolean | null;
	file: AudioMetadata;
}

/**
 * Describes every stem of the project that is a WAV or AIFF file by now. Who has read the files already tells what was in them, by
 * stem id; a stem that is missing there is no part of the show.
 */
export function analyzeStemsDeep(
	project: ProjectModel,
	audioOfStems: ReadonlyMap<string, AudioMetadata> = readStems(project),
): StemDeepAnalysis {
	const stems: StemDeepRow[] = [];
	const skippedStems: SkippedStem[] = [];
	for (const song of project.setlist.songs) {
		const present = findPresentStems(song, audioOfStems);
		const playable = present.filter(({ file }) => SET_AUDIO_EXTENSIONS.includes(extOf(file.path)));
		const covered = findCoveredMixes(playable);
		for (const songStem of playable) {
			stems.push(withMeasurement(describeStem(song, songStem, covered.includes(songStem)), songStem.stem));
		}
		for (const songStem of present) {
			const { id: stemId, originalFileName: fileName } = songStem.stem;
			if (!playable.includes(songStem)) {
				skippedStems.push({ stemId, songId: song.id, songName: song.name, fileName });
			}
		}
	}
	return { generatedAt: nowIso(), stemCount: stems.length, stems, skippedStems };
}

/** Reads the files whole, on all cores. */
function readStems({ setlist }: ProjectModel): Map<string, AudioMetadata> {
	const stems = setlist.songs.flatMap(({ stemAssignments }) => stemAssignments);
	const files = analyzeAudioMetadataBatchSync(stems.map(({ filePath }) => filePath));
	return new Map(files.map((file, index) => [stems[index]?.id ?? "", file]));
}

function findPresentStems(song: SongModel, audioOfStems: ReadonlyMap<string, AudioMetadata>): SongStem[] {
	const isOnlyStem = countAudioStems(song) === 1;
	return song.stemAssignments.flatMap((stem) => {
		const file = audioOfStems.get(stem.id);
		return file ? [{ stem, muted: stem.muted, file, ...classifyRole(stem, song, isOnlyStem) }] : [];
	});
}

export function countAudioStems({ stemAssignments }: Pick<SongModel, "stemAssignments">): number {
	return stemAssignments.filter(({ filePath }) => isPlayable(extOf(filePath))).length;
}

function describeStem(song: SongModel, songStem: SongStem, coveredByStems: boolean): StemDeepRow {
	const { stem, file, role, confidence, source } = songStem;
	const { group } = STEM_ROLES[role];
	const { durationSeconds, readable } = file;
	const { peakDb = null, rmsDb = null, hasClipping = false, clippingSampleCount = 0 } = file.audioQuality;
	const { leadingSilenceMs = null, trailingSilenceMs = null } = file.audioQuality;
	const roleWarnings = role === "misc" ? ["review_required_unknown_role"] : [];
	const bpm = song.bpm || file.bpmHint?.bpm || FALLBACK_BPM;
	return {
		stemId: stem.id,
		songId: song.id,
		filePath: stem.filePath,
		relativePath: null,
		fileName: stem.originalFileName,
		role,
		roleConfidence: confidence,
		roleSource: source,
		roleWarnings,
		groupTarget: group?.name ?? null,
		laneTarget: group?.lanes[0] ?? null,
		laneAssignmentConfidence: group ? confidence : 0.1,
		durationSeconds,
		durationBeats: computeDurationBeats(durationSeconds, bpm),
		bpmHint: stem.bpmHint || file.bpmHint?.bpm || null,
		keyHint: stem.keyHint?.trim() || file.keyHint?.key || null,
		metadataBpm: file.embeddedTempo?.bpm ?? null,
		metadataBpmSource: file.embeddedTempo?.source ?? null,
		volumeDb: stem.volumeDb,
		volumeDbSource: stem.volumeDbSource ?? null,
		muted: stem.muted ?? coveredByStems,
		coveredByStems,
		isSpare: coveredByStems || stem.isSpare === true,
		fileInfo: {
			sampleRate: file.sampleRate,
			channels: file.channels,
			bitDepth: file.bitDepth,
			format: file.format,
			sizeBytes: file.fileSizeBytes,
			isReadable: readable,
		},
		loudness: {
			peakDb,
			rmsDb,
			truePeakDb: null,
			integratedLufs: null,
			source: peakDb === null && rmsDb === null ? "unavailable" : "computed_basic",
		},
		silence: {
			leadingSilenceMs,
			trailingSilenceMs,
			firstAudioMs: leadingSilenceMs,
			lastAudioMs: lastAudioMs(durationSeconds, trailingSilenceMs),
			thresholdDb: -60,
		},
		sync: {
			startOffsetMs: leadingSilenceMs ?? 0,
			estimatedDownbeatMs: null,
			needsWarp: false,
			warpConfidence: 0,
			syncWarnings: [],
		},
		quality: {
			hasClipping,
			clippingSampleCount,
			hasDigitalSilence: !durationSeconds,
			hasUnexpectedLength: false,
			lengthMismatchMs: 0,
			isReadable: readable,
			warnings: [...roleWarnings, ...file.warnings],
		},
	};
}

function computeDurationBeats(durationSeconds: number | null, bpm: number): number | null {
	return durationSeconds ? roundTo(3, (durationSeconds * bpm) / 60) : null;
}

/** The file may have become longer or shorter since it was measured. */
function withMeasurement(row: StemDeepRow, { measured }: StemAssignment): StemDeepRow {
	const durationSeconds = row.durationSeconds ?? measured?.durationSeconds;
	return measured ? withResult(row, { ...measured, durationSeconds }) : row;
}

function lastAudioMs(durationSeconds: number | null, trailingSilenceMs: number | null): number | null {
	if (durationSeconds === null || trailingSilenceMs === null) return null;
	return Math.max(0, Math.round(durationSeconds * 1000) - trailingSilenceMs);
}
