import type { SongDeepAnalysis } from "../analysis/songs/songDeepAnalyzer.ts";
import { buildMidiControlPlan } from "../compiler/clips/sectionControlPlan.ts";
import { ABLESET_SECTIONS_TRACK_NAME, titleCaseSectionName } from "../live-set/ableSetNotation.ts";
import { numbered } from "../planning/locatorPlan.ts";
import type { PlannedShow } from "../planning/plannedShow.ts";
import type { TimelineSong } from "../planning/setlistTimeline.ts";
import { TRIGGER_BEATS } from "../writers/clips/clipsOfShow.ts";
import type { PlannedMidiClip, PlannedMidiNote } from "../writers/clips/midiClipXml.ts";

/** The tracks that steer what listens to the show. */
export const CONTROL_TRACKS = {
	sections: ABLESET_SECTIONS_TRACK_NAME,
	loopMarkers: "LOOP MARKER",
	key: "AUTO TUNE/KEY",
	retuneSpeed: "AUTO TUNE/RETUNE SPEED",
	bypass: "AUTO TUNE/BYPASS",
	ableSet: "CONTROLS/AbleSet",
} as const;

interface ControlOptions {
	minSectionConfidence: number;
	writeLoopMarkers: boolean;
	writeAutoTuneClips: boolean;
	writeAbleSetClips: boolean;
}

/** A clip's colour in Live's palette, and the note at its start that devices on the track wait for. */
interface ClipKind {
	color: number;
	pitch: number;
}

export const SECTION_PITCH = 36;
const LOOP_MARKER: ClipKind = { color: 27, pitch: 36 };
const ABLESET: ClipKind = { color: 4, pitch: 36 };
const KEY: ClipKind = { color: 13, pitch: 48 };
const RETUNE_SPEED: ClipKind = { color: 13, pitch: 50 };
const BYPASS: ClipKind = { color: 13, pitch: 52 };

/** Of the section clips in a set of one's own. An export's have theirs in `sectionControlPlan.ts`. */
const SECTION_COLORS: ReadonlyMap<string, number> = new Map([
	["hook", 1],
	["chorus", 1],
	["refrain", 1],
	["verse", 8],
	["part", 8],
	["bridge", 17],
	["prechorus", 17],
	["pre-chorus", 17],
	["outro", 4],
	["end", 4],
	["ending", 4],
	["fadeout", 4],
	["intro", 27],
	["count-in", 27],
	["countin", 27],
	["count", 27],
	["drop", 25],
	["break", 59],
	["breakdown", 59],
	["solo", 13],
]);
const OTHER_SECTION_COLOR = 8;

/** By their tracks. Those of one track never overlap, as the songs may. */
export function planControlClips(show: PlannedShow, options: ControlOptions): Map<string, PlannedMidiClip[]> {
	const { songs } = show.timelinePlan;
	const clips = new Map([[CONTROL_TRACKS.sections as string, planSectionClips(show, options)]]);
	if (options.writeLoopMarkers) {
		clips.set(CONTROL_TRACKS.loopMarkers, buildLoopMarkerClipPlansForSongs(songs));
	}
	if (options.writeAutoTuneClips) {
		const { key, retuneSpeed, bypass } = buildAutoTuneClipPlansForSongs(songs, show.songDeepAnalysis);
		clips.set(CONTROL_TRACKS.key, key);
		clips.set(CONTROL_TRACKS.retuneSpeed, retuneSpeed);
		clips.set(CONTROL_TRACKS.bypass, bypass);
	}
	if (options.writeAbleSetClips) clips.set(CONTROL_TRACKS.ableSet, buildAbleSetClipPlansForSongs(songs));
	return clips;
}

function buildLoopMarkerClipPlansForSongs(songs: readonly TimelineSong[]): PlannedMidiClip[] {
	return clipForEachSong(songs, LOOP_MARKER, (song) => ({ name: `LM ${nameSong(song)}` }));
}

function buildAutoTuneClipPlansForSongs(songs: readonly TimelineSong[], analysis: SongDeepAnalysis) {
	const keys = new Map(analysis.songs.map(({ songId, key }) => [songId, key]));
	return {
		key: clipForEachSong(songs, KEY, (song) => nameKey(nameSong(song), keys.get(song.songId))),
		retuneSpeed: clipForEachSong(songs, RETUNE_SPEED),
		bypass: clipForEachSong(songs, BYPASS),
	};
}

function buildAbleSetClipPlansForSongs(songs: readonly TimelineSong[]): PlannedMidiClip[] {
	return clipForEachSong(songs, ABLESET);
}

/** They lie where an export has them. AbleSet shows their names, and knows the song. */
function planSectionClips(show: PlannedShow, { minSectionConfidence }: ControlOptions): PlannedMidiClip[] {
	const options = { sectionConfidenceThreshold: minSectionConfidence };
	const numberedSongs = show.locatorPlan.ableSet ? [] : show.timelinePlan.songs;
	const songs = new Map(numberedSongs.map((song) => [song.songId, song]));
	return buildMidiControlPlan(show, options).generatedClips.map((section) => {
		const { songId, startBeat, durationBeats } = section;
		const name = titleCaseSectionName(section.name);
		const song = songs.get(songId);
		return {
			name: song ? numbered(song, name) : name,
			startBeat,
			durationBeats,
			color: colorForSectionName(name),
			notes: [triggerNote(SECTION_PITCH)],
		};
	});
}

/** "Verse 2" has the colour of "Verse", and so has "Verse Soft". */
export function colorForSectionName(name: string): number {
	const plain = name.trim().toLowerCase();
	const withoutNumber = plain.replace(/[\s_-]*\d+$/, "");
	const [firstWord = ""] = withoutNumber.split(/[\s_-]+/);
	const known = [plain, withoutNumber, firstWord].find((word) => SECTION_COLORS.has(word));
	return SECTION_COLORS.get(known ?? "") ?? OTHER_SECTION_COLOR;
}

/** From the song's marker on, until it ends or the next one begins. */
function clipForEachSong(
	songs: readonly TimelineSong[],
	{ color, pitch }: ClipKind,
	describe: (song: TimelineSong) => Pick<PlannedMidiClip, "name" | "annotation"> = (song) => ({
		name: nameSong(song),
	}),
): PlannedMidiClip[] {
	return songs.map((song, index) => {
		const { startBeat, stopBeat } = song;
		const endBeat = Math.min(stopBeat, songs[index + 1]?.startBeat ?? stopBeat);
		return {
			...describe(song),
			startBeat,
			durationBeats: endBeat - startBeat,
			color,
			notes: [triggerNote(pitch)],
		};
	});
}

function nameSong(song: TimelineSong): string {
	return numbered(song, song.title);
}

/** "01 Title (A minor)", for locators and clips alike. */
export function nameKey(name: string, key: string | undefined): { name: string; annotation?: string } {
	return key && key !== "unknown" ? { name: `${name} (${key})`, annotation: `key:${key}` } : { name };
}

export function triggerNote(pitch: number, time = 0): PlannedMidiNote {
	return { pitch, time, duration: TRIGGER_BEATS, velocity: 100 };
}
