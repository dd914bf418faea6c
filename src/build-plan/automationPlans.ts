import type { AutomationIntent } from "../core/project/planningRecords.ts";
import type { AutomationConfigEntry, TemplateRoutingConfig } from "../core/project/templateRoutingRecords.ts";
import type { SongRow } from "./planSongs.ts";

/** An automation that a song needs. */
export interface PlannedAutomation {
	id: string;
	songId: string;
	songName: string;
	targetGroupName: string | null;
	targetLaneName: string | null;
	targetTrackName: string;
	targetParameter: string;
	automationType: string;
	absoluteStartBeat: number;
	absoluteEndBeat: number;
	localStartBeat: number;
	localEndBeat: number;
	points: { beat: number; value: number; interpolation: string; unit?: "bpm" | "db" }[];
	defaultBefore: number | null;
	defaultAfter: number | null;
	resetAtSongEnd: boolean;
	writeMode: string;
	riskLevel: string;
	status: AutomationStatus;
}

export type AutomationStatus =
	"planned" | "manual_required" | "pending_remote" | "unsupported" | "template_reference";

export type AutomationPlans = Record<
	| "tempoAutomation"
	| "laneVolumeAutomation"
	| "deviceAutomation"
	| "cueAutomation"
	| "guideAutomation"
	| "unsupportedAutomation",
	PlannedAutomation[]
>;

/** The short form in which plan and manifest list an automation. */
export interface AutomationSummary {
	name: string;
	songId: string;
	songName: string;
	target: string;
	writeMode: string;
	riskLevel: string;
	status: AutomationStatus;
}

const STATUS_OF_WRITE_MODE: ReadonlyMap<string, AutomationStatus> = new Map([
	["template", "planned"],
	["generated_als", "planned"],
	["maxforlive_runtime", "pending_remote"],
	["maxforlive_patch", "pending_remote"],
	["manual", "manual_required"],
	["unsupported", "unsupported"],
]);

const BUCKET_OF_TYPE: ReadonlyMap<string, keyof AutomationPlans> = new Map([
	["master_tempo", "tempoAutomation"],
	["lane_volume", "laneVolumeAutomation"],
	["guide_cues", "guideAutomation"],
	["loop_guide", "guideAutomation"],
	["sections_cc", "cueAutomation"],
	["auto_tune", "deviceAutomation"],
	["ableset_control", "deviceAutomation"],
	["ltc_clip", "deviceAutomation"],
]);

export function createAutomationPlans(): AutomationPlans {
	return {
		tempoAutomation: [],
		laneVolumeAutomation: [],
		deviceAutomation: [],
		cueAutomation: [],
		guideAutomation: [],
		unsupportedAutomation: [],
	};
}

/** What the routing switches on for every song, and what the songs ask for themselves. */
export function buildAutomationPlans(
	songs: readonly SongRow[],
	{ automationConfig }: Pick<TemplateRoutingConfig, "automationConfig">,
): AutomationPlans {
	const plans = createAutomationPlans();
	const switchedOn = automationConfig.filter(({ enabled }) => enabled);
	for (const song of songs) {
		for (const entry of switchedOn) {
			const automation = planConfigured(song, entry);
			plans[BUCKET_OF_TYPE.get(entry.type) ?? bucketOfStatus(automation)].push(automation);
		}
		for (const intent of song.model.automationIntents) {
			const automation = planIntent(song, intent);
			plans[bucketOfStatus(automation)].push(automation);
		}
	}
	return plans;
}

export function flattenAutomationPlans(automationPlans: AutomationPlans): PlannedAutomation[] {
	return Object.values(automationPlans).flat();
}

export function summarizeAutomation(automation: PlannedAutomation): AutomationSummary {
	const { id, songId, songName, targetTrackName, targetParameter, writeMode, riskLevel, status } = automation;
	const target = `${targetTrackName}:${targetParameter}`;
	return { name: id, songId, songName, target, writeMode, riskLevel, status };
}

function bucketOfStatus({ status }: PlannedAutomation): keyof AutomationPlans {
	const isLeftToUser = status === "unsupported" || status === "manual_required";
	return isLeftToUser ? "unsupportedAutomation" : "deviceAutomation";
}

function planConfigured(song: SongRow, entry: AutomationConfigEntry): PlannedAutomation {
	const { type, resetAtSongEnd, riskLevel } = entry;
	const writeMode = STATUS_OF_WRITE_MODE.has(entry.writeMode) ? entry.writeMode : "manual";
	return {
		id: `auto_${type}_${song.songId}`,
		songId: song.songId,
		songName: song.songName,
		targetGroupName: null,
		targetLaneName: null,
		targetTrackName: type,
		targetParameter: type,
		automationType: type,
		absoluteStartBeat: song.absoluteStartBeat,
		absoluteEndBeat: song.absoluteEndBeat,
		localStartBeat: 0,
		localEndBeat: song.lengthBeats,
		points: [],
		defaultBefore: null,
		defaultAfter: null,
		resetAtSongEnd,
		writeMode,
		riskLevel,
		status: statusOf(writeMode),
		...describeMixAutomation(song, type),
	};
}

/** Tempo and lane volumes have values of their own; the other types are written by their devices. */
function describeMixAutomation(song: SongRow, type: string): Partial<PlannedAutomation> {
	const { songId, bpm, absoluteStartBeat, absoluteEndBeat } = song;
	switch (type) {
		case "master_tempo":
			return {
				id: `auto_tempo_${songId}`,
				targetTrackName: "Master",
				targetParameter: "tempo",
				automationType: "song_tempo",
				points: [{ beat: absoluteStartBeat, value: bpm, interpolation: "step", unit: "bpm" }],
				defaultAfter: bpm,
				resetAtSongEnd: false,
			};
		case "lane_volume":
			return {
				id: `auto_lane_${songId}`,
				targetGroupName: "ALL_ENABLED_GROUPS",
				targetLaneName: "ALL_LANES",
				targetTrackName: "Lane Volume",
				targetParameter: "track_volume",
				automationType: "track_volume",
				points: [
					{ beat: absoluteStartBeat, value: 0, interpolation: "hold", unit: "db" },
					{ beat: absoluteEndBeat, value: 0, interpolation: "hold", unit: "db" },
				],
				defaultBefore: 0,
				defaultAfter: 0,
				resetAtSongEnd: true,
			};
		default:
			return {};
	}
}

function planIntent({ songId, songName }: SongRow, intent: AutomationIntent): PlannedAutomation {
	return {
		id: intent.id,
		songId,
		songName,
		targetGroupName: intent.targetGroup || null,
		targetLaneName: intent.targetTrack || null,
		targetTrackName: intent.targetTrack || intent.targetDevice || "unknown",
		targetParameter: intent.targetParameter,
		automationType: intent.automationType,
		absoluteStartBeat: intent.absoluteStartBeat,
		absoluteEndBeat: intent.absoluteEndBeat,
		localStartBeat: intent.localStartBeat,
		localEndBeat: intent.localEndBeat,
		points: intent.points,
		defaultBefore: null,
		defaultAfter: null,
		resetAtSongEnd: true,
		writeMode: intent.writeMode,
		riskLevel: intent.riskLevel,
		status: intent.writeMode === "template" ? "template_reference" : statusOf(intent.writeMode),
	};
}

function statusOf(writeMode: string): AutomationStatus {
	return STATUS_OF_WRITE_MODE.get(writeMode) ?? "manual_required";
}
