import { existsSync, type Stats } from "node:fs";
import { mkdir, readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, join, resolve } from "node:path";
import type { FolderListing, ListedEntry, Place } from "./hostProtocol.ts";
import { devices, userFolder } from "./systemFolders.ts";

/** Where the file dialog can start from. */
export function listPlaces(): Place[] {
	const folders = (["desktop", "documents", "music", "downloads"] as const).map((kind) => ({
		kind,
		path: userFolder(kind),
	}));
	return [
		{ kind: "home" as const, path: homedir() },
		...folders,
		...devices().map((path) => ({ kind: "device" as const, path })),
	]
		.filter(({ path }) => existsSync(path))
		.map((place) => ({ ...place, name: basename(place.path) || place.path }));
}

/** Folders first, then files, as people count: "Song 2" before "Song 10". Hidden entries stay hidden. */
export async function listFolder(folder: string): Promise<FolderListing> {
	const path = resolve(folder);
	const names = (await readdir(path)).filter((name) => !name.startsWith("."));
	const entries = await Promise.all(
		names.map(async (name) => {
			const entryPath = join(path, name);
			const status = await stat(entryPath).catch(() => null);
			return status ? [entryOf(name, entryPath, status)] : [];
		}),
	);
	const parent = dirname(path);
	return {
		path,
		parent: parent === path ? null : parent,
		entries: entries
			.flat()
			.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || byName.compare(a.name, b.name)),
	};
}

/** In a folder that is there: a mistyped path must not become a row of folders. */
export async function makeFolder(folder: string): Promise<FolderListing> {
	await mkdir(resolve(folder));
	return listFolder(folder);
}

const byName = new Intl.Collator(undefined, { numeric: true });

function entryOf(name: string, path: string, status: Stats): ListedEntry {
	return { name, path, isFolder: status.isDirectory(), sizeBytes: status.size, modifiedMs: status.mtimeMs };
}
