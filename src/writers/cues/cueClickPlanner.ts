import { roundTo } from "../../core/numbers.ts";
import type { SongModel } from "../../core/project/songModel.ts";
import { findTagBlocks, readAttrInt } from "../../live-set/tagBlocks.ts";
import { clickEndBeat } from "../../planning/songHandover.ts";
import type { PlannedMidiClip } from "../clips/midiClipXml.ts";
import {
	type CueNote,
	type CuePlanSong,
	createCuePlanSong,
	planClickNotes,
	planCountInNotes,
	planIntroCue,
	planLoopRepeatNotes,
	planSectionCountInNotes,
	planSectionCueNotes,
	type SongPlace,
	type Words,
} from "./cueNotes.ts";
import { cueIdOf } from "./cuePads.ts";

/** The tracks that carry the drum racks: the metronome, the spoken counts and the spoken cues. */
export const CLICK_TRACK = "CLICK";
export const COUNTIN_TRACK = "Guide +LOOPGUIDE";
export const CUE_TRACK = "Guide +GUIDE";

export type CueTrack = typeof CLICK_TRACK | typeof COUNTIN_TRACK | typeof CUE_TRACK;

/** Which note plays which sound of the racks. */
export interface CueClickNoteMaps {
	click: { down: number; up: number; eighth: number };
	countin: Words;
	cueById: Words;
}

/** The sounds of the count, their words and their notes in the racks that GigLoom ships. */
const COUNT_PADS = [
	["REPEAT", "repeat", 56],
	["TWO", "2", 57],
	["THREE", "3", 58],
	["FOUR", "4", 59],
] as const;

/** A clip on its way, in beats of the arrangement. */
interface CueClip {
	name: string;
	color: number;
	startBeat: number;
	endBeat: number;
	notes: CueNote[];
}

export interface CuePlanOptions {
	songs: readonly SongPlace[];
	songsById: ReadonlyMap<string, SongModel>;
	noteMaps: CueClickNoteMaps;
	/** The songs whose own click or guide sounds, by their ids. */
	ownClicks: ReadonlySet<string>;
	ownGuides: ReadonlySet<string>;
	/** AbleSet counts with the voice of the cues and announces the songs itself. */
	ableSet: boolean;
}

/** Every click, count and cue of the show: one clip for each song on each track that has something to play. */
export function planCueClickClips(options: CuePlanOptions): Record<CueTrack, PlannedMidiClip[]> {
	const { songs: places, songsById } = options;
	const songs: CuePlanSong[] = [];
	for (const [index, place] of places.entries()) {
		const neighbours = { previous: songs.at(-1) ?? null, next: places[index + 1] ?? null };
		songs.push(createCuePlanSong(place, songsById.get(place.songId) ?? {}, neighbours));
	}
	const plans = songs.map((song, index) => planSong(song, places[index + 1] ?? null, options));
	const clipsOf = (track: CueTrack) =>
		takeTurns(plans.map((plan) => plan[track]).filter(hasNotes)).map(makeClip);
	return {
		[CLICK_TRACK]: clipsOf(CLICK_TRACK),
		[COUNTIN_TRACK]: clipsOf(COUNTIN_TRACK),
		[CUE_TRACK]: clipsOf(CUE_TRACK),
	};
}

function planSong(
	song: CuePlanSong,
	next: SongPlace | null,
	{ songsById, noteMaps: { click, countin, cueById }, ownClicks, ownGuides, ableSet }: CuePlanOptions,
): Record<CueTrack, CueClip> {
	const { place } = song;
	const { title, startBeat, contentStartBeat, endBeat } = place;
	const hasClick = ({ songId }: SongPlace) =>
		ownClicks.has(songId) || songsById.get(songId)?.click?.enabled !== false;
	// A click of the song's own may begin with the music, and the generated one leads to it.
	const clickEnd = ownClicks.has(place.songId)
		? song.grid.silentUntilBeat
		: clickEndBeat(place, next && { ...next, hasClick: hasClick(next) });
	// A guide of the song's own speaks from its first bar on, so the count before it is still needed.
	const isFree = ({ beat }: CueNote) => !ownGuides.has(place.songId) || beat < song.grid.firstBarBeat;

	const numbers = ableSet ? cueById : countin;
	const allCounts = [...planCountInNotes(song, numbers), ...planSectionCountInNotes(song, numbers)];
	const names = planSectionCueNotes(song, cueById);
	// In short bars, a name can have no free place: it tells more than a number.
	const counts = allCounts.filter((note) => isFree(note) && !names.some(({ beat }) => beat === note.beat));
	const repeats = planLoopRepeatNotes(song, countin).filter(isFree);
	const intro = ableSet ? [] : planIntroCue(song, cueById, names);
	const cues = [...names, ...intro].filter(isFree);
	const cueClip = clipAround(`Cues — ${title}`, 6, ableSet ? [...counts, ...cues] : cues);
	return {
		[CLICK_TRACK]: {
			name: `CLICK — ${title}`,
			color: 13,
			startBeat: contentStartBeat,
			endBeat: clickEnd,
			notes: planClickNotes(song, click, clickEnd),
		},
		[COUNTIN_TRACK]: clipAround(`Count-in — ${title}`, 14, ableSet ? repeats : [...counts, ...repeats]),
		[CUE_TRACK]: {
			...cueClip,
			startBeat: Math.min(cueClip.startBeat, startBeat),
			endBeat: Math.max(cueClip.endBeat, endBeat),
		},
	};
}

/** At least a beat long, from a whole beat on. */
function clipAround(name: string, color: number, notes: CueNote[]): CueClip {
	const startBeat = Math.floor(Math.min(...notes.map(({ beat }) => beat)));
	const endBeat = Math.max(startBeat + 1, ...notes.map(({ beat, durationBeats }) => beat + durationBeats));
	return { name, color, startBeat, endBeat, notes };
}

const hasNotes = ({ notes }: CueClip) => notes.length > 0;

/**
 * A track plays one clip at a time, and cues can come before their song begins: each clip ends where the
 * next one starts, which takes over the notes behind that point.
 */
function takeTurns(clips: readonly CueClip[]): CueClip[] {
	const inOrder = clips.toSorted((a, b) => a.startBeat - b.startBeat);
	const allNotes = inOrder.flatMap(({ notes }) => notes);
	let lastEnd = 0;
	const turns = inOrder.map((clip, index) => {
		const nextStart = inOrder[index + 1]?.startBeat ?? Number.POSITIVE_INFINITY;
		lastEnd = Math.max(lastEnd, clip.endBeat);
		const notes = allNotes.filter(({ beat }) => beat >= clip.startBeat && beat < nextStart);
		return { ...clip, endBeat: Math.min(lastEnd, nextStart), notes };
	});
	return turns.filter(hasNotes);
}

/** A voice says one word at a time: of the notes on one beat, the first that was planned stays. */
function makeClip({ name, color, startBeat, endBeat, notes }: CueClip): PlannedMidiClip {
	const inOrder = notes.toSorted((a, b) => a.beat - b.beat);
	return {
		name,
		color,
		startBeat: roundTo(3, startBeat),
		durationBeats: roundTo(3, endBeat - startBeat),
		notes: inOrder
			.filter(({ beat }, index) => inOrder[index - 1]?.beat !== beat)
			.map(({ pitch, beat, durationBeats, velocity }) => ({
				pitch,
				time: roundTo(3, beat - startBeat),
				duration: durationBeats,
				velocity,
			})),
	};
}

/**
 * Reads from the racks which note plays which sound, by the name of the sound's file without its ending. For
 * a click or count rack that is missing, the set may still hold the one of an earlier export.
 */
export function buildCueClickNoteMaps(racksByTrack: ReadonlyMap<string, string>): CueClickNoteMaps {
	const padsOf = (track: CueTrack) => readPads(racksByTrack.get(track) ?? "");
	const clicks = padsOf(CLICK_TRACK);
	const counts = padsOf(COUNTIN_TRACK);
	return {
		click: {
			up: clicks.get("Brix Click up") ?? 36,
			down: clicks.get("Brix Click down") ?? 37,
			eighth: clicks.get("click 8th") ?? 38,
		},
		countin: new Map(COUNT_PADS.map(([sound, word, note]) => [word, counts.get(sound) ?? note])),
		cueById: new Map(Array.from(padsOf(CUE_TRACK), ([sound, note]) => [cueIdOf(sound), note])),
	};
}

/** The notes of a rack's pads, by their sounds. Live stores a pad's note as its distance from 128. */
function readPads(rack: string): Map<string, number> {
	const pads = new Map<string, number>();
	for (const { content } of findTagBlocks(rack, "DrumBranch")) {
		const receivingNote = readAttrInt(content, "ReceivingNote");
		const sound = /Samples\/Imported\/GigLoomCues\/([^"]+)\.\w+"/.exec(content)?.[1];
		if (receivingNote !== undefined && sound) pads.set(sound, 128 - receivingNote);
	}
	return pads;
}
