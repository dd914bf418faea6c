import { statSync } from "node:fs";
import { writeFileSafely } from "../services/safeFiles.ts";
import { packAlsXml, readAlsXml } from "./setFile.ts";
import { collectTopLevelTracks, type TrackEntry } from "./tracks.ts";

/** A set's text with its track list. The list is read on first use and holds for this text only. */
export interface SetText {
	readonly xml: string;
	readonly tracks: readonly TrackEntry[];
}

export function setText(xml: string): SetText {
	let tracks: TrackEntry[] | undefined;
	return {
		xml,
		get tracks() {
			tracks ??= collectTopLevelTracks(xml);
			return tracks;
		},
	};
}

/**
 * The set files that several steps of one export work on. Every write leaves a whole set on the disk; a
 * read unpacks the file only when it is not as it was last read or written here.
 */
export interface OpenSets {
	/** Throws when the file cannot be read or unpacked. */
	read(path: string): SetText;
	/** Throws when the file cannot be written; the old one is then still there. */
	write(path: string, xml: string): void;
}

export function createOpenSets(): OpenSets {
	const known = new Map<string, { version: string; set: SetText }>();
	const remember = (path: string, set: SetText) => {
		known.set(path, { version: fileVersion(path), set });
		return set;
	};
	return {
		read(path) {
			const last = known.get(path);
			return last?.version === fileVersion(path) ? last.set : remember(path, setText(readAlsXml(path)));
		},
		write(path, xml) {
			writeFileSafely(path, packAlsXml(xml));
			remember(path, setText(xml));
		},
	};
}

/** For a set that has no file yet: packing it takes longer than most steps that work on it. */
export function keepInMemory(xml: string): OpenSets {
	let set = setText(xml);
	return {
		read: () => set,
		write: (_, xml) => {
			set = setText(xml);
		},
	};
}

/** Changes with every write, also with one by another program. */
function fileVersion(path: string): string {
	const { ino, size, mtimeNs } = statSync(path, { bigint: true });
	return `${ino} ${size} ${mtimeNs}`;
}
