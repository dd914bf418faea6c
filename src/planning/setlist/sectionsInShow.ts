import { placeSections, splitAtSongEnd } from "../../analysis/songs/songSections.ts";
import { FALLBACK_BPM } from "../../core/project/songModel.ts";
import { followClick } from "../../core/sections/bandCount.ts";
import { ensureFullCoverage, type SectionRecord, type SongGrid } from "../../core/sections/sectionEditing.ts";
import { replaceSections } from "../../core/sections/sectionedSong.ts";
import { meterBeatsForSong } from "../../core/sections/sectionGrid.ts";
import { changingClickOf } from "./changingClick.ts";
import { migrateSongFlagsToSeconds } from "./sectionKeys.ts";
import type { SetlistSong } from "./setlistSong.ts";

/** The grid of a song's sections, also of one whose tempo or length is not known yet. */
export function sectionGrid(song: SetlistSong, sections = song.sections): SongGrid & { bpm: number } {
	const bpm = song.bpm || FALLBACK_BPM;
	const meterBeats = meterBeatsForSong(song);
	return {
		bpm,
		meterBeats,
		durationSeconds: song.durationSeconds || sections?.at(-1)?.endSeconds || 1,
		// Most who ask for the grid need none, and a long click takes a while to follow.
		get count() {
			const changingClick = changingClickOf(song);
			return changingClick && followClick(changingClick.bars, meterBeats, bpm);
		},
	};
}

/** What tells where the set will have the sections. */
function describeSections(song: SetlistSong, sections: SectionRecord[]) {
	const { bpm, durationSeconds } = sectionGrid(song, sections);
	const { timeSignature } = song;
	const music = { sections, timeSignature, changingClick: changingClickOf(song) };
	return [music, (durationSeconds * bpm) / 60, bpm] as const;
}

/**
 * A song's sections where the set will have them: on the beats and bars of its tempo, from its start to its
 * end. The song keeps its own list when the tempo changes, since tempos are tried out and nothing may be lost.
 */
export function sectionsInShow(song: SetlistSong, sections = song.sections ?? []): SectionRecord[] {
	if (sections.length === 0) return [];
	const { placed } = placeSections(...describeSections(song, sections));
	return ensureFullCoverage(
		placed.map(({ name, startSeconds, endSeconds, confidence, source, nameSource }) => ({
			name,
			startSeconds,
			endSeconds,
			confidence,
			source,
			...(nameSource && { nameSource }),
		})),
		sectionGrid(song, sections).durationSeconds,
	).sections;
}

/** The song's own list, with the names that its sections have in the show. All else stays, at every tempo. */
export function takeNamesInShow(song: SetlistSong, inShow: readonly SectionRecord[]): SectionRecord[] {
	const { sections = [] } = song;
	const { placed } = placeSections(...describeSections(song, sections));
	const names = new Map(placed.map(({ ownSection }, index) => [ownSection, inShow[index]?.name]));
	return sections.map((section) => {
		const name = names.get(section) ?? section.name;
		return name === section.name ? section : { ...section, name, nameSource: "user" };
	});
}

/** Those of a longer version of the song. Nobody sees them, so edits leave them as they are. */
export function sectionsBeyondEnd(song: SetlistSong, sections = song.sections ?? []): SectionRecord[] {
	return splitAtSongEnd(...describeSections(song, sections)).beyondEnd;
}

/** For a song out of a file: sections from its start to its end, and each option at its section's own key. */
export function settleSections(song: SetlistSong): SetlistSong {
	const keyed = migrateSongFlagsToSeconds(song);
	const { sections = [], durationSeconds } = song;
	if (sections.length === 0) return keyed;
	return Object.assign(keyed, replaceSections(keyed, ensureFullCoverage(sections, durationSeconds)));
}
