import type { SetlistSong, SetlistStem } from "./setlistSong.ts";
import { musicStems } from "./songsToAnalyse.ts";

/** What sounds when the song is played as one file. A full mix is often muted beside its stems. */
export function stemsInMix({ stems }: Pick<SetlistSong, "stems">): SetlistStem[] {
	return musicStems(stems).filter(({ muted }) => !muted);
}
