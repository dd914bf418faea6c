import { basename, join } from "node:path";
import { classifyRole, STEM_ROLES } from "../../analysis/stems/stemRoles.ts";
import type { BuildPlan, StemPlacement } from "../../build-plan/buildPlan.ts";
import { extOf } from "../../core/text.ts";
import { listFilesInFolder } from "../../import/filesInFolder.ts";
import { normalizeSongName } from "../../import/songs/knownSongsMatcher.ts";
import { getGoldPlaybackProfile } from "../../live-set/goldPlaybackProfile.ts";
import { DIRECT_WRITER_PREFIX } from "../../live-set/setIntegrity.ts";

/** One step of the direct writer: those of an execution plan, and those that it plans itself. */
export interface SetCommand {
	id: string;
	type: string;
	songId?: string | null;
	/** Of a new track; without it, `targetTrack` names it. */
	name?: string;
	/** The group that a new track stands in. */
	parent?: string | null;
	targetTrack?: string;
	trackName?: string;
	clipName?: string;
	filePath?: string | null;
	relativePath?: string | null;
	startBeat?: number;
	/** Beats. */
	duration?: number | null;
}

const FLAT_TRACKS = ["FULL MIX", "BACKING TRACK", "INSTRUMENTAL", "CLICK", "CUE", "LTC", "FX / MISC"];

/** The flat layout: a few tracks for all songs, and one for each. */
export function buildDefaultTrackOperations({ songs }: Pick<BuildPlan, "songs">): SetCommand[] {
	const create = (id: string, name: string, songId?: string): SetCommand => ({
		id: `cmd_create_${id}`,
		type: id.startsWith("midi") ? "create_midi_track" : "create_audio_track",
		name,
		targetTrack: name,
		songId,
	});
	const namedSongs = songs
		.map(({ songId, songName }) => ({ songId, name: songName.trim().replace(/\s+/g, " ") }))
		.filter(({ name }) => name !== "");
	const commands = [
		...FLAT_TRACKS.map((name, index) => create(`audio_fixed_${index + 1}`, `GIG LOOM ${name}`)),
		...namedSongs.map(({ songId, name }, index) =>
			create(`audio_song_${index + 1}`, DIRECT_WRITER_PREFIX + name, songId),
		),
		create("midi_control_1", "GIG LOOM MIDI CONTROL"),
	];
	return commands.filter(({ name }, index) => commands.findIndex((other) => other.name === name) === index);
}

/** The reference layout, to be made in an empty set. */
export function buildGoldProfileOperations(): SetCommand[] {
	return getGoldPlaybackProfile().operations.map(({ type, name, parent }, index) => ({
		id: `cmd_gold_${index + 1}`,
		type,
		name,
		targetTrack: name,
		parent,
	}));
}

export interface SongTimeline {
	timelineMode: string;
	songTimeline: { songId: string; song: string; startBeat: number; durationBeats: number; endBeat: number }[];
}

/** Where the stems of a plan play, and where its songs begin. */
export interface GoldClipPlan extends SongTimeline {
	commands: SetCommand[];
	laneAssignments: { file: string; song: string; role: string; targetTrack: string; laneIndex: number }[];
	overflowAssignments: { file: string; song: string; role: string; reason: string }[];
}

export function buildGoldClipOperations(
	projectPath: string,
	{ songs, stemPlacements }: Pick<BuildPlan, "songs" | "stemPlacements">,
): GoldClipPlan {
	const describe = (placement: StemPlacement) => ({
		file: basename(placement.targetFilePath),
		song: placement.songName,
		role: classifyRoleFromPlacement(placement).role,
	});
	const placed = stemPlacements.filter(({ overflow }) => !overflow);
	const clips = placed.map(({ songId, targetTrackName, clipName, targetFilePath, clipStartBeat }, index) =>
		createClip(`cmd_gold_clip_${index + 1}`, targetTrackName, join(projectPath, targetFilePath), {
			songId,
			clipName,
			relativePath: targetFilePath,
			startBeat: clipStartBeat,
		}),
	);
	const timeline = buildSongTimelineFromPlan({ songs });
	const locators = timeline.songTimeline.map(({ songId, song: name, startBeat }, index) => {
		const id = `cmd_gold_locator_${index + 1}`;
		return { id, type: "create_locator", targetTrack: "Arrangement", songId, name, startBeat };
	});
	return {
		commands: [...(clips.length > 0 ? clips : placeAnyStem(projectPath)), ...locators],
		laneAssignments: placed.map((placement) => ({
			...describe(placement),
			targetTrack: placement.targetTrackName,
			laneIndex: (placement.laneIndex ?? 0) + 1,
		})),
		overflowAssignments: stemPlacements
			.filter(({ overflow }) => overflow)
			.map((placement) => ({ ...describe(placement), reason: "overflow_review_required" })),
		...timeline,
	};
}

export function buildSongTimelineFromPlan({ songs }: Pick<BuildPlan, "songs">): SongTimeline {
	const songTimeline = songs.map(({ songId, songName: song, absoluteStartBeat: startBeat, lengthBeats }) => {
		return { songId, song, startBeat, durationBeats: lengthBeats, endBeat: startBeat + lengthBeats };
	});
	return { timelineMode: "sequential_by_song_duration", songTimeline };
}

/** What leads band and lights has a track of its own; music takes the lanes of its group in turn. */
export function classifyRoleFromPlacement(
	placement: Pick<StemPlacement, "originalFileName" | "songName" | "assignedStemSlot">,
) {
	const { role } = classifyRole({ ...placement, detectedRole: "" }, { name: placement.songName }, false);
	const { group } = STEM_ROLES[role];
	const [trackName = null] = group?.holds === "references" ? group.lanes : [];
	return { role, trackName, laneIndex: trackName === null ? null : 1 };
}

/** By which the lanes of each song can be counted, however its title is spelled. */
export function normalizeSongKey(title: string): string {
	return normalizeSongName(title) || "unknown_song";
}

function createClip(id: string, track: string, filePath: string, clip: Partial<SetCommand>): SetCommand {
	return { id, type: "place_audio_clip", trackName: track, targetTrack: track, filePath, ...clip };
}

/** So that a project whose plan knows no stem can at least be heard. */
function placeAnyStem(projectPath: string): SetCommand[] {
	const files = listFilesInFolder(join(projectPath, "Samples/Imported/Stems"));
	const stem = files.find(({ name, isDirectory }) => !isDirectory && extOf(name) === "wav");
	if (!stem) return [];
	const clipName = stem.name.replace(/\.[^.]*$/, "");
	return [createClip("cmd_gold_clip_1", "BV 1", stem.path, { clipName, startBeat: 0 })];
}
