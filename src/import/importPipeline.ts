import { detectBpmFromText, detectKeyFromText } from "../core/nameHints.ts";
import type { KnownSong } from "../core/project/projectModel.ts";
import { createStemModel, type StemModel } from "../core/project/stemModel.ts";
import {
	AUDIO_FILE_EXTENSIONS,
	extOf,
	hashString,
	isAudioFile,
	isPlayable,
	normalizeText,
	SET_AUDIO_EXTENSIONS,
} from "../core/text.ts";
import type { AudioMetadata, HeaderMetadata } from "./fileRecords.ts";
import { groupBy } from "./groupBy.ts";
import { MAIN_ALONE } from "./roles/stemRoleClassifier.ts";
import { createKnownSongsIndex, type KnownSongEntry, matchKnownSong } from "./songs/knownSongsMatcher.ts";
import { type ArrangementDescription, inferSongArrangementType } from "./songs/songArrangement.ts";
import {
	buildSongGroupKey,
	detectSongs,
	type SongInfo,
	TECHNICAL_SONG,
	TITLE_ALONE,
	UNKNOWN_SONG,
} from "./songs/songDetector.ts";
import { fileNameOf, findArchive, type ImportedArchive } from "./songs/songFolders.ts";
import { type GroupHint, learnBoilerplateTokens, stage0MergeGroups } from "./songs/songGrouping.ts";

export interface ImportedStem extends StemModel, ArrangementDescription {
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

type MetadataByPath = ReadonlyMap<string, HeaderMetadata | AudioMetadata>;

/** Turns audio files into songs, by their paths and header facts alone. */
export function runImportPipeline(
	filePaths: readonly string[] = [],
	metadataByPath: MetadataByPath = new Map(),
	{ knownSongs, archives }: ImportOptions = {},
): ImportResult {
	const paths = inListedOrder(filePaths.filter(isStemFile), archives);
	const knownIndex = createKnownSongsIndex(knownSongs);
	// "Home.wav" and "Home.mp3" are one file to those who read names.
	const formats = [...groupBy(paths, withoutExtension).values()];
	const secondsOf = (path: string) => metadataByPath.get(path)?.durationSeconds ?? 0;
	const files = formats.map(([path = "", ...others]) => ({
		path,
		seconds: Math.max(...[path, ...others].map(secondsOf)),
		bytes: metadataByPath.get(path)?.fileSizeBytes ?? 0,
	}));
	const named = detectSongs(files, archives).flatMap((info, index) =>
		(formats[index] ?? []).map((path) => nameStem(path, info, metadataByPath.get(path) ?? {}, knownIndex)),
	);

	// Each set of a show may have its own "Intro".
	const placeOf = ({ stem, folder }: (typeof named)[number]) =>
		stem.songName === TECHNICAL_SONG ? TECHNICAL_SONG : `${stem.songName}\n${folder}`;
	const groups = [...groupBy(named, placeOf).values()].map((members) => ({
		name: members[0]?.stem.songName ?? UNKNOWN_SONG,
		title: members[0]?.title ?? UNKNOWN_SONG,
		folder: members[0]?.folder ?? "",
		stems: members.map(({ stem }) => stem),
	}));
	const boilerplate = learnBoilerplateTokens(named.map(({ stem }) => stem.originalFileName));
	const songs = stage0MergeGroups(
		groups.filter(({ name }) => name !== TECHNICAL_SONG),
		{ boilerplate },
	).map(describeSong);
	const technical = groups.find(({ name }) => name === TECHNICAL_SONG);
	if (technical) {
		songs.push(describeSong({ ...technical, songName: TECHNICAL_SONG, confidence: "green", hints: [] }));
	}
	return summarize(songs);
}

function summarize(songs: SongGroup[]): ImportResult {
	const stems = songs.flatMap((song) => song.stems);
	const isMusic = (stem: StemModel) => stem.stemCategory !== "technical";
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

function withoutExtension(path: string): string {
	return path.slice(0, path.lastIndexOf("."));
}

/**
 * As file browsers list them, "2 Home" before "10 Encore"; dropped and listed files come in any order. What came out
 * of an archive stands where that does.
 */
function inListedOrder(paths: readonly string[], archives: readonly ImportedArchive[] = []): string[] {
	const { compare } = new Intl.Collator("en", { numeric: true });
	const placeOf = (path: string) => {
		const { archive, name } = findArchive(path, archives);
		return archive ? `${withoutExtension(archive.zipPath)}/${name}` : path;
	};
	// A tab sorts before all that names hold, so that "Home" stands before "Home Again".
	const keys = new Map(paths.map((path) => [path, placeOf(path).replace(/[\\/]/g, "\t")]));
	return [...paths].sort((a, b) => compare(keys.get(a) ?? a, keys.get(b) ?? b));
}

function nameStem(
	filePath: string,
	info: SongInfo,
	facts: Partial<AudioMetadata>,
	knownIndex: readonly KnownSongEntry[],
) {
	const originalFileName = fileNameOf(filePath);
	const { role } = info;
	const isTechnical = role.stemCategory === "technical";
	const known = isTechnical ? null : matchKnownSong(originalFileName, knownIndex);
	const needsReview = !known && info.songName === UNKNOWN_SONG && role.role === "Misc";
	const stem = createStemModel({
		...scanFile(filePath, originalFileName, info, facts),
		detectedRole: role.role,
		assignedStemSlot: role.role,
		songName: known?.song.title ?? info.songName,
		technicalRole: role.technicalRole,
		stemCategory: role.stemCategory,
		detectedPattern: isTechnical ? "technical" : known ? "known_song_match" : info.pattern,
		detectedSection: isTechnical ? null : info.section,
		confidenceReason: known ? `known_song_${known.confidence}` : role.confidenceReason,
		knownSongId: known?.song.id,
		knownSongMatchConfidence: known?.confidence,
		knownSongAliasUsed: known?.aliasUsed,
		confidence: needsReview ? "medium" : role.confidence,
		reviewStatus: needsReview ? "needs_review" : "confirmed",
	});
	const { title, folder, version } = info;
	return {
		stem,
		title: known?.song.title ?? (version?.name ? `${title} (${version.name})` : title),
		folder: version ? `${folder}\n${version.id}` : folder,
	};
}

/** What is known of the file itself. */
function scanFile(
	filePath: string,
	originalFileName: string,
	{ title, folder, tempo }: SongInfo,
	facts: Partial<AudioMetadata>,
) {
	const quality = facts.audioQuality;
	// "Haus Am See" is in no key.
	const [label, songFolder] = [originalFileName, fileNameOf(folder)].map((name) =>
		name.replaceAll("_", " ").replace(title, ""),
	);
	const bpm =
		facts.bpmHint?.bpm ?? detectBpmFromText(label)?.bpm ?? detectBpmFromText(songFolder)?.bpm ?? tempo;
	const key = facts.keyHint ?? detectKeyFromText(label) ?? detectKeyFromText(songFolder);
	// The headers of compressed files tell no length; all others must.
	const isDamaged = facts.readable === false && SET_AUDIO_EXTENSIONS.includes(extOf(filePath));
	return {
		originalFileName,
		filePath,
		fileHash: hashString(filePath),
		duration: facts.durationSeconds,
		sampleRate: facts.sampleRate || null,
		bitDepth: facts.bitDepth || null,
		channels: facts.channels || null,
		fileSizeBytes: facts.fileSizeBytes,
		readable: facts.readable,
		analysisStatus: facts.analysisStatus ?? (isDamaged ? "failed" : undefined),
		analysisWarnings: facts.warnings,
		analysisErrors: facts.errors,
		detectedBpm: bpm,
		bpmSource: bpm ? "filename" : undefined,
		detectedKey: key?.key,
		keySource: key?.source,
		peakDb: quality?.peakDb,
		peakLinear: quality?.peakLinear,
		rmsDb: quality?.rmsDb,
		hasClipping: quality?.hasClipping,
		clippingSampleCount: quality?.clippingSampleCount,
		leadingSilenceMs: quality?.leadingSilenceMs,
		trailingSilenceMs: quality?.trailingSilenceMs,
		hasLeadingSilence: quality?.warnings.includes("leading_silence_detected") ?? false,
		hasTrailingSilence: quality?.warnings.includes("trailing_silence_detected") ?? false,
		audioQuality: quality,
	};
}

/** The final song; its stems carry its name and its shape. */
function describeSong({
	songName,
	title,
	stems,
	confidence,
	hints,
}: Omit<SongGroup, "stems"> & { stems: StemModel[] }): SongGroup {
	ignoreCopies(stems);
	nameMainMix(stems);
	nameWholeSong(stems, title);
	const arrangement = inferSongArrangementType(stems);
	const songGroupKey = songName === TECHNICAL_SONG ? "__technical__" : buildSongGroupKey(songName);
	const named = stems.map((stem): ImportedStem => {
		const parsed = stem.songName ?? songName;
		const renamed = parsed === songName ? {} : { originalParsedSongName: parsed };
		return Object.assign(stem, renamed, { songName, songGroupKey }, arrangement);
	});
	return { songName, title, stems: named, confidence, hints };
}

/** "Home.mp3" beside "Home.wav" is the same once more, and would sound as loud. */
function ignoreCopies(stems: readonly StemModel[]): void {
	const whole = stems.filter(({ analysisStatus }) => analysisStatus !== "failed");
	// "Drums/Home.wav" and "Vocals/Home.mp3" are two stems.
	const nameOf = ({ originalFileName, detectedRole }: StemModel) =>
		`${detectedRole} ${withoutExtension(originalFileName).toLowerCase()}`;
	// The best formats stand first, but the set plays not all of them.
	const rankOf = ({ filePath }: StemModel) => {
		const extension = extOf(filePath);
		return isPlayable(extension) ? AUDIO_FILE_EXTENSIONS.indexOf(extension) : AUDIO_FILE_EXTENSIONS.length;
	};
	for (const alike of groupBy(whole, nameOf).values()) {
		const best = Math.min(...alike.map(rankOf));
		for (const stem of alike.filter((copy) => rankOf(copy) > best)) stem.reviewStatus = "ignored";
	}
}

/** Live calls a song's whole mix "Main". Without a lead vocal beside it, it may be one. */
function nameMainMix(stems: readonly StemModel[]): void {
	const voices = stems.filter((stem) => stem.detectedRole === "Main Vocals");
	const mains = voices.filter((stem) => stem.confidenceReason === MAIN_ALONE);
	if (mains.length === voices.length) return;
	for (const stem of mains) stem.detectedRole = stem.assignedStemSlot = "Master";
}

/**
 * Beside its playback, or beside drums, bass and more, "Home.wav" is the song itself. Beside less, it may be what the
 * others lack.
 */
function nameWholeSong(stems: readonly StemModel[], title: string): void {
	const known = stems.filter(({ confidence }) => confidence === "high");
	const roles = new Set(known.map((stem) => stem.detectedRole));
	const hasPlayback =
		roles.has("Backing Track") ||
		known.some(({ originalFileName }) => /instrumental/i.test(originalFileName));
	if (!hasPlayback && (!roles.has("Drums") || !roles.has("Bass") || roles.size < 3)) return;
	const isSong = ({ confidenceReason, songName }: StemModel) =>
		confidenceReason === TITLE_ALONE && normalizeText(songName) === normalizeText(title);
	for (const stem of stems.filter(isSong)) {
		stem.detectedRole = stem.assignedStemSlot = "Master";
		stem.confidence = "high";
	}
}
