import { makeId, nowIso } from "../../core/ids.ts";
import type { AutomationIntent, MarkerModel, TempoModel } from "../../core/project/planningRecords.ts";
import { AUTOMATION_WRITE_MODES, type ConfidenceLevel } from "../../core/project/projectModel.ts";
import type { SongModel } from "../../core/project/songModel.ts";
import { fillRecord, type RecordInput } from "../../core/records.ts";
import { normalizeText } from "../../core/text.ts";

/** A section in beats; songs carry theirs in seconds, as `SectionRecord`s. */
export interface SectionModel {
	id: string;
	songId: string | null;
	name: string;
	normalizedName: string;
	type: string;
	localStartBeat: number;
	localEndBeat: number;
	absoluteStartBeat: number;
	absoluteEndBeat: number;
	source: string;
	confidence: ConfidenceLevel;
	userConfirmed: boolean;
}

export interface ShowModel {
	id: string;
	name: string;
	songs: SongModel[];
	/** Song ids in play order. */
	order: string[];
	lastBuiltAt: string | null;
	lastImportedAt: string | null;
	createdAt: string;
}

export function validateAutomationIntent(intent: AutomationIntent): boolean {
	const hasTarget = Boolean((intent.targetTrack || intent.targetGroup) && intent.targetParameter);
	return hasTarget && AUTOMATION_WRITE_MODES.includes(intent.writeMode);
}

export function createMarkerModel(input: RecordInput<MarkerModel> = {}): MarkerModel {
	const name = input.name ?? "Marker";
	return fillRecord<MarkerModel>(
		{
			id: input.id ?? makeId("marker"),
			name,
			rawName: name,
			normalizedName: normalizeText(name),
			type: "unknown",
			absoluteBeat: 1,
			localBeat: 1,
			songId: null,
			owner: "unknown",
			source: "unknown",
			confidence: "needs_review",
			metadata: {},
			duplicateGroupId: null,
			reviewStatus: "needs_review",
		},
		input,
	);
}

export function createSectionModel(input: RecordInput<SectionModel> = {}): SectionModel {
	const name = input.name ?? "Section";
	return fillRecord<SectionModel>(
		{
			id: input.id ?? makeId("section"),
			songId: null,
			name,
			normalizedName: normalizeText(name),
			type: "unknown",
			localStartBeat: 1,
			localEndBeat: 1,
			absoluteStartBeat: 1,
			absoluteEndBeat: 1,
			source: "mock",
			confidence: "needs_review",
			userConfirmed: false,
		},
		input,
	);
}

export function createTempoModel(input: RecordInput<TempoModel> = {}): TempoModel {
	return fillRecord<TempoModel>(
		{
			id: input.id ?? makeId("tempo"),
			bpm: 120,
			absoluteBeat: 1,
			localBeat: 1,
			songId: null,
			source: "fallback",
			confidence: "needs_review",
			isUserOverride: false,
		},
		input,
	);
}

export function createShowModel(input: RecordInput<ShowModel> = {}): ShowModel {
	return fillRecord<ShowModel>(
		{
			id: input.id ?? makeId("show"),
			name: "New Show",
			songs: [],
			order: [],
			lastBuiltAt: null,
			lastImportedAt: null,
			createdAt: nowIso(),
		},
		input,
	);
}
