import { groupBy } from "../groupBy.ts";
import { hasTitle, keyOf, nameKey, titleKey } from "../roles/stemNames.ts";
import { wordKind } from "../roles/stemVocabulary.ts";
import type { SongTitle } from "./songTitles.ts";
import { areEquallyLong, isTechnical, isWhole, kindOf, type Stem, sharedWords } from "./stem.ts";

/** Looks in every name for the title of its folder and for those that other names show. */
export function findKnownTitles(stems: readonly Stem[]): void {
	const folderTitle = stems[0]?.folder.title ?? null;
	const folderKey = keyOf(folderTitle?.words ?? []);
	const known = new Set([...titlesWithStems(stems), folderKey]);
	const opening = sharedWords(stems)[0];
	if (opening && folderTitle && isShortFor(opening, folderTitle)) known.add(opening);
	// One labelled stem is enough where a dash or underscore ends the title.
	const knownParts = new Set([...known, ...songsWithLabels(stems).keys()]);
	// In the folder "Strings", "Strings" is a stem like the others.
	const isStemName = wordKind(folderKey) === "role" && stems.filter((stem) => !isTechnical(stem)).length > 1;
	for (const stem of stems) {
		if (isStemName && nameKey(stem) === folderKey) continue;
		const { words } = stem.name;
		// In the folder "99 Luftballons" the number belongs to the title.
		if (words.some((_, last) => keyOf(words.slice(0, last + 1)) === folderKey)) stem.start = 0;
		const place = titleAtStart(stem, known, knownParts) ?? titleAtEnd(stem, knownParts);
		Object.assign(stem, place ?? folderTitleAtEnd(stem));
	}
}

export type TitlePlace = Pick<Stem, "from" | "to">;

export function titleAtStart(
	{ name: { words }, start }: Stem,
	known: ReadonlySet<string>,
	knownParts: ReadonlySet<string> = known,
): TitlePlace | null {
	const startOf = (end: number) => keyOf(words.slice(start, end));
	const ends = words.map((_, index) => words.length - index).filter((end) => end > start);
	const to =
		ends.find((end) => (words[end]?.opensPart ?? true) && knownParts.has(startOf(end))) ??
		ends.find((end) => known.has(startOf(end)));
	return to ? { from: start, to } : null;
}

function titleAtEnd({ name: { words }, start }: Stem, knownParts: ReadonlySet<string>): TitlePlace | null {
	const from = words.findIndex(
		(word, index) => index > start && word.opensPart && knownParts.has(keyOf(words.slice(index))),
	);
	return from < 0 ? null : { from, to: words.length };
}

/** "Kick Major Tom" in the folder "Major Tom". But "Synth Bass" in the folder "Bass" is a bass. */
function folderTitleAtEnd({ name: { words }, start, folder }: Stem): TitlePlace | null {
	const title = folder.title?.words ?? [];
	const from = words.length - title.length;
	const isThere = from > start && keyOf(words.slice(from)) === keyOf(title);
	return isThere && title.some(({ key }) => wordKind(key) === "title") ? { from, to: words.length } : null;
}

/** "ND" for "Night Drive", "WF" for "Wildfire", "LMI" for "Let Me In (Live)". */
export function isShortFor(key: string, { words }: SongTitle): boolean {
	const initials = words.map((word) => word.key[0]).join("");
	return (
		key === initials ||
		(/^\p{L}{2,3}$/u.test(key) && new RegExp(`^${[...key].join(".*")}`).test(keyOf(words)))
	);
}

/** The titles that come with stems of several kinds, as the titles of songs do. */
export function titlesWithStems(stems: readonly Stem[]): Set<string> {
	const songs = [...songsWithLabels(stems)].filter(([, files]) => new Set(files.map(kindOf)).size > 1);
	return new Set(songs.map(([title]) => title));
}

/**
 * The titles beside which files name a stem. Where most files that begin with one go on with other titles, it is the
 * band's name, and "The Ravens - Harmony" is a song.
 */
function songsWithLabels(stems: readonly Stem[]): Map<string, Stem[]> {
	const music = stems.filter((stem) => !isTechnical(stem));
	const songs = [...groupBy(stems.filter(hasTitle), titleKey)].filter(([title, files]) => {
		if (files.every(isWhole)) return false;
		const comesLast = files.some((stem) => stem.from > stem.start);
		const named = music.filter((stem) =>
			comesLast ? nameKey(stem).endsWith(title) : nameKey(stem).startsWith(title),
		);
		const others = named.filter((stem) => hasTitle(stem) && titleKey(stem) !== title).length;
		return others < 2 || others * 2 <= named.length || areEquallyLong(named);
	});
	return new Map(songs);
}
