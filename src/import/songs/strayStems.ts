import { keyOf } from "../roles/stemNames.ts";
import type { NameWord } from "./nameWords.ts";
import type { Song } from "./songReadings.ts";
import { endsWithTempo } from "./songTitles.ts";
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
				return song && !namesVersion(place.rest) && (isInstrument(label) || label.oddWords === 0)
					? [[place, song]]
					: [];
			})
			.slice(0, 1);
	return new Map(songs.flatMap(([lone, ...others]) => (lone && others.length === 0 ? findSong(lone) : [])));
}
