import { isUtf8 } from "node:buffer";
import { createWriteStream } from "node:fs";
import { mkdir, rm, statfs } from "node:fs/promises";
import { dirname, join, posix, relative, sep } from "node:path";
import { PassThrough, type Readable } from "node:stream";
import { finished, pipeline } from "node:stream/promises";
import { crc32, createInflateRaw } from "node:zlib";
import type { Entry, ZipFile } from "yauzl";
import { errorMessage } from "../../core/errorMessage.ts";
import { messageOfError } from "../../core/messages.ts";
import { safePathSegment } from "../../core/pathSegment.ts";
import { findFreePath } from "../../services/freePath.ts";
import { isWithin } from "../projectFs.ts";
import type { ZipEntryRecord, ZipExtractionReport } from "./zipRecords.ts";

export interface ExtractionWatcher {
	isCanceled(): boolean;
	/** Called after each entry; the next one waits for it. */
	entryHandled(report: ZipExtractionReport): Promise<void>;
}

const AUDIO_EXTENSIONS = /\.(wav|aiff?|flac|mp3|m4a)$/i;

const REFUSED_AS_STORED: readonly [RegExp, string][] = [
	[/^[/\\]/, "absolute_path_unix"],
	[/^[a-z]:[/\\]/i, "absolute_path_windows"],
];

/** Judged once "." and ".." are resolved. */
const REFUSED_PATHS: readonly [RegExp, string][] = [
	[/^\.\.\/|\/\.\.\//, "zip_slip_parent_path"],
	[/^~/, "home_path_not_allowed"],
	[/^__MACOSX\/|(^|\/)\._[^/]*$/, "macos_metadata"],
	[/(^|\/)(\.ds_store|thumbs\.db)\/?$/i, "system_file"],
];

/** Nobody misses these. */
const IGNORED_REASONS: readonly string[] = ["macos_metadata", "system_file"];

const BLOCK_BYTES = 1024 ** 2;

/** What stands before an entry's data, beside its name. */
const LOCAL_HEADER_BYTES = 30;

/** What the project itself still has to write after an import. */
const DISK_RESERVE_BYTES = 256 * 1024 ** 2;

/**
 * Extracts what is safe to extract, one entry after another. Throws only when the archive itself cannot be
 * read, or the disk is full; names and sizes are the archive's claims, so each entry is checked by itself.
 */
export async function extractZip(
	zipPath: string,
	folder: string,
	watcher: ExtractionWatcher,
): Promise<ZipExtractionReport> {
	const report = emptyExtraction();
	const room: Room = { hasOwnData: dataWatcher(), freePath: nameWatcher() };
	// Loaded here, since every start of the program would wait for it.
	const { getFileNameLowLevel, openPromise } = await import("yauzl");
	// The library's own checks would give up the whole archive for one bad entry.
	const archive = await openPromise(zipPath, { decodeStrings: false, validateEntrySizes: false });
	for await (const entry of archive.eachEntry()) {
		if (watcher.isCanceled()) {
			report.processedBeforeCancel = report.totalEntries;
			report.skippedAfterCancel = 1;
			break;
		}
		const name = getFileNameLowLevel(nameFlags(entry), entry.fileNameRaw, entry.extraFields, true);
		report.totalEntries += 1;
		report.maxDepth = Math.max(report.maxDepth, name.split("/").filter(Boolean).length);
		await extractEntry(archive, entry, name, folder, report, room);
		await watcher.entryHandled(report);
	}
	return report;
}

/** The report before the first entry. */
export function emptyExtraction(): ZipExtractionReport {
	return {
		extractedFiles: [],
		ignoredFiles: [],
		blockedEntries: [],
		errors: [],
		totalEntries: 0,
		maxDepth: 0,
		processedBeforeCancel: 0,
		skippedAfterCancel: 0,
	};
}

/** Many programs write UTF-8 names without saying so. */
function nameFlags({ generalPurposeBitFlag, fileNameRaw }: Entry): number {
	return generalPurposeBitFlag | (isUtf8(fileNameRaw) ? 0x800 : 0);
}

/** What the entries before have left to this one. */
interface Room {
	hasOwnData(entry: Entry): boolean;
	freePath(path: string): string;
}

/** A few bytes that many entries share would fill every disk. */
function dataWatcher(): Room["hasOwnData"] {
	const taken: { start: number; end: number }[] = [];
	let lastEnd = 0;
	return ({ relativeOffsetOfLocalHeader: start, fileNameLength, compressedSize }) => {
		const end = start + LOCAL_HEADER_BYTES + fileNameLength + compressedSize;
		// Most archives have their entries in order.
		if (start < lastEnd && taken.some((other) => start < other.end && other.start < end)) return false;
		taken.push({ start, end });
		lastEnd = Math.max(lastEnd, end);
		return true;
	};
}

/** "Drums.wav" and "drums.wav" are one file on the disks of macOS and Windows. */
function nameWatcher(): Room["freePath"] {
	const taken = new Set<string>();
	const keyOf = (path: string) => path.normalize("NFC").toLowerCase();
	return (path) => {
		const free = findFreePath(path, (other) => taken.has(keyOf(other)));
		taken.add(keyOf(free));
		return free;
	};
}

async function extractEntry(
	archive: ZipFile,
	entry: Entry,
	name: string,
	folder: string,
	report: ZipExtractionReport,
	room: Room,
): Promise<void> {
	const path = posix.normalize(name.replaceAll("\\", "/"));
	const target = join(folder, path);
	const refusal =
		sanitizeZipEntry(name, path, entry) ??
		(isWithin(target, folder) ? null : "zip_slip_outside_root") ??
		(room.hasOwnData(entry) ? null : "shared_data");
	if (refusal) {
		const ignored = IGNORED_REASONS.includes(refusal);
		const list = ignored ? report.ignoredFiles : report.blockedEntries;
		list.push(recordOf(name, ignored ? "ignored" : "blocked", refusal));
		return;
	}
	try {
		const place = placeFor(folder, target);
		if (path.endsWith("/")) await mkdir(place, { recursive: true });
		else {
			const extractedPath = room.freePath(place);
			await writeEntry(archive, entry, extractedPath);
			const isAudio = AUDIO_EXTENSIONS.test(path);
			report.extractedFiles.push({
				originalZipPath: name,
				extractedPath,
				type: isAudio ? "audio" : "unknown",
				reason: isAudio ? "supported_audio" : "extracted_non_audio",
			});
		}
	} catch (error) {
		// The next entry may be smaller, and a song without its drums looks like a whole one.
		if (messageOfError(errorMessage(error)).code === "disk_full") throw error;
		const reason = error instanceof UnreadableEntry ? "read_stream_error" : "extract_error";
		report.errors.push(recordOf(name, "blocked", `${reason}:${errorMessage(error)}`));
	}
}

/** Why an entry may not be extracted; null for one that may. */
function sanitizeZipEntry(name: string, path: string, entry: Entry): string | null {
	const refused =
		REFUSED_AS_STORED.find(([pattern]) => pattern.test(name)) ??
		REFUSED_PATHS.find(([pattern]) => pattern.test(path));
	if (refused) return refused[1];
	const fileType = (entry.externalFileAttributes >>> 16) & 0xf000;
	return fileType === 0xa000 ? "symlink_not_allowed" : null;
}

/** Other systems have files called "What's Up?", and Windows has not. */
function placeFor(folder: string, target: string): string {
	if (process.platform !== "win32" || target === folder) return target;
	return join(folder, ...relative(folder, target).split(sep).map(safePathSegment));
}

class UnreadableEntry extends Error {}

async function writeEntry(archive: ZipFile, entry: Entry, target: string): Promise<void> {
	const targetFolder = dirname(target);
	await mkdir(targetFolder, { recursive: true });
	const { bavail, bsize } = await statfs(targetFolder);
	if (entry.uncompressedSize + DISK_RESERVE_BYTES > bavail * bsize) {
		throw new Error("ENOSPC: no space left on device, write");
	}
	const data = await openData(archive, entry);
	const inflate = entry.isCompressed() ? createInflateRaw({ chunkSize: BLOCK_BYTES }) : new PassThrough();
	const file = createWriteStream(target);
	try {
		await pipeline(data, inflate, (blocks) => checked(blocks, entry), file);
	} catch (error) {
		// It may still be about to be created, and would then lie there as an empty stem.
		await finished(file).catch(() => {});
		await rm(target, { force: true });
		throw error;
	}
}

/** The entry's data as it is packed: the library unpacks in blocks that are too small for audio. */
async function openData(archive: ZipFile, entry: Entry): Promise<Readable> {
	try {
		if (!entry.canDecodeFileData()) throw new Error("Verschlüsselt oder mit unbekanntem Verfahren gepackt.");
		return await archive.openReadStreamPromise(entry, { decodeFileData: false });
	} catch (error) {
		throw new UnreadableEntry(errorMessage(error));
	}
}

/** Passes the data on as long as it is what the archive announced. */
async function* checked(blocks: AsyncIterable<Buffer>, entry: Entry): AsyncGenerator<Buffer> {
	let size = 0;
	let checksum = 0;
	for await (const block of blocks) {
		size += block.length;
		if (size > entry.uncompressedSize) break;
		checksum = crc32(block, checksum);
		yield block;
	}
	if (size !== entry.uncompressedSize) throw new Error("Die Größe stimmt nicht mit dem Archiv überein.");
	if (checksum !== entry.crc32) throw new Error("Die Datei ist im Archiv beschädigt.");
}

function recordOf(originalZipPath: string, type: ZipEntryRecord["type"], reason: string): ZipEntryRecord {
	return { originalZipPath, extractedPath: null, type, reason };
}
