import { randomUUID } from "node:crypto";
import { constants, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync } from "node:fs";
import { copyFile, rename, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { errorMessage } from "../core/errorMessage.ts";
import { getAppConfig } from "../services/applicationPaths.ts";
import { writeMainLog } from "../services/log.ts";
import { writeFileSafely } from "../services/safeFiles.ts";
import { isMixMeta } from "./audioScript.ts";
import { mixCacheKey, normalizeMixParams } from "./mixCacheKey.ts";
import type { MixMeta, MixParams, PremixRequest, PremixResult } from "./mixRecords.ts";
import { defaultMixStemViaPython, type MixOptions } from "./stemMixer.ts";

const MAX_ENTRIES = 60;

/**
 * Finished mixes of songs, so that none is made twice: the page plays them, and the exports for the lighting
 * desk copy them. A mix is named after its stems as they lie on the disk, so a changed stem never meets an
 * old one.
 */
export function mixCacheDir(): string {
	const folder = join(getAppConfig().userDataPath, "mix-cache");
	mkdirSync(folder, { recursive: true });
	return folder;
}

export function mixCachePathsFor(key: string): { wav: string; json: string } {
	const folder = mixCacheDir();
	return { wav: join(folder, `${key}.wav`), json: join(folder, `${key}.json`) };
}

/** Queued or running, by key. */
const premixes = new Map<string, Promise<PremixResult>>();
/** One after another, which leaves the machine to the analysis and the page. */
let lastPremix: Promise<unknown> = Promise.resolve();

/** Answers at once when the mix is there. */
export async function premixMaster({ stemPaths, params }: PremixRequest): Promise<PremixResult> {
	const stems = stemPaths.filter((path) => path !== "");
	if (stems.length === 0) return { ok: false, error: "no_playable_stems" };
	const mixParams = normalizeMixParams(params);
	let key: string;
	try {
		key = mixCacheKey(await stemEntries(stems), mixParams);
	} catch (error) {
		return { ok: false, error: `stat_failed: ${errorMessage(error)}` };
	}
	const found = findPremix(key) ?? premixes.get(key);
	if (found) return found;
	const premix = lastPremix
		.then(() => findPremix(key) ?? mixIntoCache(stems, key, mixParams))
		.catch((error): PremixResult => ({ ok: false, error: errorMessage(error) }))
		.finally(() => premixes.delete(key));
	premixes.set(key, premix);
	lastPremix = premix;
	return premix;
}

/** Stands in for the mixer in an export. No trouble with the cache is trouble for the export. */
export async function cachingMixStem(
	stemPaths: readonly string[],
	outputPath: string,
	options: MixOptions = {},
): Promise<MixMeta> {
	const mix = () => defaultMixStemViaPython(stemPaths, outputPath, options);
	const log = (level: string, message: string) => {
		writeMainLog(level, `[mix-cache] cachingMixStem: ${message}`);
	};
	let key: string;
	try {
		const { targetSampleRate, targetBitDepth, targetPeakDbfs } = options;
		const params = { sampleRate: targetSampleRate, bitDepth: targetBitDepth, peakDbfs: targetPeakDbfs };
		key = mixCacheKey(await stemEntries(stemPaths), params);
	} catch (error) {
		log("warn", `stat failed (${errorMessage(error)}) → realMix`);
		return mix();
	}
	try {
		const mixMeta = readEntry(key);
		if (mixMeta) {
			await copyWhole(mixCachePathsFor(key).wav, outputPath);
			log("info", `HIT ${key.slice(0, 12)} → ${outputPath}`);
			return { ...mixMeta, output_path: outputPath, cache_hit: true };
		}
	} catch (error) {
		log("warn", `cache read failed (${errorMessage(error)}) → realMix`);
	}
	const mixMeta = await mix();
	try {
		await copyWhole(outputPath, mixCachePathsFor(key).wav);
		writeEntry(key, mixMeta);
		log("info", `FILL ${key.slice(0, 12)}`);
	} catch (error) {
		log("warn", `cache fill failed (${errorMessage(error)})`);
	}
	return mixMeta;
}

function stemEntries(stemPaths: readonly string[]) {
	return Promise.all(
		stemPaths.map(async (path) => {
			const { mtimeMs, size } = await stat(path);
			return { path, mtime: Math.round(mtimeMs), size };
		}),
	);
}

function findPremix(key: string): PremixResult | null {
	try {
		const mixMeta = readEntry(key);
		return mixMeta && { ok: true, cached: true, key, path: mixCachePathsFor(key).wav, mixMeta };
	} catch {
		// Mixed again, which mends it.
		return null;
	}
}

async function mixIntoCache(
	stems: readonly string[],
	key: string,
	{ sampleRate, bitDepth, peakDbfs }: MixParams,
): Promise<PremixResult> {
	const { wav } = mixCachePathsFor(key);
	const mixMeta = await defaultMixStemViaPython(stems, wav, {
		targetSampleRate: sampleRate,
		targetBitDepth: bitDepth,
		targetPeakDbfs: peakDbfs,
	});
	try {
		writeEntry(key, mixMeta);
		dropOldestEntries();
	} catch {
		// The mix can be heard all the same.
	}
	return { ok: true, cached: false, key, path: wav, mixMeta };
}

/** Null when there is none; throws when it is damaged. */
function readEntry(key: string): MixMeta | null {
	const { wav, json } = mixCachePathsFor(key);
	if (!existsSync(wav) || !existsSync(json)) return null;
	const mixMeta: unknown = JSON.parse(readFileSync(json, "utf8"));
	if (!isMixMeta(mixMeta)) throw new Error(`${json} describes no mix.`);
	return mixMeta;
}

function writeEntry(key: string, reply: MixMeta): void {
	const { wav, json } = mixCachePathsFor(key);
	writeFileSafely(json, JSON.stringify({ ...reply, output_path: wav }));
}

/** An export and the page can want one mix at the same time; neither may meet half a file. */
async function copyWhole(source: string, target: string): Promise<void> {
	const unfinished = `${target}.${randomUUID()}.part`;
	try {
		await copyFile(source, unfinished, constants.COPYFILE_FICLONE);
		await rename(unfinished, target);
	} catch (error) {
		await rm(unfinished, { force: true });
		throw error;
	}
}

/** Also what is left of a mix that the end of the program cut off. */
function dropOldestEntries(): void {
	const folder = mixCacheDir();
	const mixes = readdirSync(folder)
		.filter((name) => !name.endsWith(".json"))
		.map((name) => join(folder, name))
		.map((wav) => ({ wav, mtime: statSync(wav, { throwIfNoEntry: false })?.mtimeMs ?? 0 }))
		.toSorted((a, b) => b.mtime - a.mtime);
	for (const { wav } of mixes.slice(MAX_ENTRIES)) {
		rmSync(wav, { force: true });
		rmSync(wav.replace(/\.wav$/, ".json"), { force: true });
	}
}
