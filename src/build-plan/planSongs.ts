import { computeAbsoluteSongBeats } from "../core/beats.ts";
import type { Issue } from "../core/issues.ts";
import { numberOr, roundTo } from "../core/numbers.ts";
import type { ProjectModel } from "../core/project/projectModel.ts";
import { FALLBACK_BPM, type SongModel, type SongSection } from "../core/project/songModel.ts";
import { createBlocker, createWarning, findIssues } from "./planIssues.ts";

/** One song of a build plan. Until the build has a timeline, beats count from 1 through all songs, without gaps. */
export interface PlanSong {
	songId: string;
	songName: string;
	/** From 1. */
	order: number;
	bpm: number;
	key: string;
	timeSignature: string;
	absoluteStartBeat: number;
	/** The last beat of the song, not the one after it. */
	absoluteEndBeat: number;
	lengthBeats: number;
	/** Seconds. */
	lengthTime: number;
	status: string;
}

/** A song while it is planned. */
export interface SongRow extends PlanSong {
	/** Who chose the tempo; "fallback" where there is none. */
	bpmSource: string;
	/** Where its stop marker stands. */
	stopBeat: number;
	model: SongModel;
}

export interface PlanMarker {
	type: "header" | "stop" | "section";
	songId: string;
	songName: string;
	name: string;
	beat: number;
	absoluteBeat: number;
	belongsToSong?: "previous";
}

export interface PlanTempoEvent {
	songId: string;
	songName: string;
	bpm: number;
	absoluteBeat: number;
	source: string;
	confidence: "low" | "medium";
}

/** The songs in play order; those that the order does not name come last. */
export function normalizeSongs({ setlist: { songs, order } }: ProjectModel): SongModel[] {
	const songsById = new Map(songs.map((song) => [song.id, song]));
	return [...new Set([...order.flatMap((id) => songsById.get(id) ?? []), ...songs])];
}

export function planSongs(models: readonly SongModel[]): SongRow[] {
	return computeAbsoluteSongBeats(models.map(describeSong)).map((song) => {
		return { ...song, stopBeat: song.absoluteEndBeat };
	});
}

function describeSong(model: SongModel, index: number) {
	const hasTempo = tempoOf(model) > 0;
	const bpm = tempoOf(model) || FALLBACK_BPM;
	const lengthTime = model.durationSeconds || model.lengthTime;
	const measuredBeats = hasTempo ? (lengthTime * bpm) / 60 : 0;
	const bpmSource = model.userOverrides.bpm ? "userOverride" : model.bpmSource || "metadata";
	return {
		songId: model.id,
		songName: model.name,
		order: index + 1,
		bpm,
		key: model.key || "unknown",
		timeSignature: model.timeSignature || "4/4",
		lengthBeats: Math.max(1, Math.round(measuredBeats || model.lengthBeats)),
		lengthTime,
		status: model.reviewStatus,
		bpmSource: hasTempo ? bpmSource : "fallback",
		model,
	};
}

/** 0 where it is unknown. */
function tempoOf({ bpm }: SongModel): number {
	return Math.max(0, numberOr(bpm, 0));
}

export function checkSong({ songId, songName, order, key, model }: SongRow): Issue[] {
	return findIssues(
		[
			[
				tempoOf(model) === 0,
				createWarning,
				"build_unknown_bpm_fallback",
				`Song "${songName}" hat keine BPM, 120 nur als Planungs-Fallback.`,
			],
			[
				key === "unknown",
				createWarning,
				"unknown_key",
				`Song "${songName}" hat unbekannte Tonart.`,
				"Tonart im Song eintragen.",
			],
			[
				!songName.trim(),
				createBlocker,
				"empty_song_name",
				`Song #${order} hat leeren Namen.`,
				"Dem Song einen Namen geben.",
			],
		],
		{ entityType: "song", entityId: songId, entityName: songName.trim() || `Song #${order}` },
	);
}

export function planMarkers(song: SongRow): PlanMarker[] {
	const { absoluteStartBeat, stopBeat, songName, model } = song;
	return [
		marker(song, "header", songName, absoluteStartBeat),
		{ ...marker(song, "stop", "STOP", stopBeat), belongsToSong: "previous" },
		...model.sections.map((section) =>
			marker(song, "section", section.name || "Section", placeSection(section, song).absoluteStartBeat),
		),
	];
}

function marker(
	{ songId, songName }: SongRow,
	type: PlanMarker["type"],
	name: string,
	beat: number,
): PlanMarker {
	return { type, songId, songName, name, beat, absoluteBeat: beat };
}

export function planTempoEvent({
	songId,
	songName,
	bpm,
	absoluteStartBeat,
	bpmSource,
}: SongRow): PlanTempoEvent {
	return {
		songId,
		songName,
		bpm,
		absoluteBeat: absoluteStartBeat,
		source: bpmSource,
		confidence: bpmSource.includes("fallback") ? "low" : "medium",
	};
}

/** Where a section lies in its song and in the plan. */
export function placeSection(section: SongSection, { bpm, absoluteStartBeat }: SongRow) {
	const beatAt = (seconds: number) => roundTo(3, (seconds * bpm) / 60);
	const localStartBeat = section.localStartBeat ?? beatAt(section.startSeconds);
	const localEndBeat = section.localEndBeat ?? beatAt(section.endSeconds);
	return {
		absoluteStartBeat: roundTo(3, absoluteStartBeat + localStartBeat),
		absoluteEndBeat: roundTo(3, absoluteStartBeat + localEndBeat),
		localStartBeat,
		localEndBeat,
	};
}
