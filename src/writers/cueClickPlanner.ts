import { roundTo } from "../analysis/numbers.ts";
import type { SongModel } from "../core/songModel.ts";
import { findTagBlocks, readAttrInt } from "../live-set/tagBlocks.ts";
import {
	type CueNote,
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
import type { PlannedMidiClip } from "./midiClipXml.ts";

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

/** Where a rack file is missing, the set may still hold the rack of an earlier export, which plays these. */
const CLICK_NOTES = { up: 36, down: 37, eighth: 38 };
const COUNTIN_NOTES = [
	["repeat", 56],
	["2", 57],
	["3", 58],
	["4", 59],
] as const;

const COUNT_SOUNDS = new Map([
	["REPEAT", "repeat"],
	["TWO", "2"],
	["THREE", "3"],
	["FOUR", "4"],
]);

/** A clip on its way, in beats of the arrangement. */
interface CueClip {
	name: string;
	color: number;
	startBeat: number;
	endBeat: number;
	notes: CueNote[];
}

export interface CueClickOptions {
	songs: readonly SongPlace[];
	songsById: ReadonlyMap<string, SongModel>;
	noteMaps: CueClickNoteMaps;
	/** AbleSet counts with the voice of the cues and announces the songs itself. */
	ableSet: boolean;
}

/** Every click, count and cue of the show: one clip for each song on each track that has something to play. */
export function planCueClickClips(options: CueClickOptions): Record<CueTrack, PlannedMidiClip[]> {
	const plans = options.songs.map((place, index) => planSong(place, options.songs[index + 1], options));
	const clipsOf = (track: CueTrack) =>
		takeTurns(plans.map((plan) => plan[track]).filter(hasNotes)).map(makeClip);
	return {
		[CLICK_TRACK]: clipsOf(CLICK_TRACK),
		[COUNTIN_TRACK]: clipsOf(COUNTIN_TRACK),
		[CUE_TRACK]: clipsOf(CUE_TRACK),
	};
}

function planSong(
	place: SongPlace,
	next: SongPlace | undefined,
	{ songsById, noteMaps: { click, countin, cueById }, ableSet }: CueClickOptions,
): Record<CueTrack, CueClip> {
	const { title, startBeat, contentStartBeat, endBeat } = place;
	const song = createCuePlanSong(place, songsById.get(place.songId));
	// Nobody can follow two clicks: where songs overlap, the next one's takes over.
	const clickEnd = Math.min(endBeat, next?.contentStartBeat ?? endBeat);

	const numbers = ableSet ? cueById : countin;
	const counts = [...planCountInNotes(song, numbers), ...planSectionCountInNotes(song, numbers)];
	const repeats = planLoopRepeatNotes(song, countin);
	const cues = [...planSectionCueNotes(song, cueById), ...(ableSet ? [] : planIntroCue(song, cueById))];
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
	const turns: CueClip[] = [];
	for (const clip of clips.toSorted((a, b) => a.startBeat - b.startBeat)) {
		const last = turns.at(-1);
		if (!last || last.endBeat <= clip.startBeat) {
			turns.push(clip);
			continue;
		}
		const { startBeat } = clip;
		const takenOver = last.notes.filter(({ beat }) => beat >= startBeat);
		turns.splice(
			-1,
			1,
			{ ...last, endBeat: startBeat, notes: last.notes.filter(({ beat }) => beat < startBeat) },
			{ ...clip, endBeat: Math.max(clip.endBeat, last.endBeat), notes: [...clip.notes, ...takenOver] },
		);
	}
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

/** Reads from the racks which note plays which sound, by the name of the sound's file without its ending. */
export function buildCueClickNoteMaps(racksByTrack: ReadonlyMap<string, string>): CueClickNoteMaps {
	const sounds = (track: CueTrack) => readPads(racksByTrack.get(track) ?? "");
	const click = sounds(CLICK_TRACK);
	const counts = Array.from(
		sounds(COUNTIN_TRACK),
		([sound, note]) => [COUNT_SOUNDS.get(sound) ?? sound, note] as const,
	);
	return {
		click: {
			up: click.get("Brix Click up") ?? CLICK_NOTES.up,
			down: click.get("Brix Click down") ?? CLICK_NOTES.down,
			eighth: click.get("click 8th") ?? CLICK_NOTES.eighth,
		},
		countin: new Map([...COUNTIN_NOTES, ...counts]),
		cueById: new Map(Array.from(sounds(CUE_TRACK), ([sound, note]) => [cueIdOf(sound), note])),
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

/** "English Female - Key Change Up" is the cue "key_change_up". */
function cueIdOf(sound: string): string {
	return sound
		.replace(/^English Female - /, "")
		.trim()
		.toLowerCase()
		.replace(/\s+/g, "_");
}
