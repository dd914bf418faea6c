import { readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../core/isRecord.ts";
import { writeFileSafely } from "../services/safeFiles.ts";
import type { SongSlot } from "../writers/timecode/slotPlanner.ts";
import type { LightshowSongResult } from "./lightshow/lightshowRecords.ts";

/**
 * What the last export's own record says; nothing where there is none, or it is damaged. A slot names the audio of
 * its song also when that song failed: then an older export may have left it.
 */
export function readLastExport(recordPath: string) {
	const { slotPlan, songs, unfinished } = readRecord(recordPath);
	const slots = isRecord(slotPlan) ? slotPlan.songSlots : null;
	return { slots: [...recordsOf(slots), ...recordsOf(unfinished)], songs: recordsOf(songs) };
}

/**
 * To be called before an export. Gives the function that then removes what the last one left: the audio in the
 * slot of a finished song, which makes room for the next, or all of it. A song that fails keeps its own audio.
 */
export function followLastExport(
	recordPath: string,
	songsDir: string,
	slots: readonly SongSlot[],
): (song?: LightshowSongResult) => void {
	const last = readLastExport(recordPath);
	const { unfinished, ...record } = readRecord(recordPath);
	// An export that is cut off writes no record of its own, and the next one has to know what it left.
	writeSideFile(recordPath, JSON.stringify({ ...record, unfinished: [...recordsOf(unfinished), ...slots] }));
	const names = slots.map(({ filename }) => filename);
	return (song) => {
		const outdated = last.slots.filter((slot) => !song || slot.slotIndex === song.slotIndex);
		const lastNames = outdated.map(({ filename }) => filename);
		removeOutdatedFiles(songsDir, lastNames, names);
		if (!song || song.ok) return;
		const isForeign = (slot: Record<string, unknown>) => {
			return slot.filename === song.filename && (song.status === "skipped" || slot.songId !== song.songId);
		};
		if (last.slots.some(isForeign)) removeOutdatedFiles(songsDir, [song.filename], []);
	};
}

/** The songs serve without it. */
export function writeSideFile(path: string, text: string): void {
	try {
		writeFileSafely(path, text);
	} catch {
		// The operator still has all that the desk takes.
	}
}

function readRecord(path: string): Record<string, unknown> {
	try {
		const record: unknown = JSON.parse(readFileSync(path, "utf8"));
		return isRecord(record) ? record : {};
	} catch {
		// The first export into this folder.
		return {};
	}
}

function recordsOf(list: unknown): Record<string, unknown>[] {
	return Array.isArray(list) ? list.filter(isRecord) : [];
}

/** What the exports write ends in its timecode. */
const OWN_NAME = /^[^/\\]+_\d\d(?:-\d\d){3}\.\w+$/;

/**
 * Removes files of the last export that the new one has no name for: the operator loads whole folders, and their
 * timecodes belong to another show now. Anybody can have changed the record, so only names like ours count.
 */
export function removeOutdatedFiles(
	folder: string,
	lastNames: readonly unknown[],
	names: readonly string[],
): void {
	const current = new Set(names.map(nameOnDisk));
	for (const name of lastNames) {
		if (typeof name !== "string" || !OWN_NAME.test(name) || current.has(nameOnDisk(name))) continue;
		removeFile(join(folder, name));
	}
}

/** Removes what a cut-off work left of new audio: of all files, or of those whose names begin so. */
export function removeUnfinishedFiles(folder: string, beginning = ""): void {
	for (const name of readdirSync(folder)) {
		if (name.startsWith(beginning) && /\.wav\.[\w-]+\.part$/.test(name)) removeFile(join(folder, name));
	}
}

function removeFile(path: string): void {
	try {
		rmSync(path, { force: true });
	} catch {
		// Another program holds it, or it is a folder.
	}
}

/** Some disks do not tell "Intro" from "intro", and write "é" in another way. */
function nameOnDisk(name: string): string {
	return name.normalize("NFC").toLowerCase();
}
