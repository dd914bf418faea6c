import { keyOf } from "../roles/stemNames.ts";
import type { NameWord, NameWords } from "./nameWords.ts";
import type { Song } from "./songReadings.ts";
import { endsWithTempo } from "./songTitles.ts";
import type { Stem } from "./stem.ts";
import { isInstrument, labelOfWords, namesVersion } from "./stemLabels.ts";
import { type Place, placeTitle, titleOf } from "./titlePlaces.ts";

/** Finds stems that are called otherwise than their song: "Vox Home" beside "Home Drums", "Home Mix" beside the folder "Home". */
export function findStrayStems(songs: readonly Song[], common: ReadonlySet<string>): Map<Place, Song> {
	const keyFor = (title: readonly NameWord[]) =>
		keyOf(title.filter(({ key }) => !common.has(key))) || keyOf(title);
	const known = new Map<string, Song>();
	for (const song of songs.filter(({ length }) => length > 1)) {
		const title =
			song.map(titleOf).find(({ length }) => length > 0) ?? song[0]?.stem.folder.title?.words ?? [];
		known.set(keyFor(title), song);
		if (endsWithTempo({ words: title })) known.set(keyFor(title.slice(0, -1)), song);
	}
	known.delete("");
	const findSong = ({ stem }: Place) =>
		[...stem.name.words.slice(stem.start).keys()]
			.reverse()
			.flatMap((words) => [placeTitle(stem, words, false), placeTitle(stem, words, true)])
			.flatMap((place): [Place, Song][] => {
				const song = known.get(keyFor(titleOf(place)));
				const label = labelOfWords(place.rest);
				const isStem = isInstrument(label) || label.oddWords === 0;
				return song && isStem && !namesVersion(place.rest) && !isInOtherKey(stem, song)
					? [[place, song]]
					: [];
			})
			.slice(0, 1);
	return new Map(songs.flatMap(([lone, ...others]) => (lone && others.length === 0 ? findSong(lone) : [])));
}

/** "Home (Key of A) Track" beside the stems of "Home-G". */
function isInOtherKey(stem: Stem, song: Song): boolean {
	const keysIn = ({ facts }: NameWords) =>
		facts.flatMap(({ kind, text }) => (kind === "key" ? (/[A-H][#♯b♭]?m?$/.exec(text)?.[0] ?? text) : []));
	const names = song.flatMap(({ stem: { name, folder } }) => [
		name,
		...(folder.title ? [folder.title.name] : []),
	]);
	const keys = names.flatMap(keysIn);
	return keysIn(stem.name).some((key) => !keys.includes(key));
}
