import { type BigIntStats, closeSync, openSync, readSync, statSync } from "node:fs";
import { stat } from "node:fs/promises";

/** A file as it lies on its disk. */
export interface FileVersion {
	size: number;
	modifiedMs: number;
	/** When the system last saw it change: a file that is copied over another one brings its own time along. */
	changedMs: number;
	/** Its number on the disk: files of one bounce or one ZIP often have the rest in common. */
	fileNumber: string;
}

/** Null where there is no such file. */
export type LookAtFile = (path: string) => FileVersion | null;

const BLOCK_BYTES = 1 << 20;

/** What counts for a file until it is seen, so that nobody looks for another in its place. */
const NEW_FILE: FileVersion = { size: 0, modifiedMs: Infinity, changedMs: Infinity, fileNumber: "" };

/** Node has four threads for files. One stays free, since the page may be playing a song. */
const LOOKS_AT_ONCE = 3;

export const versionOf: LookAtFile = (path) => {
	try {
		return versionIn(statSync(path, { bigint: true }));
	} catch {
		return null;
	}
};

/**
 * For decisions on many files: on a network drive, one look after another would hold the window up. So `decide` runs
 * again and again, and what it asked for is looked at side by side meanwhile, until it has seen everything.
 */
export async function lookAtFiles<Decision>(decide: (look: LookAtFile) => Decision): Promise<Decision> {
	const seen = new Map<string, FileVersion | null>();
	while (true) {
		const unseen = new Set<string>();
		const decision = decide((path) => {
			const version = seen.get(path);
			if (version === undefined) unseen.add(path);
			return version === undefined ? NEW_FILE : version;
		});
		if (unseen.size === 0) return decision;
		const paths = unseen.values();
		const lookAtNext = async () => {
			for (const path of paths) {
				const status = await stat(path, { bigint: true }).catch(() => null);
				seen.set(path, status && versionIn(status));
			}
		};
		await Promise.all(Array.from({ length: LOOKS_AT_ONCE }, lookAtNext));
	}
}

/** Files on Windows and on network drives have longer numbers than JavaScript. */
export function versionIn({ size, mtimeNs, ctimeNs, ino }: BigIntStats): FileVersion {
	return {
		size: Number(size),
		modifiedMs: Number(mtimeNs) / 1e6,
		changedMs: Number(ctimeNs) / 1e6,
		fileNumber: String(ino),
	};
}

/** Whether what was made of a file still holds. If not, the file can have the same contents all the same. */
export function isSameVersion(one: FileVersion, other: FileVersion | null): boolean {
	return (
		one.size === other?.size &&
		one.modifiedMs === other.modifiedMs &&
		one.changedMs === other.changedMs &&
		one.fileNumber === other.fileNumber
	);
}

/** False also where one of them cannot be read. */
export function haveSameContents(path: string, otherPath: string): boolean {
	const files: number[] = [];
	try {
		for (const each of [path, otherPath]) files.push(openSync(each, "r"));
		const [file = 0, otherFile = 0] = files;
		const block = Buffer.allocUnsafe(BLOCK_BYTES);
		const otherBlock = Buffer.allocUnsafe(BLOCK_BYTES);
		let length = 1;
		for (let position = 0; length > 0; position += length) {
			length = readSync(file, block, 0, BLOCK_BYTES, position);
			const isEqual = readSync(otherFile, otherBlock, 0, BLOCK_BYTES, position) === length;
			if (!isEqual || block.compare(otherBlock, 0, length, 0, length) !== 0) return false;
		}
		return true;
	} catch {
		return false;
	} finally {
		for (const file of files) closeSync(file);
	}
}
