/*
 * Serves audio files to the page through the desktop's media protocol, with support for partial
 * requests. The page first registers the names of its stems, or asks for a premix, and both put
 * entries into one shared map; a media request is then answered from that map or refused. AIFF is
 * offered as a WAV view, so sizes and ranges count the bytes of what is sent, not of the file on
 * disk.
 */
import { type BigIntStats, createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { win32 } from "node:path";
import { findStemPaths, findStems } from "../../build/project/keptCopies.ts";
import { listOf } from "../../build/records/projectRecords.ts";
import { extOf, isAudioFile } from "../../core/text.ts";
import { premixMaster } from "../../exports/mixCache.ts";
import { viewAiffAsWav, type WavView } from "../../import/audio/aiffAsWav.ts";
import { requests } from "../bridge.ts";
import type { Desktop } from "../desktop/desktop.ts";

/**
 * Turned round from type and endings to one entry per ending: "wav wave" becomes wav and wave,
 * both pointing to audio/wav.
 */
const MIME_TYPES = new Map(
	Object.entries({
		"audio/wav": "wav wave",
		"audio/mpeg": "mp3",
		"audio/aiff": "aif aiff",
		"audio/flac": "flac",
		"audio/mp4": "m4a mp4",
		"audio/ogg": "ogg oga opus",
	}).flatMap(([type, extensions]) => extensions.split(" ").map((extension) => [extension, type])),
);

/**
 * The audio files that the page may hear, by the names that it has for them. It asks for them first; nothing else on
 * the disk has an address.
 */
const allowedMedia = new Map<string, string>();

export function registerMediaProtocol(desktop: Pick<Desktop, "answer" | "serveMedia">): void {
	desktop.serveMedia(handleMediaRequest);
	desktop.answer(requests.registerMediaPaths, async ({ projectPath, paths }) => {
		const names = sanitizeRegisterPaths(paths);
		// The result is read by position below, so names must not be filtered or reordered between
		// this call and the loop.
		const files = await findStems(projectPath, names);
		const accepted = names.flatMap((name, index) => {
			const file = files[index];
			if (!file || !isAudioFile(file.path)) return [];
			// The key is the name the page knows, the value the file found for it; the two can
			// differ when a project has moved.
			allowedMedia.set(name, file.path);
			return [[name, Object.values(file.version).join("-")] as const];
		});
		// A name given twice counts twice, but has one entry in versions.
		return { ok: true, count: accepted.length, versions: Object.fromEntries(accepted) };
	});
	desktop.answer(requests.premixMaster, async ({ projectPath, stemPaths, params }) => {
		const result = await premixMaster({ stemPaths: await findStemPaths(projectPath, stemPaths), params });
		// The page learns this path from the result, so the path serves as its own name.
		if (result.ok) allowedMedia.set(result.path, result.path);
		return result;
	});
}

async function handleMediaRequest(request: Request): Promise<Response> {
	const name = decodeMediaUrl(request.url);
	// Runs before the disk is touched, so an unregistered name gets 403 whether or not such a file
	// exists.
	if (!isMediaPathAllowed(name, allowedMedia)) return new Response("forbidden", { status: 403 });
	const media = await openMedia(allowedMedia.get(name) ?? name);
	if (!media) return new Response("not found", { status: 404 });

	const { size: total, type, read } = media;
	const range = parseRange(request.headers.get("range"), total);
	if (range === "invalid") {
		return new Response(null, { status: 416, headers: { "Content-Range": `bytes */${total}` } });
	}
	// Both ends are included, hence the + 1 in the length: 0 to 99 is 100 bytes. An empty file
	// gets end -1 and so length 0.
	const { start, end } = range ?? { start: 0, end: total - 1 };
	const headers = new Headers({
		"Content-Type": type,
		"Content-Length": String(end - start + 1),
		"Accept-Ranges": "bytes",
	});
	if (range) headers.set("Content-Range", `bytes ${start}-${end}/${total}`);
	// An empty file has no byte to read, and createReadStream rejects an end of -1.
	const body = total === 0 ? null : streamOf(read(start, end));
	return new Response(body, { status: range ? 206 : 200, headers });
}

/** The browser neither plays nor decodes AIFF, so it gets WAV. */
async function openMedia(path: string): Promise<(WavView & { type: string }) | null> {
	const status = await fileStatus(path);
	if (!status) return null;
	const type = mimeForMedia(path);
	// Null when no WAV view can be made; the file is then sent unchanged as audio/aiff.
	const wav = type === "audio/aiff" ? viewAiffAsWav(path) : null;
	if (wav) return { type: "audio/wav", ...wav };
	return { type, size: Number(status.size), read: (start, end) => createReadStream(path, { start, end }) };
}

/** Node's `toWeb` would do, but its streams have a type of their own that no Response takes. */
function streamOf(bytes: AsyncIterable<Uint8Array>): ReadableStream<Uint8Array> {
	// One chunk is fetched per pull, so a large file is read at the pace of the page instead of
	// piling up in memory.
	const chunks = bytes[Symbol.asyncIterator]();
	return new ReadableStream({
		async pull(controller) {
			const { done, value } = await chunks.next();
			if (done) controller.close();
			else controller.enqueue(value);
		},
		async cancel() {
			// The page often drops a request, as when the user seeks. Ending the iterator lets the
			// file behind it be closed.
			await chunks.return?.();
		},
	});
}

async function fileStatus(path: string): Promise<BigIntStats | null> {
	const status = await stat(path, { bigint: true }).catch(() => null);
	// A folder, like a path that cannot be read, gives null and so a 404.
	return status?.isFile() ? status : null;
}

export function decodeMediaUrl(url: string): string | null {
	// searchParams has already undone the percent encoding, so "p=A%20B.wav" gives "A B.wav";
	// decoding again would spoil names that contain a percent sign.
	return URL.canParse(url) ? new URL(url).searchParams.get("p") : null;
}

export function isMediaPathAllowed(
	filePath: string | null,
	allowed: Pick<ReadonlySet<string>, "has">,
): filePath is string {
	return filePath !== null && filePath !== "" && allowed.has(filePath);
}

/** A project may come from another system. Windows knows whole paths of both kinds. */
export function sanitizeRegisterPaths(paths: unknown): string[] {
	// Takes "C:\Stems\a.wav" and "/stems/a.wav"; drops "a.wav" and whatever is not text.
	const isWholePath = (path: unknown): path is string => typeof path === "string" && win32.isAbsolute(path);
	return listOf(paths).filter(isWholePath);
}

export function mimeForMedia(path: string): string {
	return MIME_TYPES.get(extOf(path)) ?? "application/octet-stream";
}

/** The bytes, both ends included, that a Range header asks for in a file of `total` bytes; null for all. */
export function parseRange(
	header: string | null,
	total: number,
): { start: number; end: number } | "invalid" | null {
	// Of several ranges the first is used. A header that does not match leaves both texts empty,
	// and the whole file is sent.
	const [, first = "", last = ""] = /bytes=(\d*)-(\d*)/.exec(header ?? "") ?? [];
	if (!first && !last) return null;
	// Without a first number, the last one counts from the end. With a total of 1000, "bytes=-200"
	// gives 800 to 999, and "bytes=-5000" starts at 0.
	const start = first ? Number(first) : Math.max(0, total - Number(last));
	// An end past the file is cut back: with a total of 1000, "bytes=900-5000" gives 900 to 999,
	// while "bytes=1000-" starts after 999 and is invalid.
	const end = first && last ? Math.min(Number(last), total - 1) : total - 1;
	return start <= end ? { start, end } : "invalid";
}
