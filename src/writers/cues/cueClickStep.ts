import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { isRecord } from "../../core/isRecord.ts";
import type { ProjectModel } from "../../core/project/projectModel.ts";
import { createIdAllocator, nextPointeeIdEdits } from "../../live-set/ids.ts";
import { fitPartsToSet } from "../../live-set/live11.ts";
import type { OpenSets } from "../../live-set/openSets.ts";
import { applyEdits, type TextEdit } from "../../live-set/textEdits.ts";
import { collectTopLevelTracks, type TrackEntry } from "../../live-set/tracks.ts";
import { applicationRoot } from "../../services/applicationRoot.ts";
import { readProjectRecord } from "../../services/projectFiles.ts";
import { writeFileSafely } from "../../services/safeFiles.ts";
import { setManual } from "../automationEnvelopes.ts";
import { midiClipEdits } from "../clips/midiClipWriter.ts";
import { backUpSet } from "../setBackups.ts";
import { findTrackByPath } from "../trackPaths.ts";
import {
	buildCueClickNoteMaps,
	CLICK_TRACK,
	COUNTIN_TRACK,
	CUE_TRACK,
	type CueTrack,
	planCueClickClips,
} from "./cueClickPlanner.ts";
import type { SongPlace } from "./cueNotes.ts";
import { injectDrumRacks } from "./drumRacks.ts";
import { keepLoopsInSet } from "./loopsInSet.ts";
import { findSongsWithOwn } from "./songsWithOwn.ts";

export interface CueClickOptions {
	sets: OpenSets;
	projectPath: string;
	alsPath: string;
	project: ProjectModel;
	/**
	 * As the export at work places them. Null for the set of an earlier one, which tells where they are; that
	 * set is backed up first, for the user may have worked on it since.
	 */
	songs: readonly SongPlace[] | null;
}

export interface CueClickResult {
	ok: boolean;
	/** Why nothing was embedded. */
	reason?: "cueclick_off" | "no_rack_assets" | "threw";
	error?: string;
	/** False, too, when every song brings its own. */
	wantClick?: boolean;
	wantCue?: boolean;
	copiedSounds?: number;
	/** Sound files that the program lacks; their pads stay silent. */
	missingSounds?: string[];
	/** The tracks that got a drum rack. */
	injected?: string[];
	/** The others, with the cause. */
	skipped?: string[];
	/** By track. */
	clipsWritten?: Record<string, number>;
}

const RACK_FILES: Record<CueTrack, string> = {
	[CLICK_TRACK]: "clickRack.xml",
	[COUNTIN_TRACK]: "loopguideRack.xml",
	[CUE_TRACK]: "guideRack.xml",
};

const SOUNDS_IN_PROJECT = "Samples/Imported/GigLoomCues";
const CUE_SOUND = new RegExp(`${SOUNDS_IN_PROJECT}/([^"]+)"`, "g");

/**
 * Puts the click, the counts and the spoken cues into a finished set: sounds, drum racks and notes. Can be
 * repeated. Whatever goes wrong, the set stays whole.
 */
export function finalizeCueClick(options: CueClickOptions): CueClickResult {
	const intent = cueClickIntentFromProject(options.project);
	if (!intent.wantClick && !intent.wantCue) {
		return { ok: true, reason: "cueclick_off", ...intent, injected: [], skipped: [], copiedSounds: 0 };
	}
	try {
		return { ...intent, ...embed(options, intent) };
	} catch (error) {
		return { ok: false, reason: "threw", error: errorMessage(error) };
	}
}

interface CueClickIntent {
	wantClick: boolean;
	wantCue: boolean;
}

export function cueClickIntentFromProject({ setlist: { songs } }: ProjectModel): CueClickIntent {
	return {
		wantClick: songs.some(({ click }) => click?.enabled === true),
		wantCue: songs.some(
			({ introCue, sectionCues = {} }) => introCue !== false || Object.values(sectionCues).some(Boolean),
		),
	};
}

function embed(
	{ sets, projectPath, alsPath, project, songs }: CueClickOptions,
	{ wantClick, wantCue }: CueClickIntent,
): CueClickResult {
	const ableSet = project.buildSettings.ableSet === true;
	// Songs and sections are counted in whether or not they have a click.
	const tracks: CueTrack[] = [COUNTIN_TRACK];
	if (wantClick) tracks.unshift(CLICK_TRACK);
	if (wantCue || ableSet) tracks.push(CUE_TRACK);

	const racks = readRacks(tracks);
	if (racks.size === 0) return { ok: false, reason: "no_rack_assets" };
	const { copied, missing } = copyCueSounds(projectPath, soundsOf(racks));
	const set = sets.read(alsPath);
	const withRacks = injectDrumRacks(set.xml, racks, projectPath);
	const show = {
		songs: songs ?? readGoldTimeline(projectPath),
		songsById: new Map(project.setlist.songs.map((song) => [song.id, keepLoopsInSet(song, ableSet)])),
		tracks: set.tracks,
	};
	const ownClicks = findSongsWithOwn("click", show);
	const clips = planCueClickClips({
		...show,
		ownClicks,
		ownGuides: findSongsWithOwn("cue", show),
		noteMaps: buildCueClickNoteMaps(racks),
		ableSet,
	});

	const { xml, injected, skipped } = withRacks;
	const allocId = createIdAllocator(xml);
	const tracksWithRacks = collectTopLevelTracks(xml);
	const clipsWritten: Record<string, number> = {};
	const edits = switchRepeats(tracksWithRacks, ableSet);
	for (const track of tracks) {
		if (clips[track].length === 0) continue;
		const trackEdits = midiClipEdits(tracksWithRacks, track, clips[track], allocId);
		edits.push(...trackEdits);
		clipsWritten[track] = trackEdits.length > 0 ? clips[track].length : 0;
	}
	if (injected.length > 0 || Object.values(clipsWritten).some(Boolean)) {
		if (!songs) backUpSet(projectPath, alsPath);
		const written = applyEdits(xml, [...edits, ...nextPointeeIdEdits(xml, allocId.peekNext())]);
		sets.write(alsPath, fitPartsToSet(written));
	}
	const done = { ok: true, copiedSounds: copied, missingSounds: missing, injected, skipped, clipsWritten };
	return { ...done, wantClick: wantClick && show.songs.some(({ songId }) => !ownClicks.has(songId)) };
}

/**
 * AbleSet opens the track while a section loops. Where it is not running, nothing loops, and nobody should hear of
 * repeats. Without AbleSet, the track counts in.
 */
function switchRepeats(tracks: readonly TrackEntry[], ableSet: boolean): TextEdit[] {
	const track = findTrackByPath(tracks, COUNTIN_TRACK, "MidiTrack");
	return track ? setManual(track.xml, "Speaker", !ableSet, track.start) : [];
}

function readRacks(tracks: readonly CueTrack[]): Map<CueTrack, string> {
	const racks = new Map<CueTrack, string>();
	for (const track of tracks) {
		const file = join(applicationRoot, "assets/devices", RACK_FILES[track]);
		if (existsSync(file)) racks.set(track, readFileSync(file, "utf8"));
	}
	return racks;
}

function soundsOf(racks: ReadonlyMap<CueTrack, string>): Set<string> {
	const references = [...racks.values()].flatMap((rack) => [...rack.matchAll(CUE_SOUND)]);
	return new Set(references.flatMap(([, file]) => file ?? []));
}

function copyCueSounds(projectPath: string, names: Iterable<string>): { copied: number; missing: string[] } {
	const folder = join(projectPath, SOUNDS_IN_PROJECT);
	const missing: string[] = [];
	let copied = 0;
	for (const name of names) {
		const sound = join(applicationRoot, "assets/sounds/gigloom-cues", name);
		if (existsSync(sound)) {
			placeSound(join(folder, name), readFileSync(sound));
			copied += 1;
		} else missing.push(name);
	}
	return { copied, missing };
}

/** The sets of earlier exports play the same files, so they are whole at every moment. */
function placeSound(path: string, sound: Buffer): void {
	if (!existsSync(path) || !readFileSync(path).equals(sound)) writeFileSafely(path, sound);
}

/** Where the last export put the songs; without its file there is nothing to place clips by. */
function readGoldTimeline(projectPath: string): SongPlace[] {
	const songs = readProjectRecord(projectPath, "gold-timeline.json")?.songs;
	return Array.isArray(songs) ? songs.filter(isSongPlace) : [];
}

function isSongPlace(value: unknown): value is SongPlace {
	return (
		isRecord(value) &&
		[value.songId, value.title, value.meter].every((text) => typeof text === "string") &&
		[value.startBeat, value.contentStartBeat, value.endBeat, value.stopBeat, value.bpm, value.barBeats].every(
			Number.isFinite,
		)
	);
}
