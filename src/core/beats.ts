/** Copies of the songs, laid end to end on one axis of beats that starts at beat 1. */
export function computeAbsoluteSongBeats<Song extends { lengthBeats?: number | null }>(
	songs: readonly Song[] = [],
): (Song & { absoluteStartBeat: number; absoluteEndBeat: number })[] {
	let nextBeat = 1;
	return songs.map((song) => {
		const absoluteStartBeat = nextBeat;
		nextBeat += Math.max(1, song.lengthBeats ?? 0);
		return { ...song, absoluteStartBeat, absoluteEndBeat: nextBeat - 1 };
	});
}
