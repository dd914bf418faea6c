import { resolve } from "node:path";
import { computeAbsoluteSongBeats } from "../../core/beats.ts";
import { logger } from "../../core/logger.ts";
import {
	type AutomationIntent,
	createAutomationIntent,
	type MarkerModel,
	type TempoModel,
} from "../../core/project/planningRecords.ts";
import type { SongModel } from "../../core/project/songModel.ts";
import { openPath } from "../../main/desktop/browserHost/openWithSystem.ts";
import { createMarkerModel, createTempoModel, validateAutomationIntent } from "./planningRecords.ts";

// Waits for a planner that knows no more of songs than their lengths.

export type LaunchResult =
	{ status: "launched"; alsPath: string } | { status: "manual_required"; reason: string; alsPath: string };

export interface AbletonLauncher {
	mode: "web" | "desktop";
	canAutoLaunch: boolean;
	launch(alsPath: string): LaunchResult;
}

export function createAbletonLauncher({ mode = "web" }: { mode?: "web" | "desktop" } = {}): AbletonLauncher {
	const canAutoLaunch = mode === "desktop";
	return {
		mode,
		canAutoLaunch,
		launch(alsPath) {
			if (!canAutoLaunch) {
				return { status: "manual_required", reason: "Web mode cannot auto-open Ableton set", alsPath };
			}
			// As a whole path, it is never taken for an option.
			void openPath(resolve(alsPath)).then((error) => {
				if (error) logger.warn(`${alsPath} could not be opened.`, error);
			});
			return { status: "launched", alsPath };
		},
	};
}

export function buildArrangementSongs(songs: readonly SongModel[]): SongModel[] {
	return computeAbsoluteSongBeats(songs);
}

export function buildAutomationIntents({
	id,
	sections,
}: Pick<SongModel, "id" | "sections">): AutomationIntent[] {
	return [
		createAutomationIntent({
			songId: id,
			sectionId: sections[0]?.id,
			targetTrack: "Main Vocals",
			targetParameter: "volume",
			automationType: "volume",
			writeMode: "template",
			riskLevel: "safe",
		}),
	];
}

export function validateAutomationIntents(
	intents: readonly AutomationIntent[],
): { id: string; valid: boolean }[] {
	return intents.map((intent) => ({ id: intent.id, valid: validateAutomationIntent(intent) }));
}

export function buildGroupStructure(): string[] {
	return ["TECH", "BACKINGTRACKS + VI", "VOCALS", "GUIDE / CLICK", "TIMECODE", "RETURNS"];
}

export function buildSongMarkers(
	songs: readonly Pick<SongModel, "id" | "name" | "lengthBeats" | "absoluteStartBeat" | "absoluteEndBeat">[],
): MarkerModel[] {
	return songs.flatMap(({ id: songId, name, lengthBeats, absoluteStartBeat, absoluteEndBeat }) => {
		const origin = { songId, owner: "gigloom", source: "build" } as const;
		return [
			createMarkerModel({ ...origin, name, type: "header", absoluteBeat: absoluteStartBeat, localBeat: 1 }),
			createMarkerModel({
				...origin,
				name: "STOP",
				type: "stop",
				absoluteBeat: absoluteEndBeat,
				localBeat: lengthBeats,
			}),
		];
	});
}

/** Keeps the first of all markers of one type that stand on one beat of a song. */
export function dedupeMarkers(markers: readonly MarkerModel[]): MarkerModel[] {
	const places = markers.map(({ type, absoluteBeat, songId }) => `${type} ${absoluteBeat} ${songId ?? "x"}`);
	return markers.filter((_, index) => places.indexOf(places[index] ?? "") === index);
}

export function buildMidiTracks(): { name: string; group: string; type: "midi" }[] {
	return [{ name: "GIG LOOM CORE", group: "TECH", type: "midi" }];
}

/** Tells what a copy would be; it copies nothing. */
export function duplicateTemplate(templatePath: string, outputPath: string) {
	return { status: "simulated", templatePath, outputPath, mode: "template_copy" };
}

export function buildTempoEvents(
	songs: readonly (Pick<SongModel, "id" | "absoluteStartBeat"> &
		Partial<Pick<SongModel, "bpm" | "bpmSource" | "sourceConfidence">>)[],
): TempoModel[] {
	return songs.map(({ id, bpm, absoluteStartBeat, bpmSource, sourceConfidence }) =>
		createTempoModel({
			bpm,
			absoluteBeat: absoluteStartBeat,
			localBeat: 1,
			songId: id,
			source: bpmSource,
			confidence: sourceConfidence ?? "medium",
		}),
	);
}

export function buildTrackStructure(): string[] {
	return [
		"Drums",
		"Drums 2",
		"Bass",
		"MidHighs",
		"Keys",
		"Guitars",
		"FX",
		"Video",
		"Backing Vocals",
		"Main Vocals",
		"Guide Vocals",
		"Click",
		"LTC",
	];
}
