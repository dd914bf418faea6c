import { digestOfEngine } from "../analysis/engine/engineDigest.ts";
import type { AudioOut } from "../analysis/engine/engineRecords.ts";
import type { DeepAnalysisGroup } from "../analysis/stems/engineResults.ts";
import { errorMessage } from "../core/errorMessage.ts";
import { isRecord } from "../core/isRecord.ts";
import { logger } from "../core/logger.ts";
import { resolveWritePath } from "../core/project/projectLayout.ts";
import { writeJson } from "../import/projectFs.ts";
import { sha256 } from "../services/digest.ts";
import { readProjectRecord } from "../services/projectFiles.ts";
import type { StemCopy } from "./project/stemAssetManager.ts";

/**
 * What the audio engine heard in the songs of the last export. The next one listens only to songs whose stems,
 * roles or depth have changed: hearing a show takes minutes.
 */
export interface HeardSongs {
	find(song: DeepAnalysisGroup): AudioOut | null;
	/** To be called with all songs of an export and what was heard in them. A failure is tried again next time. */
	keep(songs: readonly DeepAnalysisGroup[], replies: readonly AudioOut[]): void;
}

const FILE = "heard-songs.json";

export function openHeardSongs(projectPath: string, copies: Iterable<StemCopy>, deep: boolean): HeardSongs {
	const { songs: stored, engine } = readProjectRecord(projectPath, FILE) ?? {};
	const known = new Map(Object.entries(isRecord(stored) && engine === digestOfHearing(stored) ? stored : {}));
	const contentOf = new Map(Array.from(copies, ({ path, contentId }) => [path, contentId]));
	const contentsOf = ({ paths }: DeepAnalysisGroup) => paths.map((path) => contentOf.get(path) ?? path);
	const keyOf = (song: DeepAnalysisGroup) => JSON.stringify([deep, contentsOf(song), song.roles]);
	return {
		find(song) {
			const reply = known.get(keyOf(song));
			// The project's folder can have another name since.
			return isRecord(reply) ? renameResults(reply, contentsOf(song), song.paths) : null;
		},
		keep(songs, replies) {
			const entries = songs.flatMap((song, index) => {
				const reply = replies[index] ?? {};
				return isComplete(reply) ? [[keyOf(song), renameResults(reply, song.paths, contentsOf(song))]] : [];
			});
			const heard = Object.fromEntries(entries);
			try {
				const record = { engine: digestOfHearing(heard), songs: heard };
				writeJson(resolveWritePath(projectPath, FILE), record);
			} catch (error) {
				logger.warn("What was heard could not be noted.", errorMessage(error));
			}
		},
	};
}

/** Nothing is taken from another engine, nor from a damaged record. */
function digestOfHearing(songs: object): string {
	return sha256(digestOfEngine() + JSON.stringify(songs));
}

function renameResults(reply: AudioOut, from: readonly string[], to: readonly string[]): AudioOut {
	const results = new Map(Object.entries(reply.results ?? {}));
	const renamed = from.flatMap((name, index) => {
		const result = results.get(name);
		return result ? [[to[index], result]] : [];
	});
	return { ...reply, results: Object.fromEntries(renamed) };
}

/** Memory that was short today can be there tomorrow. */
function isComplete({ ok, results = {}, deepSkipped }: AudioOut): boolean {
	const isHeard = Object.values(results).every(({ ok }) => ok !== false);
	return ok === true && isHeard && deepSkipped !== "insufficient_memory";
}
