import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync } from "node:fs";
import { stat, statfs } from "node:fs/promises";
import { join } from "node:path";
import { digestOfEngine } from "../analysis/engine/engineDigest.ts";
import { errorMessage } from "../core/errorMessage.ts";
import { getAppConfig } from "../services/applicationPaths.ts";
import { versionIn } from "../services/fileVersion.ts";
import { writeMainLog } from "../services/log.ts";
import { writeFileSafely } from "../services/safeFiles.ts";
import { isMixMeta } from "./audioScript.ts";
import { mixCacheKey, normalizeMixParams } from "./mixCacheKey.ts";
import {
	type MixMeta,
	type MixParams,
	type MixParamsInput,
	MOST_KEPT_MIXES,
	type PremixRequest,
	type PremixResult,
} from "./mixRecords.ts";
import { defaultMixStemViaPython, type MixOptions } from "./stemMixer.ts";
import { copyWhole } from "./unfinishedFiles.ts";

/** An export leaves that much free: the show's other songs may need it. */
const FREE_BYTES = 4 * 1024 ** 3;

/**
 * Finished mixes of songs, so that none is made twice: the page plays them, and the exports for the lighting
 * desk copy them. A mix is named after its stems as they lie on the disk, and notes their numbers there and its
 * engine, so a changed stem never meets an old one, nor a mended engine the faults of the last.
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

interface CachedMix {
	key: string;
	/**
	 * The engine, and the stems' numbers on the disk with the times when it last saw them change: stems that were
	 * exchanged can have all else in common.
	 */
	madeFrom: string;
}

/** Queued or running, by key and what they are made from. */
const premixes = new Map<string, Promise<PremixResult>>();
/** One after another, which leaves the machine to the analysis and the page. */
let lastPremix: Promise<unknown> = Promise.resolve();

/** Answers at once when the mix is there. */
export async function premixMaster({ stemPaths, params }: PremixRequest): Promise<PremixResult> {
	const stems = stemPaths.filter((path) => path !== "");
	if (stems.length === 0) return { ok: false, error: "no_playable_stems" };
	const mixParams = normalizeMixParams(params);
	let mix: CachedMix;
	try {
		mix = await describeMix(stems, mixParams);
	} catch (error) {
		return { ok: false, error: `stat_failed: ${errorMessage(error)}` };
	}
	const id = `${mix.key} ${mix.madeFrom}`;
	const found = findPremix(mix) ?? premixes.get(id);
	if (found) return found;
	const premix = lastPremix
		.then(() => findPremix(mix) ?? mixIntoCache(stems, mix, mixParams))
		.catch((error): PremixResult => ({ ok: false, error: errorMessage(error) }))
		.finally(() => premixes.delete(id));
	premixes.set(id, premix);
	lastPremix = premix;
	return premix;
}

/** Stands in for the mixer in an export. No trouble with the cache is trouble for the export. */
export async function cachingMixStem(
	stemPaths: readonly string[],
	outputPath: string,
	options: MixOptions = {},
): Promise<MixMeta> {
	const mixAnew = () => defaultMixStemViaPython(stemPaths, outputPath, options);
	const log = (level: string, message: string) => {
		writeMainLog(level, `[mix-cache] cachingMixStem: ${message}`);
	};
	let mix: CachedMix;
	try {
		const { targetSampleRate, targetBitDepth, targetPeakDbfs } = options;
		const params = { sampleRate: targetSampleRate, bitDepth: targetBitDepth, peakDbfs: targetPeakDbfs };
		mix = await describeMix(stemPaths, params);
	} catch (error) {
		log("warn", `stat failed (${errorMessage(error)}) → realMix`);
		return mixAnew();
	}
	const { key } = mix;
	try {
		const mixMeta = readEntry(mix);
		if (mixMeta) {
			await copyWhole(mixCachePathsFor(key).wav, outputPath);
			log("info", `HIT ${key.slice(0, 12)} → ${outputPath}`);
			return { ...mixMeta, output_path: outputPath, cache_hit: true };
		}
	} catch (error) {
		log("warn", `cache read failed (${errorMessage(error)}) → realMix`);
	}
	const mixMeta = await mixAnew();
	try {
		const { bavail, bsize } = await statfs(mixCacheDir());
		if (bavail * bsize < FREE_BYTES) throw new Error("the disk is nearly full");
		await copyWhole(outputPath, mixCachePathsFor(key).wav);
		writeEntry(mix, mixMeta);
		log("info", `FILL ${key.slice(0, 12)}`);
	} catch (error) {
		log("warn", `cache fill failed (${errorMessage(error)})`);
	}
	return mixMeta;
}

async function describeMix(stemPaths: readonly string[], params: MixParamsInput): Promise<CachedMix> {
	const versions = await Promise.all(
		stemPaths.map(async (path) => ({ path, ...versionIn(await stat(path, { bigint: true })) })),
	);
	const stems = versions.map(({ path, modifiedMs, size }) => ({ path, mtime: Math.round(modifiedMs), size }));
	return {
		key: mixCacheKey(stems, params),
		madeFrom: [
			digestOfEngine(),
			...versions.map(({ fileNumber, changedMs }) => `${fileNumber}-${changedMs}`),
		].join(" "),
	};
}

function findPremix(mix: CachedMix): PremixResult | null {
	const { key } = mix;
	try {
		const mixMeta = readEntry(mix);
		return mixMeta && { ok: true, cached: true, key, path: mixCachePathsFor(key).wav, mixMeta };
	} catch {
		// Mixed again, which mends it.
		return null;
	}
}

async function mixIntoCache(
	stems: readonly string[],
	mix: CachedMix,
	{ sampleRate, bitDepth, peakDbfs }: MixParams,
): Promise<PremixResult> {
	const { key } = mix;
	const { wav } = mixCachePathsFor(key);
	const mixMeta = await defaultMixStemViaPython(stems, wav, {
		targetSampleRate: sampleRate,
		targetBitDepth: bitDepth,
		targetPeakDbfs: peakDbfs,
	});
	try {
		writeEntry(mix, mixMeta);
		dropOldestEntries();
	} catch {
		// The mix can be heard all the same.
	}
	return { ok: true, cached: false, key, path: wav, mixMeta };
}

/** Null when there is none of these very stems; throws when it is damaged. */
function readEntry({ key, madeFrom }: CachedMix): MixMeta | null {
	const { wav, json } = mixCachePathsFor(key);
	if (!existsSync(wav) || !existsSync(json)) return null;
	const entry: unknown = JSON.parse(readFileSync(json, "utf8"));
	if (!isMixMeta(entry)) throw new Error(`${json} describes no mix.`);
	const { made_from, ...mixMeta } = entry;
	return made_from === madeFrom ? mixMeta : null;
}

function writeEntry({ key, madeFrom }: CachedMix, reply: MixMeta): void {
	const { wav, json } = mixCachePathsFor(key);
	writeFileSafely(json, JSON.stringify({ ...reply, output_path: wav, made_from: madeFrom }));
}

/** Also what is left of a mix that the end of the program cut off. */
function dropOldestEntries(): void {
	const folder = mixCacheDir();
	const mixes = readdirSync(folder)
		.filter((name) => !name.endsWith(".json"))
		.map((name) => join(folder, name))
		.map((wav) => ({ wav, mtime: statSync(wav, { throwIfNoEntry: false })?.mtimeMs ?? 0 }))
		.toSorted((a, b) => b.mtime - a.mtime);
	for (const { wav } of mixes.slice(MOST_KEPT_MIXES)) {
		rmSync(wav, { force: true });
		rmSync(wav.replace(/\.wav$/, ".json"), { force: true });
	}
}
