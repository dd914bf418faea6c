import { existsSync } from "node:fs";
import { basename, dirname, isAbsolute, join, parse } from "node:path";
import { isEarlier } from "../../core/fileTimes.ts";
import { groupBy } from "../../core/groupBy.ts";
import { type Message, tell } from "../../core/messages.ts";
import { extOf, SET_AUDIO_EXTENSIONS } from "../../core/text.ts";
import { listAudioNames } from "../../import/filesInFolder.ts";
import { classifyStemRole } from "../../import/roles/stemRoleClassifier.ts";
import { readWords } from "../../import/songs/nameWords.ts";
import { nameOfVersions } from "../../import/songs/versionMarks.ts";
import { versionOf } from "../../services/fileVersion.ts";
import type { StemAssetPlacement } from "./stemAssetManager.ts";

const MOST_NAMED_FILES = 5;

/** Names the songs of which the set may not play the latest stems. On another computer that can be all: one note. */
export function tellOfDoubts(placement: StemAssetPlacement): Message[] {
	const placed = placement.copiedAssets.filter(({ status }) => status === "copied");
	const paths = [...placed, ...placement.skippedAssets].flatMap(({ sourcePath }) => sourcePath ?? []);
	const renamed = findRenamedStems(paths);
	const isRenamed = ({ sourcePath }: { sourcePath: string | null }) => renamed.has(sourcePath ?? "");
	const doubts = [
		...placement.doubtfulAssets.filter((stem) => !isRenamed(stem)),
		...placed.filter(isRenamed).map((stem) => ({ ...stem, reason: tell("stems_renamed_old_play") })),
	];
	return Array.from(groupBy(doubts, ({ reason }) => reason.code)).flatMap(([code, stems]): Message[] => {
		const areMissing = code === "source_missing_copy_plays";
		if (areMissing && stems.length <= MOST_NAMED_FILES) {
			return stems.map(({ songName: song, reason }) => ({ code, values: { ...reason.values, song } }));
		}
		const ofSongs = areMissing ? "sources_missing_copies_play" : code;
		const songs = new Map(stems.map(({ songId, songName }) => [songId, songName]));
		const isWholeShow = placed.every(({ songId }) => songs.has(songId));
		if (isWholeShow) return [{ code: ofSongs, values: {} }];
		return Array.from(songs.values(), (song) => ({ code: ofSongs, values: { song } }));
	});
}

/** Those that are gone while other music lies in their folder, and those beside which a newer version lies. */
function findRenamedStems(paths: readonly string[]): Set<string> {
	const renamed = Array.from(groupBy(paths.filter(isAbsolute), dirname)).flatMap(([folder, stems]) => {
		const known = new Set(stems.flatMap((path) => [basename(path), parse(path).name]).map(normalize));
		// Compressed files of the same names are there to listen to, and are often made later.
		const others = listAudioNames(folder).filter((name) => {
			return !known.has(normalize(SET_AUDIO_EXTENSIONS.includes(extOf(name)) ? name : parse(name).name));
		});
		const versions = groupBy(others, nameOfStem);
		return stems.filter((path) => {
			if (!existsSync(path)) return others.some((name) => !classifyStemRole(name).technicalRole);
			return versions.get(nameOfStem(path))?.some((name) => isNewer(join(folder, name), path));
		});
	});
	return new Set(renamed);
}

function normalize(name: string): string {
	return name.normalize();
}

function isNewer(path: string, otherPath: string): boolean {
	const [file, other] = [path, otherPath].map(versionOf);
	return Boolean(file && other && isEarlier(other.modifiedMs, file.modifiedMs));
}

/**
 * Without what tells one mix from the next. A note may guess more than the import, which mutes stems: "Home FINAL Kick"
 * is "Home Kick", and "Kick 0102" is "Kick".
 */
function nameOfStem(path: string): string {
	const { words, facts } = readWords(nameOfVersions(parse(path).name));
	// In another key, or with a click, it is there for another evening.
	const lasting = facts.filter(({ kind }) => kind === "key" || kind === "click").map(({ text }) => text);
	const name = ["", ...words.map(({ key }) => key), ...lasting].join(" ");
	return name.replace(/ (?:(?:v(?= \d)|final|new|neu)(?: \d+)*|\d{4,})(?= |$)/g, "");
}
