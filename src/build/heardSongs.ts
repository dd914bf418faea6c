import { digestOfEngine } from "../analysis/engine/engineDigest.ts";
import type { AudioOut } from "../analysis/engine/engineRecords.ts";
import type { DeepAnalysisGroup } from "../analysis/stems/engineResults.ts";
import { errorMessage } from "../core/errorMessage.ts";
import { isRecord } from "../core/isRecord.ts";
import { logger } from "../core/logger.ts";
import { resolveWritePath } from "../core/project/projectLayout.ts";
import { writeJson } from "../import/projectFs.ts";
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
	const engine = digestOfEngine();
	const record = readProjectRecord(projectPath, FILE);
	const known = new Map(
		Object.entries(isRecord(record?.songs) && record.engine === engine ? record.songs : {}),
	);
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
			const heard = songs.flatMap((song, index) => {
				const reply = replies[index] ?? {};
				return isComplete(reply) ? [[keyOf(song), renameResults(reply, song.paths, contentsOf(song))]] : [];
			});
			try {
				writeJson(resolveWritePath(projectPath, FILE), { engine, songs: Object.fromEntries(heard) });
			} catch (error) {
				logger.warn("What was heard could not be noted.", errorMessage(error));
			}
		},
	};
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
