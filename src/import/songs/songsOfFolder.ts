import { groupBy } from "../../core/groupBy.ts";
import { hasTitle, keyOf, labelOf, titleKey } from "../roles/stemNames.ts";
import { classifyStemRole } from "../roles/stemRoleClassifier.ts";
import { SECTION_WORDS } from "../roles/stemVocabulary.ts";
import { compareNames } from "./importNames.ts";
import { type NameWord, writeTitle } from "./nameWords.ts";
import { readFolder } from "./songReadings.ts";
import { isShortFor, type SongTitle } from "./songTitles.ts";
import { splitVersions } from "./songVersions.ts";
import { areEquallyLong, isTechnical, type Stem } from "./stem.ts";

/** Names the song of every stem. */
export function findSongs(stems: readonly Stem[]): void {
	const folders = groupBy(stems, ({ folder }) => folder.path);
	const names = compareNames(folders);
	for (const [path, inside] of folders) {
		const below = [...folders.keys()].filter((other) => other.startsWith(`${path}/`));
		countVoices(inside);
		for (const { stem, from, to } of readFolder(inside, names, below.length > 1)) {
			Object.assign(stem, { start: Math.min(stem.start, from), from, to });
		}
		nameSongs(inside);
	}
	for (const stem of stems) leaveOutWords(stem, names.common);
}

/** "Drums (Custom Backing Track)" are drums where all are called so. */
function leaveOutWords(stem: Stem, common: ReadonlySet<string>): void {
	const { name, start, from, to } = stem;
	const isKept = ({ key }: NameWord, index: number) =>
		index < start || (index >= from && index < to) || !common.has(key);
	const words = name.words.filter(isKept);
	const before = name.words.slice(0, from).filter(isKept).length;
	const shortened = { ...stem, name: { ...name, words }, from: before, to: before + to - from };
	const namesRole = (named: Stem) => classifyStemRole(labelOf(named)).confidence === "high";
	if (namesRole(shortened) || !namesRole(stem)) Object.assign(stem, shortened);
}

/** Among numbered files "2. Stimme" is the second file, not the second voice. */
function countVoices(stems: readonly Stem[]): void {
	if (stems.filter(({ start }) => start === 1).length * 2 <= stems.length) return;
	const isVoice = ({ name: { words } }: Stem) => words.length === 2 && words[1]?.key === "stimme";
	for (const stem of stems.filter(isVoice)) stem.start = 1;
}

function nameSongs(stems: readonly Stem[]): void {
	joinSections(stems);
	const folderTitle = stems[0]?.folder.title ?? null;
	const songs = [...groupBy(stems.filter(hasTitle), titleKey).values()].flatMap((song) =>
		splitVersions(song).map((files, version) => ({ files, version })),
	);
	for (const { files, version } of songs) {
		const isFolder = songs.length === 1 && folderTitle && isNamedAfter(files, folderTitle);
		const title = isFolder ? folderTitle : commonTitle(files, version);
		for (const stem of files) stem.song = title;
	}
	const [first, ...others] = songs;
	const belongsToNone = (stem: Stem) => isTechnical(stem) && (others.length > 0 || stems.every(isTechnical));
	const onlySong = (others.length === 0 && first?.files[0]?.song) || folderTitle;
	for (const stem of stems) if (!hasTitle(stem)) stem.song = belongsToNone(stem) ? null : onlySong;
}

/** "Intro Pad" is a stem of the only song beside it, when that is as long. */
function joinSections(stems: readonly Stem[]): void {
	const isSection = ({ name, from, to }: Stem) =>
		name.words.slice(from, to).every(({ key }) => SECTION_WORDS.has(key));
	const titles = new Set(stems.filter((stem) => !isSection(stem)).map(titleKey));
	if (titles.size !== 1 || !areEquallyLong(stems)) return;
	for (const stem of stems.filter(isSection)) stem.from = stem.to = stem.start;
}

/** "NIGHTDRIVE", "ND" or "Ann Ode - Night Drive" in the folder "Night Drive". */
function isNamedAfter(song: readonly Stem[], title: SongTitle): boolean {
	return song.every(({ name, from, to }) => {
		const words = name.words.slice(from, to);
		const endsWithTitle = words.some((_, index) => keyOf(words.slice(index)) === keyOf(title.words));
		return endsWithTitle || isShortFor(keyOf(words), title.words);
	});
}

/** The spelling that most stems use. */
function commonTitle(song: readonly Stem[], version: number): SongTitle | null {
	const spellings = [
		...groupBy(song, ({ name, from, to }) => writeTitle(name, name.words.slice(from, to))).values(),
	];
	const stem = spellings.sort((a, b) => b.length - a.length)[0]?.[0];
	if (!stem) return null;
	const { name, start, from, to } = stem;
	const number = start === 1 ? (name.words[0] ?? null) : null;
	const isShared = song.every((other) => other.start === start && other.name.words[0]?.key === number?.key);
	return { name, words: name.words.slice(from, to), number: isShared ? number : null, version };
}
