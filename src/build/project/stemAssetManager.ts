import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync } from "node:fs";
import { basename, dirname, join, parse } from "node:path";
import { type Message, tell } from "../../core/messages.ts";
import { safePathSegment } from "../../core/pathSegment.ts";
import type { SongModel, StemAssignment } from "../../core/project/songModel.ts";
import { extOf, isPackedAudio, isSurround, normalizeText, twoDigits } from "../../core/text.ts";
import { readHeaderMetadataFast } from "../../import/audio/audioHeaderFast.ts";
import { analyzeAudioMetadata } from "../../import/audio/audioMetadata.ts";
import type { AudioMetadata } from "../../import/fileRecords.ts";
import { STEMS_FOLDER } from "../../import/projectFs.ts";
import { isIgnoredStem } from "../../import/songs/songArrangement.ts";
import { type FileVersion, isSameVersion, versionOf } from "../../services/fileVersion.ts";
import { findFreePath } from "../../services/freePath.ts";
import { mapOnAllCoresSync } from "../../services/workers.ts";
import {
	findStem,
	type KeptCopy,
	readExportedFiles,
	toProjectPath,
	writeExportedFiles,
} from "./exportedFiles.ts";
import {
	bounceTime,
	type CopiesBySource,
	copiesOf,
	findCopyOfSameFile,
	findKeptCopy,
	findLikelyCopies,
	findSourceVersion,
	mayBeOld,
	sortBySource,
} from "./keptCopies.ts";
import type { CopiedStem, StemCopyJob } from "./stemCopy.ts";
import { findSource, nameSource } from "./stemSources.ts";

/** What became of the show's stems on their way into the project folder. */
export interface StemAssetPlacement {
	/** Every stem that was not ignored, also those whose source could not be read. */
	copiedAssets: PlacedAsset[];
	skippedAssets: LeftOutAsset[];
	missingSourceFiles: LeftOutAsset[];
	/** The set plays the project's copies in place of their sources, or sources that may be old. */
	doubtfulAssets: LeftOutAsset[];
	renamedFiles: RenamedFile[];
	/** The same as `renamedFiles`. */
	conflicts: RenamedFile[];
	/** By stem id. */
	copies: ReadonlyMap<string, StemCopy>;
}

export interface StemCopy {
	path: string;
	/** From the project folder, with "/" on every system. */
	relativePath: string;
	contentId: string;
	audio: AudioMetadata;
}

interface Asset {
	originalFileName: string;
	sourcePath: string | null;
	songId: string;
	songName: string;
	stemSlot: string;
}

export interface PlacedAsset extends Asset {
	targetPath: string | null;
	fileHash?: string | null;
	targetGroup: string | null;
	targetTrack: string | null;
	status: "copied" | "missing_source";
}

export interface LeftOutAsset extends Asset {
	reason: Message;
}

export interface RenamedFile {
	songId: string;
	songName: string;
	sourcePath: string;
	preferredFileName: string;
	resolvedFileName: string;
	targetPath: string;
}

interface SongStem {
	song: SongModel;
	stem: StemAssignment;
	songFolder: string;
}

interface PlannedStem extends SongStem {
	targetPath: string;
	preferredFileName: string;
	sourcePath: string;
	/** Null where the source is gone. */
	sourceVersion: FileVersion | null;
	/** What an earlier export left. */
	keptCopy: KeptCopy | null;
	/** Without one, what may turn out to be as good. */
	likelyCopies: string[];
}

interface PlacedStem extends PlannedStem, AudioHistory {
	/** Null where there is no copy. */
	audio: AudioMetadata | null;
}

type StemWithCopy = Omit<PlacedStem, keyof AudioHistory>;

/** What earlier exports tell of a stem's audio. */
interface AudioHistory {
	contentId: string;
	bouncedMs: number;
	mayBeOld: boolean;
}

/**
 * Copies the stems of every song into the project folder, but for those that it holds as they are. A stem
 * whose source cannot be read stays behind. Throws when a copy cannot be written; `removeUnfinishedFiles` then
 * gives the room back.
 */
export function placeStemAssets(
	projectRoot: string,
	songs: readonly SongModel[] = [],
	onProgress: (share: number) => void = () => {},
): StemAssetPlacement {
	const stems = songs.flatMap((song, index) => {
		const songFolder = join(projectRoot, STEMS_FOLDER, nameSongFolder(song.name, index + 1));
		// The stems that there are may have a folder by the plan; for others to come there is this one.
		if (song.stemAssignments.length === 0) mkdirSync(songFolder, { recursive: true });
		return song.stemAssignments.map((stem): SongStem => ({ song, stem, songFolder }));
	});
	const ignored = stems.filter(({ stem }) => isIgnoredStem(stem));
	const wanted = stems.filter(({ stem }) => !isIgnoredStem(stem));
	const placed = copyStems(projectRoot, wanted, onProgress);

	// What others play in its place is missed by nobody.
	const missed = placed.filter(({ stem }) => !stem.isSpare);
	const missingSourceFiles = missed
		.filter(({ audio }) => !audio)
		.map((placed) => leaveOut(placed, explainMissingCopy(placed)));
	const renamedFiles = placed.flatMap(findRenaming);
	return {
		copiedAssets: placed.map(describePlacedAsset),
		skippedAssets: ignored.map((stem) => leaveOut(stem, "stem_ignored")),
		missingSourceFiles,
		doubtfulAssets: missed.flatMap((stem) => {
			const doubt = stem.audio && findDoubt(stem);
			return doubt ? [leaveOut(stem, doubt)] : [];
		}),
		renamedFiles,
		conflicts: renamedFiles,
		copies: new Map(placed.flatMap((stem) => describeCopy(projectRoot, stem))),
	};
}

/** After an export that made no set, whose copies are gone again. */
export function leaveOutRemovedCopies(placement: StemAssetPlacement): StemAssetPlacement {
	const isThere = ({ targetPath }: { targetPath: string | null }) => !targetPath || existsSync(targetPath);
	const renamedFiles = placement.renamedFiles.filter(isThere);
	return {
		...placement,
		copiedAssets: placement.copiedAssets.filter(isThere),
		renamedFiles,
		conflicts: renamedFiles,
		copies: new Map(Array.from(placement.copies).filter(([, { path }]) => existsSync(path))),
	};
}

function nameSongFolder(songName: string, position: number): string {
	return safePathSegment(`${twoDigits(position)}_${sanitizeSongFolderName(songName)}`);
}

export function sanitizeSongFolderName(name: string): string {
	const plain = name.replace(/[^\w\s-]/g, "").trim();
	return plain.replace(/\s+/g, "_") || "Unknown_Song";
}

function copyStems(
	projectRoot: string,
	stems: readonly SongStem[],
	onProgress: (share: number) => void,
): PlacedStem[] {
	const files = readExportedFiles(projectRoot);
	const keptCopies = sortBySource(files);
	const taken = new Set<string>();
	const planned = stems.map((stem) => planCopy(projectRoot, keptCopies, stem, taken));
	const newCopies = planned.filter(({ keptCopy }) => !keptCopy);
	const unfinished = newCopies.map(({ targetPath }) => toProjectPath(projectRoot, targetPath));
	writeExportedFiles(projectRoot, { ...files, unfinished });

	const placed = makeCopies(planned, onProgress).map((made) => {
		const stem = made.audio ? made : takeLastCopy(projectRoot, keptCopies, made);
		return { ...stem, ...findHistory(projectRoot, keptCopies, stem) };
	});
	const copies = placed.flatMap((stem) => keepCopy(projectRoot, stem));
	const paths = new Set(copies.map(({ path }) => path));
	const doubted = new Set(
		placed.filter((stem) => stem.mayBeOld).map(({ sourcePath }) => nameSource(sourcePath)),
	);
	const older = files.copies
		.filter(({ path }) => !paths.has(path))
		.map((copy) => (doubted.has(nameSource(copy.sourcePath)) ? noteChange(projectRoot, copy) : copy));
	writeExportedFiles(projectRoot, { ...files, copies: [...older, ...copies], unfinished });
	return placed;
}

function planCopy(
	projectRoot: string,
	copies: CopiesBySource,
	stem: SongStem,
	taken: Set<string>,
): PlannedStem {
	const sourcePath = findSource(projectRoot, stem.stem.filePath);
	const sourceVersion = findSourceVersion(projectRoot, copies, sourcePath);
	const lastCopy = findKeptCopy(projectRoot, copies, sourcePath, sourceVersion);
	// Unpacked audio does not tell whether its source was cut off, and another version of the program unpacked it.
	const isOutdated = sourceVersion && isPackedAudio(extOf(sourcePath)) && !lastCopy?.audio;
	const keptCopy = isOutdated ? null : lastCopy;
	const likelyCopies = keptCopy ? [] : findLikelyCopies(projectRoot, copies, sourcePath, sourceVersion);
	const target = chooseTarget(projectRoot, stem, keptCopy, taken);
	return { ...stem, ...target, sourcePath, sourceVersion, keptCopy, likelyCopies };
}

function makeCopies(stems: readonly PlannedStem[], onProgress: (share: number) => void): StemWithCopy[] {
	const unread = stems.filter(({ keptCopy }) => !keptCopy?.audio);
	let done = 0;
	const read = mapOnAllCoresSync<StemCopyJob, CopiedStem | null>("stemCopy", unread.map(jobOf), () => {
		done += 1;
		onProgress(done / unread.length);
	});
	const copyOf = new Map(unread.map((stem, index) => [stem, read[index]]));
	return stems.map((stem) => {
		const { path: targetPath = stem.targetPath, audio = stem.keptCopy?.audio ?? null } =
			copyOf.get(stem) ?? {};
		return { ...stem, targetPath, audio };
	});
}

/** Without Python, a computer can unpack nothing, but another one may have done it. */
function takeLastCopy(projectRoot: string, copies: CopiesBySource, stem: StemWithCopy): StemWithCopy {
	const copy = findCopyOfSameFile(projectRoot, copies, stem.sourcePath, stem.sourceVersion);
	if (!copy) return stem;
	const targetPath = join(projectRoot, copy.path);
	return { ...stem, targetPath, audio: copy.audio ?? analyzeAudioMetadata(targetPath) };
}

function jobOf({ sourcePath, targetPath, keptCopy, likelyCopies }: PlannedStem): StemCopyJob {
	const [source, target] = keptCopy ? [targetPath, null] : [sourcePath, targetPath];
	return { source, target, likelyCopies };
}

/** A copy that was just made, or that somebody has touched, holds something new. */
function findHistory(
	projectRoot: string,
	copies: CopiesBySource,
	{ sourcePath, sourceVersion, targetPath, keptCopy, likelyCopies }: PlannedStem,
): AudioHistory {
	const path = toProjectPath(projectRoot, targetPath);
	const isAsBefore = keptCopy?.audio || likelyCopies.includes(targetPath);
	const before = isAsBefore ? copiesOf(copies, sourcePath).findLast((copy) => copy.path === path) : null;
	const bouncedMs = Math.min(sourceVersion?.modifiedMs ?? Infinity, before ? bounceTime(before) : Infinity);
	return {
		contentId: before?.contentId || randomUUID(),
		bouncedMs,
		mayBeOld:
			sourceVersion !== null && mayBeOld(projectRoot, copies, sourcePath, sourceVersion, { path, bouncedMs }),
	};
}

/** For the next export. */
function keepCopy(
	projectRoot: string,
	{ sourcePath, targetPath, contentId, bouncedMs, sourceVersion, keptCopy, audio }: PlacedStem,
): KeptCopy[] {
	if (keptCopy && (keptCopy.audio || sourceVersion)) return [{ ...keptCopy, contentId, audio }];
	const version = versionOf(targetPath);
	if (keptCopy && version) {
		// Somebody has touched it: should its source come back, their contents are compared.
		const unknown = { ...keptCopy.sourceVersion, changedMs: 0 };
		return [{ ...keptCopy, version, contentId, sourceVersion: unknown, audio }];
	}
	if (!audio || !version || !sourceVersion) return [];
	const path = toProjectPath(projectRoot, targetPath);
	return [{ path, version, contentId, sourcePath, sourceVersion, bouncedMs, audio }];
}

/** What somebody has laid over an earlier copy may be the newest mix, which the next export has to know, too. */
function noteChange(projectRoot: string, copy: KeptCopy): KeptCopy {
	const version = versionOf(join(projectRoot, copy.path));
	if (!version || isSameVersion(version, copy.version)) return copy;
	const unknown = { ...copy.sourceVersion, changedMs: 0 };
	return { ...copy, version, sourceVersion: unknown, bouncedMs: version.modifiedMs, audio: null };
}

/** The plan says where a stem goes, as long as that is among the project's stems. */
function chooseTarget(
	projectRoot: string,
	{ stem, songFolder }: SongStem,
	keptCopy: KeptCopy | null,
	taken: Set<string>,
) {
	const planned = findStem(projectRoot, toRelativePath(stem.targetFilePath ?? ""));
	const folder = planned ? dirname(planned) : songFolder;
	const preferredFileName = planned
		? basename(planned)
		: sanitizeStemFileName(stem.originalFileName || basename(stem.filePath));
	if (keptCopy) return { targetPath: join(projectRoot, keptCopy.path), preferredFileName };
	mkdirSync(folder, { recursive: true });
	return { targetPath: ensureUniqueTargetPath(folder, preferredFileName, taken), preferredFileName };
}

function toRelativePath(path: string): string {
	return path.replaceAll("\\", "/").replace(/^\/+/, "");
}

export function sanitizeStemFileName(fileName: string): string {
	const { name, ext } = parse(fileName);
	const plain = normalizeText(name).replace(/^\.+/, "").replace(/\s+/g, "_") || "stem";
	const extension = ext.slice(1).toLowerCase();
	return safePathSegment(`${plain}.${isPackedAudio(extension) ? "wav" : extension || "wav"}`);
}

/** A file that is there is never replaced, nor one that is on its way, which not every disk tells by case. */
function ensureUniqueTargetPath(folder: string, preferredFileName: string, taken: Set<string>): string {
	const isTaken = (path: string) => taken.has(path.toLowerCase()) || existsSync(path);
	const path = findFreePath(join(folder, preferredFileName), isTaken);
	taken.add(path.toLowerCase());
	return path;
}

function describeAsset({ song, stem }: SongStem): Asset {
	return {
		originalFileName: stem.originalFileName || basename(stem.filePath),
		sourcePath: stem.filePath || null,
		songId: song.id,
		songName: song.name,
		stemSlot: stem.assignedStemSlot ?? stem.detectedRole,
	};
}

function explainMissingCopy({ sourcePath }: PlacedStem) {
	if (!existsSync(sourcePath)) return "source_missing";
	const isUnpacked = isPackedAudio(extOf(sourcePath)) || isSurround(readHeaderMetadataFast(sourcePath));
	return isUnpacked ? "source_not_unpacked" : "source_unreadable";
}

function findDoubt({ sourcePath, sourceVersion, mayBeOld }: PlacedStem) {
	if (sourceVersion) return mayBeOld ? "stems_may_be_old" : null;
	return existsSync(sourcePath) ? "stems_older_copies_play" : "source_missing_copy_plays";
}

function leaveOut(
	stem: SongStem,
	reason: NonNullable<ReturnType<typeof explainMissingCopy | typeof findDoubt>> | "stem_ignored",
): LeftOutAsset {
	const asset = describeAsset(stem);
	return { ...asset, reason: tell(reason, { file: asset.originalFileName }) };
}

function describePlacedAsset(placed: PlacedStem): PlacedAsset {
	const { stem, targetPath, audio } = placed;
	return {
		...describeAsset(placed),
		targetPath: audio ? targetPath : null,
		...(audio && { fileHash: stem.fileHash ?? null }),
		targetGroup: stem.targetGroupName ?? null,
		targetTrack: stem.targetTrackName ?? null,
		status: audio ? "copied" : "missing_source",
	};
}

function findRenaming({ song, stem, targetPath, preferredFileName, audio }: PlacedStem): RenamedFile[] {
	const resolvedFileName = basename(targetPath);
	if (!audio || resolvedFileName === preferredFileName) return [];
	return [
		{
			songId: song.id,
			songName: song.name,
			sourcePath: stem.filePath,
			preferredFileName,
			resolvedFileName,
			targetPath,
		},
	];
}

function describeCopy(
	projectRoot: string,
	{ stem, targetPath: path, contentId, audio }: PlacedStem,
): [string, StemCopy][] {
	const relativePath = toProjectPath(projectRoot, path);
	return audio ? [[stem.id, { path, relativePath, contentId, audio }]] : [];
}
