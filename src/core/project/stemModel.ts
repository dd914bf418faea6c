import { makeId } from "../ids.ts";
import { fillRecord, type RecordInput } from "../records.ts";
import { normalizeFileName } from "../text.ts";
import type { ConfidenceLevel } from "./projectModel.ts";

/** One imported audio file. Null means: not known. */
export interface StemModel {
	id: string;
	originalFileName: string;
	normalizedFileName: string;
	filePath: string;
	/** Hash of the path, not of the content. */
	fileHash: string;
	detectedRole: string;
	assignedStemSlot: string | null;
	songName: string | null;
	technicalRole: string | null;
	stemCategory: "song" | "technical";
	itemKind: "song_stem" | "technical_stem" | "review_required";
	/** The naming pattern that gave the song name. */
	detectedPattern: string | null;
	detectedSection: string | null;
	confidenceReason: string | null;
	knownSongId: string | null;
	knownSongMatchConfidence: string | null;
	knownSongAliasUsed: string | null;
	/** Seconds; the older name of `durationSeconds`. */
	duration: number;
	durationSeconds: number;
	durationBeats: number;
	sampleRate: number | null;
	bitDepth: number | null;
	channels: number | null;
	fileSizeBytes: number | null;
	readable: boolean;
	analysisStatus: string;
	analysisWarnings: string[];
	analysisErrors: string[];
	detectedBpm: number | null;
	bpmSource: string;
	detectedKey: string | null;
	keySource: string;
	peakDb: number | null;
	peakLinear: number | null;
	rmsDb: number | null;
	loudness: object | null;
	hasClipping: boolean | null;
	clippingSampleCount: number | null;
	leadingSilenceMs: number | null;
	trailingSilenceMs: number | null;
	hasLeadingSilence: boolean | null;
	hasTrailingSilence: boolean | null;
	startsAtZero: boolean | null;
	audioQuality: object | null;
	confidence: ConfidenceLevel;
	reviewStatus: string;
}

export function createStemModel(input: RecordInput<StemModel> = {}): StemModel {
	return fillRecord<StemModel>(
		{
			id: input.id ?? makeId("stem"),
			originalFileName: "",
			normalizedFileName: normalizeFileName(input.originalFileName),
			filePath: "",
			fileHash: "",
			detectedRole: "Misc",
			assignedStemSlot: null,
			songName: null,
			technicalRole: null,
			stemCategory: "song",
			itemKind: input.stemCategory === "technical" ? "technical_stem" : "song_stem",
			detectedPattern: null,
			detectedSection: null,
			confidenceReason: null,
			knownSongId: null,
			knownSongMatchConfidence: null,
			knownSongAliasUsed: null,
			duration: 0,
			durationSeconds: input.duration ?? 0,
			durationBeats: 0,
			sampleRate: null,
			bitDepth: null,
			channels: null,
			fileSizeBytes: null,
			readable: false,
			analysisStatus: "estimated",
			analysisWarnings: [],
			analysisErrors: [],
			detectedBpm: null,
			bpmSource: "unknown",
			detectedKey: null,
			keySource: "unknown",
			peakDb: null,
			peakLinear: null,
			rmsDb: null,
			loudness: null,
			hasClipping: null,
			clippingSampleCount: null,
			leadingSilenceMs: null,
			trailingSilenceMs: null,
			hasLeadingSilence: null,
			hasTrailingSilence: null,
			startsAtZero: null,
			audioQuality: null,
			confidence: "medium",
			reviewStatus: "needs_review",
		},
		input,
	);
}
