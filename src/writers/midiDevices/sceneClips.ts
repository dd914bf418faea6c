import type { MidiDeviceEntry } from "../../core/project/projectModel.ts";
import type { SongModel } from "../../core/project/songModel.ts";
import type { PlannedShow } from "../../planning/plannedShow.ts";
import { sceneOfSection } from "./profiles.ts";

/** A section as the set shows it. */
export interface SectionClip {
	songId: string;
	name: string;
	startBeat: number;
	durationBeats: number;
	/** An index of Live's palette. */
	color: number;
}

/** Gives a device its scene where the clip begins. */
export interface SceneClip extends Omit<SectionClip, "songId"> {
	/** From 0. */
	scene: number;
}

export interface ShowSections {
	show: PlannedShow;
	sectionClips: readonly SectionClip[];
	songs: readonly Pick<SongModel, "id" | "midiScenes">[];
}

/** Places are rounded on their way through the plans. */
const ROUNDING_BEATS = 0.01;

/** One clip for each section of the show, so that no device keeps the scene of the one before. */
export function planSceneClipsForDevice(
	device: MidiDeviceEntry,
	{ show, sectionClips, songs }: ShowSections,
): SceneClip[] {
	const chosenScenes = new Map(songs.map(({ id, midiScenes }) => [id, midiScenes?.[device.id]]));
	const songStarts = new Map(
		show.timelinePlan.songs.map(({ songId, contentStartBeat }) => [songId, contentStartBeat]),
	);
	const sectionsOf = new Map(show.songDeepAnalysis.songs.map(({ songId, sections }) => [songId, sections]));
	return sectionClips.map(({ songId, name, startBeat, durationBeats, color }) => {
		const beatInSong = startBeat - (songStarts.get(songId) ?? 0);
		const sections = sectionsOf.get(songId) ?? [];
		const index = sections.findLastIndex((section) => section.startBeat <= beatInSong + ROUNDING_BEATS);
		const scene = sceneOfSection(device, chosenScenes.get(songId), sections, Math.max(0, index));
		return { name, startBeat, durationBeats, color, scene };
	});
}
