import { makeId } from "../ids.ts";
import { fillRecord, type RecordInput } from "../records.ts";
import { AUTOMATION_WRITE_MODES, type ConfidenceLevel, type Owner } from "./projectModel.ts";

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
