import { makeId, nowIso } from "../ids.ts";
import { fillRecord, type RecordInput } from "../records.ts";
import { normalizeText } from "../text.ts";
import { AUTOMATION_WRITE_MODES, type ConfidenceLevel, type Owner } from "./projectModel.ts";
import type { SongModel } from "./songModel.ts";

export interface AutomationPoint {
	beat: number;
	value: number;
	interpolation: string;
	source: string;
}

/** A wish to automate one parameter over a stretch of a song. */
export interface AutomationIntent {
	id: string;
	songId: string | null;
	sectionId: string | null;
	targetTrack: string;
	targetGroup: string;
	targetDevice: string;
	targetParameter: string;
	automationType: string;
	curveType: string;
	points: AutomationPoint[];
	absoluteStartBeat: number;
	absoluteEndBeat: number;
	localStartBeat: number;
	localEndBeat: number;
	source: string;
	confidence: ConfidenceLevel;
	writeMode: string;
	riskLevel: string;
	reviewStatus: string;
	verifyStatus: string;
}

export interface MarkerModel {
	id: string;
	name: string;
	rawName: string;
	normalizedName: string;
	type: string;
	absoluteBeat: number;
	localBeat: number;
	songId: string | null;
	owner: Owner;
	source: string;
	confidence: ConfidenceLevel;
	metadata: Record<string, unknown>;
	duplicateGroupId: string | null;
	reviewStatus: string;
}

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

export interface TempoModel {
	id: string;
	bpm: number;
	absoluteBeat: number;
	localBeat: number;
	songId: string | null;
	source: string;
	confidence: ConfidenceLevel;
	isUserOverride: boolean;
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

export function createAutomationPoint(input: RecordInput<AutomationPoint> = {}): AutomationPoint {
	return fillRecord<AutomationPoint>({ beat: 1, value: 0, interpolation: "hold", source: "mock" }, input);
}

export type AutomationIntentInput = RecordInput<Omit<AutomationIntent, "points">> & {
	readonly points?: readonly RecordInput<AutomationPoint>[] | null;
};

export function createAutomationIntent(input: AutomationIntentInput = {}): AutomationIntent {
	const writeMode = input.writeMode ?? "manual";
	return fillRecord<AutomationIntent>(
		{
			id: input.id ?? makeId("automation"),
			songId: null,
			sectionId: null,
			targetTrack: "",
			targetGroup: "",
			targetDevice: "",
			targetParameter: "",
			automationType: "custom",
			curveType: "point",
			points: [],
			absoluteStartBeat: 1,
			absoluteEndBeat: 1,
			localStartBeat: 1,
			localEndBeat: 1,
			source: "mock",
			confidence: "needs_review",
			writeMode: "manual",
			riskLevel: "safe",
			reviewStatus: "needs_review",
			verifyStatus: "unverified",
		},
		{
			...input,
			points: input.points?.map(createAutomationPoint),
			writeMode: AUTOMATION_WRITE_MODES.includes(writeMode) ? writeMode : "unsupported",
		},
	);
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
