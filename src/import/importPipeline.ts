import { groupBy } from "../core/groupBy.ts";
import { detectBpmFromText, detectKeyFromText } from "../core/nameHints.ts";
import type { KnownSong } from "../core/project/projectModel.ts";
import { createStemModel, type StemModel } from "../core/project/stemModel.ts";
import type { RecordInput } from "../core/records.ts";
import { extOf, hashString, isAudioFile, SET_AUDIO_EXTENSIONS } from "../core/text.ts";
import type { AudioMetadata, HeaderMetadata } from "./fileRecords.ts";
import { NO_ROLE_NAMED } from "./roles/stemRoleClassifier.ts";
import { createKnownSongsIndex, type KnownSongEntry, matchKnownSong } from "./songs/knownSongsMatcher.ts";
import { holdsClick, readWords } from "./songs/nameWords.ts";
import { type NamedStem, settleRoles } from "./songs/rolesInSong.ts";
import { type ArrangementDescription, inferSongArrangementType } from "./songs/songArrangement.ts";
import {
	buildSongGroupKey,
	detectSongs,
	type SongInfo,
	TECHNICAL_SONG,
	UNKNOWN_SONG,
} from "./songs/songDetector.ts";
import { fileNameOf, folderOf, type ImportedArchive } from "./songs/songFolders.ts";
import { type GroupHint, stage0MergeGroups } from "./songs/songGrouping.ts";
import { inListedOrder } from "./songs/songOrder.ts";

export interface ImportedStem extends NamedStem, ArrangementDescription {
	songName: string;
	songGroupKey: string;
	/** The song name before its spelling was merged with another. */
	originalParsedSongName?: string;
}

export interface SongGroup {
	/** The normalised title. Songs of two folders may share it. */
	songName: string;
	/** What users read and export. */
	title: string;
	stems: ImportedStem[];
	confidence: "green" | "yellow";
	hints: GroupHint[];
}

export interface ImportResult {
	status: "mapped";
	/** In the order in which a file browser shows them; technical files without a song come last. */
	songs: SongGroup[];
	songCandidateCount: number;
	technicalFileCount: number;
	arrangementBySong: Map<string, ArrangementDescription>;
	stems: ImportedStem[];
	warnings: string[];
	errors: string[];
}

export interface ImportOptions {
	knownSongs?: readonly KnownSong[];
	/** Extracted archives among the paths: their top-level files take the archive's name. */
	archives?: readonly ImportedArchive[];
}

/** Turns audio files into songs, by their paths and header facts alone. */
export function runImportPipeline(
	filePaths: readonly string[] = [],
	metadataByPath: ReadonlyMap<string, HeaderMetadata | AudioMetadata> = new Map(),
	{ knownSongs, archives }: ImportOptions = {},
): ImportResult {
	const paths = inListedOrder(filePaths.filter(isStemFile), archives);
	const knownIndex = createKnownSongsIndex(knownSongs);
	const sizeOf = (path: string) => metadataByPath.get(path)?.fileSizeBytes ?? 0;
	// A browser calls a second download "Home Playback (1)". Of another size, that is a song of its own.
	const originalOf = (path: string) => {
		const original = path.replace(/ ?\(\d\)(?=\.\w+$)/, "");
		return sizeOf(path) > 0 && sizeOf(original) === sizeOf(path) ? original : path;
	};
	const recordings = [...groupBy(paths, (path) => recordingOf(originalOf(path))).values()];
	const files = recordings.map((copies) => {
		const [path = ""] = copies;
		const seconds = Math.max(...copies.map((copy) => metadataByPath.get(copy)?.durationSeconds ?? 0));
		return { path: originalOf(path), seconds, bytes: sizeOf(path) };
	});
	const named = detectSongs(files, archives).flatMap((info, index) =>
		(recordings[index] ?? []).map((path) => nameStem(path, info, metadataByPath.get(path) ?? {}, knownIndex)),
	);

	// Each set of a show may have its own "Intro".
	const placeOf = ({ stem, folder, version }: (typeof named)[number]) =>
		stem.songName === TECHNICAL_SONG ? TECHNICAL_SONG : [stem.songName, folder, version].join("\n");
	const groups = [...groupBy(named, placeOf).values()].flatMap((members) => {
		const stems = members.map(({ stem }) => stem);
		const [first] = members;
		return first
			? { ...first, name: first.stem.songName ?? "", restsOnLength: areNameless(stems), stems }
			: [];
	});
	const songs = stage0MergeGroups(groups.filter(({ name }) => name !== TECHNICAL_SONG)).map(describeSong);
	const technical = groups.find(({ name }) => name === TECHNICAL_SONG);
	if (technical) {
		songs.push(describeSong({ ...technical, songName: TECHNICAL_SONG, confidence: "green", hints: [] }));
	}
	return summarize(songs);
}

/** "Home/Track 1" and "Home/Track 2" */
function areNameless(stems: readonly StemModel[]): boolean {
	const music = stems.filter(isMusic);
	const isNameless = ({ detectedPattern, confidenceReason }: StemModel) =>
		detectedPattern === "parent_folder" && confidenceReason === NO_ROLE_NAMED;
	return music.length > 1 && music.every(isNameless);
}

function isMusic({ stemCategory }: StemModel): boolean {
	return stemCategory !== "technical";
}

function summarize(songs: SongGroup[]): ImportResult {
	const stems = songs.flatMap((song) => song.stems);
	return {
		status: "mapped",
		songs,
		songCandidateCount: songs.filter((song) => song.songName !== TECHNICAL_SONG && song.stems.some(isMusic))
			.length,
		technicalFileCount: stems.filter((stem) => !isMusic(stem)).length,
		arrangementBySong: new Map(songs.map((song) => [song.songName, inferSongArrangementType(song.stems)])),
		stems,
		warnings: stems
			.filter((stem) => stem.reviewStatus === "needs_review")
			.map((stem) => `Review needed: ${stem.originalFileName}`),
		errors: [],
	};
}

/**
 * MIDI files hold notes but no sound. And macOS puts a companion ("._Drums.wav") beside every file on foreign
 * disks and in archives.
 */
function isStemFile(path: string): boolean {
	return (
		isAudioFile(path) && !/\.midi?$/i.test(path) && !/(?:^|[\\/])(?:\._[^\\/]*|__MACOSX[\\/].*)$/.test(path)
	);
}

/** "Home.wav", "Home.mp3" and "Home (mit Klick).wav" are one to those who read names. */
function recordingOf(path: string): string {
	const { text, facts } = readWords(fileNameOf(path));
	// "It's Over" and "Its Over" are two songs.
	const name = text.toLowerCase().replace(/[^\p{L}\p{M}\p{N}'’!?]/gu, "");
	const others = facts.filter(({ kind }) => kind !== "click");
	return [folderOf(path), name, ...others.map(({ text }) => text)].join("\n");
}

function nameStem(path: string, info: SongInfo, facts: Partial<AudioMetadata>, knownIndex: KnownSongEntry[]) {
	const originalFileName = fileNameOf(path);
	const { role, folder, version } = info;
	const isTechnical = role.stemCategory === "technical";
	const known = isTechnical ? null : matchKnownSong(originalFileName, knownIndex);
	const needsReview = !known && info.songName === UNKNOWN_SONG && role.role === "Misc";
	const stem = createStemModel({
		...describeFile(path, info, facts),
		...role,
		detectedRole: role.role,
		assignedStemSlot: role.role,
		songName: known?.song.title ?? info.songName,
		detectedPattern: isTechnical ? "technical" : known ? "known_song_match" : info.pattern,
		detectedSection: isTechnical ? null : info.section,
		confidenceReason: known ? `known_song_${known.confidence}` : role.confidenceReason,
		knownSongId: known?.song.id,
		knownSongMatchConfidence: known?.confidence,
		knownSongAliasUsed: known?.aliasUsed,
		confidence: needsReview ? "medium" : role.confidence,
		reviewStatus: needsReview ? "needs_review" : "confirmed",
	});
	const isClicking = info.isAmongClicks || holdsClick(readWords(originalFileName));
	return {
		stem: Object.assign(stem, { holdsClick: isClicking }),
		title: known?.song.title ?? info.title,
		folder,
		version,
	};
}

/** What is known of the file itself. */
function describeFile(
	filePath: string,
	{ titleInName, folder, tempo }: SongInfo,
	facts: Partial<AudioMetadata>,
): RecordInput<StemModel> {
	const quality = facts.audioQuality;
	// "Haus Am See" is in no key.
	const [label, songFolder] = [filePath, folder].map((path) =>
		fileNameOf(path).replaceAll("_", " ").replace(titleInName, ""),
	);
	const bpm =
		facts.bpmHint?.bpm ?? detectBpmFromText(label)?.bpm ?? detectBpmFromText(songFolder)?.bpm ?? tempo;
	const key = facts.keyHint ?? detectKeyFromText(label) ?? detectKeyFromText(songFolder);
	// The headers of compressed files tell no length; all others must.
	const isDamaged = facts.readable === false && SET_AUDIO_EXTENSIONS.includes(extOf(filePath));
	return {
		...facts,
		...quality,
		originalFileName: fileNameOf(filePath),
		filePath,
		fileHash: hashString(filePath),
		duration: facts.durationSeconds,
		sampleRate: facts.sampleRate || null,
		bitDepth: facts.bitDepth || null,
		channels: facts.channels || null,
		analysisStatus: facts.analysisStatus ?? (isDamaged ? "failed" : undefined),
		analysisWarnings: facts.warnings,
		analysisErrors: facts.errors,
		detectedBpm: bpm,
		bpmSource: bpm ? "filename" : undefined,
		detectedKey: key?.key,
		keySource: key?.source,
		hasLeadingSilence: quality?.warnings.includes("leading_silence_detected") ?? false,
		hasTrailingSilence: quality?.warnings.includes("trailing_silence_detected") ?? false,
	};
}

/** The final song; its stems carry its name and its shape. */
function describeSong(song: Omit<SongGroup, "stems"> & { stems: NamedStem[] }): SongGroup {
	const { songName, title, stems, confidence, hints } = song;
	settleRoles(stems, title);
	const arrangement = inferSongArrangementType(stems);
	const songGroupKey = songName === TECHNICAL_SONG ? "__technical__" : buildSongGroupKey(songName);
	const named = stems.map((stem): ImportedStem => {
		const parsed = stem.songName ?? songName;
		const renamed = parsed === songName ? {} : { originalParsedSongName: parsed };
		return Object.assign(stem, renamed, { songName, songGroupKey }, arrangement);
	});
	return { songName, title, stems: named, confidence, hints };
}
