import { computeAbsoluteSongBeats } from "../../core/beats.ts";
import { makeId, nowIso } from "../../core/ids.ts";
import { createIssue, type Issue } from "../../core/issues.ts";
import type { SongModel } from "../../core/project/songModel.ts";
import { fillRecord, type RecordInput } from "../../core/records.ts";

// Waits for a screen that tells what a changed setlist means for the last set.

export const REBUILD_STRATEGIES = [
	"full_template_copy_rebuild",
	"assisted_rebuild",
	"remote_patch_possible",
	"manual_required",
] as const;
export const REBUILD_STATUS = ["planned", "blocked", "ready", "manual_required", "pending_remote"] as const;

/** A song that the set has in another place, or not yet. Positions count from 1. */
export interface AffectedSongRow {
	songId: string;
	songName: string;
	oldOrder: number | null;
	newOrder: number;
	oldStartBeat: number | null;
	newStartBeat: number;
	impact: string[];
}

interface AffectedPart {
	songId: string;
	reason: string;
}

/** What a changed setlist means for the set that was built before. */
export interface RebuildPlan {
	id: string;
	projectId: string | null;
	previousBuildId: string | null;
	targetBuildId: string;
	createdAt: string;
	reasonCodes: string[];
	changedAreas: string[];
	affectedSongs: AffectedSongRow[];
	affectedMarkers: { songId: string; type: string }[];
	affectedStemPlacements: AffectedPart[];
	affectedTempoEvents: AffectedPart[];
	affectedAutomationPlans: AffectedPart[];
	affectedSongIds: string[];
	orderChanged: boolean;
	previousOrder: string[];
	nextOrder: string[];
	recommendedStrategy: (typeof REBUILD_STRATEGIES)[number];
	strategyReason: string;
	riskLevel: "low" | "medium" | "high";
	status: (typeof REBUILD_STATUS)[number];
	warnings: string[];
	blockers: unknown[];
	issues: Issue[];
}

/** What has changed in a project since its last build. */
export interface DirtyState {
	isDirty: boolean;
	dirtySince: string | null;
	changedAreas: string[];
	changedSongIds: string[];
	reasonCodes: string[];
	requiresBuildPlanRefresh: boolean;
	requiresRebuild: boolean;
	requiresPatch: boolean;
	requiresVerifyRefresh: boolean;
}

export interface MaintainedProject {
	maintenance?: { dirtyState?: DirtyState | null } | null;
	dirtyState?: DirtyState | null;
}

interface RebuildOptions {
	projectId?: string | null;
	previousBuildId?: string | null;
	targetBuildId?: string | null;
	/** There is a link to Live that can change the open set. */
	remoteReal?: boolean;
	hasTemplatePath?: boolean;
	dirtyState?: Pick<DirtyState, "reasonCodes"> | null;
}

type PlannedSong = Pick<SongModel, "id" | "name" | "lengthBeats">;

const AREAS_OF_REASONS: readonly (readonly [reason: string, areas: readonly string[]])[] = [
	["setlist_order_changed", ["setlist_order", "markers", "tempo", "automation_config"]],
	["song_metadata_changed", ["song_metadata"]],
	["stem_mapping_changed", ["stem_mapping"]],
	["template_routing_changed", ["template_routing"]],
	["validation_settings_changed", ["validation_settings"]],
	["automation_config_changed", ["automation_config"]],
	["files_changed", ["files"]],
];

const SHIFTS = ["markers_shift", "clips_shift", "tempo_shift", "automation_shift"];
const MOST_SONGS_OF_MEDIUM_RISK = 5;

export function createRebuildPlanModel(input: RecordInput<RebuildPlan> = {}): RebuildPlan {
	return fillRecord<RebuildPlan>(
		{
			id: makeId("rebuild"),
			projectId: null,
			previousBuildId: null,
			targetBuildId: makeId("build"),
			createdAt: nowIso(),
			reasonCodes: [],
			changedAreas: [],
			affectedSongs: [],
			affectedMarkers: [],
			affectedStemPlacements: [],
			affectedTempoEvents: [],
			affectedAutomationPlans: [],
			affectedSongIds: [],
			orderChanged: false,
			previousOrder: [],
			nextOrder: [],
			recommendedStrategy: "assisted_rebuild",
			strategyReason: "",
			riskLevel: "medium",
			status: "planned",
			warnings: [],
			blockers: [],
			issues: [],
		},
		input,
	);
}

export function deriveChangedAreas(reasonCodes: readonly string[]): string[] {
	return unique(AREAS_OF_REASONS.flatMap(([reason, areas]) => (reasonCodes.includes(reason) ? areas : [])));
}

/** Adds a change to those that the project has seen. What one of them asks for stays until the next build. */
export function buildProjectDirtyState(
	project: MaintainedProject,
	change: RecordInput<DirtyState>,
): DirtyState {
	const previous = project.maintenance?.dirtyState ?? project.dirtyState;
	const isAsked = (flag: KeysOfFlags) => previous?.[flag] === true || (change[flag] ?? true);
	const merged = (list: "reasonCodes" | "changedAreas" | "changedSongIds") =>
		unique([...(previous?.[list] ?? []), ...(change[list] ?? [])]);
	const reasonCodes = merged("reasonCodes");
	return {
		isDirty: isAsked("isDirty"),
		dirtySince: previous?.dirtySince ?? change.dirtySince ?? nowIso(),
		changedAreas: unique([...merged("changedAreas"), ...deriveChangedAreas(reasonCodes)]),
		changedSongIds: merged("changedSongIds"),
		reasonCodes,
		requiresBuildPlanRefresh: isAsked("requiresBuildPlanRefresh"),
		requiresRebuild: isAsked("requiresRebuild"),
		requiresPatch: isAsked("requiresPatch"),
		requiresVerifyRefresh: isAsked("requiresVerifyRefresh"),
	};
}

type KeysOfFlags = {
	[Key in keyof DirtyState]: DirtyState[Key] extends boolean ? Key : never;
}[keyof DirtyState];

export function createRebuildPlan(
	oldSongs: readonly PlannedSong[],
	newSongs: readonly PlannedSong[],
	options: RebuildOptions = {},
): RebuildPlan {
	const { projectId, previousBuildId, targetBuildId, remoteReal = false, dirtyState } = options;
	const previousOrder = oldSongs.map(({ id }) => id);
	const nextOrder = newSongs.map(({ id }) => id);
	const orderChanged = previousOrder.join("\n") !== nextOrder.join("\n");
	const affectedSongs = findAffectedSongs(oldSongs, newSongs);
	const affectedSongIds = affectedSongs.map(({ songId }) => songId);
	const partsWith = (reason: string) => affectedSongIds.map((songId) => ({ songId, reason }));
	const reasonCodes = unique([
		...(orderChanged ? ["setlist_order_changed"] : []),
		...(dirtyState?.reasonCodes ?? []),
	]);
	// A song that was the last one leaves no other in a new place, but the set still plays it.
	const isOutdated = orderChanged || affectedSongs.length > 0;
	return createRebuildPlanModel({
		projectId,
		previousBuildId,
		targetBuildId,
		reasonCodes,
		changedAreas: deriveChangedAreas(reasonCodes),
		affectedSongs,
		affectedMarkers: affectedSongIds.map((songId) => ({ songId, type: "song_markers" })),
		affectedStemPlacements: partsWith("clips_shift"),
		affectedTempoEvents: partsWith("tempo_shift"),
		affectedAutomationPlans: partsWith("automation_shift"),
		affectedSongIds,
		orderChanged,
		previousOrder,
		nextOrder,
		...recommendStrategy(options),
		riskLevel: riskOf(affectedSongs.length),
		status: remoteReal ? (isOutdated ? "planned" : "ready") : "pending_remote",
		warnings: remoteReal ? [] : ["Remote Patch ist nicht verfügbar. Rebuild bleibt lokal geplant."],
		issues: findIssues(affectedSongs.length, isOutdated, remoteReal),
	});
}

function findAffectedSongs(
	oldSongs: readonly PlannedSong[],
	newSongs: readonly PlannedSong[],
): AffectedSongRow[] {
	const oldPlaces = computeAbsoluteSongBeats(oldSongs);
	return computeAbsoluteSongBeats(newSongs).flatMap(({ id, name, absoluteStartBeat }, index) => {
		const oldIndex = oldPlaces.findIndex((song) => song.id === id);
		const oldStartBeat = oldPlaces[oldIndex]?.absoluteStartBeat ?? null;
		const isKnown = oldStartBeat !== null;
		const impact = [
			...(oldStartBeat === absoluteStartBeat ? [] : SHIFTS),
			...(isKnown && oldIndex !== index ? ["routing_change"] : []),
		];
		if (impact.length === 0) return [];
		const oldOrder = isKnown ? oldIndex + 1 : null;
		const places = { oldOrder, newOrder: index + 1, oldStartBeat, newStartBeat: absoluteStartBeat };
		return [{ songId: id, songName: name, ...places, impact }];
	});
}

function recommendStrategy({
	remoteReal,
	hasTemplatePath,
}: RebuildOptions): Pick<RebuildPlan, "recommendedStrategy" | "strategyReason"> {
	if (remoteReal) {
		return {
			recommendedStrategy: "remote_patch_possible",
			strategyReason: "Remote-Capabilities verfügbar; Patch könnte möglich sein.",
		};
	}
	if (hasTemplatePath) {
		return {
			recommendedStrategy: "full_template_copy_rebuild",
			strategyReason: "Template vorhanden; neue Template-Kopie ist der sicherste Weg.",
		};
	}
	return {
		recommendedStrategy: "assisted_rebuild",
		strategyReason: "Kein remote_real verfügbar; sichere lokale Neuberechnung empfohlen.",
	};
}

function riskOf(songCount: number): RebuildPlan["riskLevel"] {
	if (songCount > MOST_SONGS_OF_MEDIUM_RISK) return "high";
	return songCount > 0 ? "medium" : "low";
}

function findIssues(songCount: number, isOutdated: boolean, remoteReal: boolean): Issue[] {
	const rows: [applies: boolean, code: string, severity: string, details?: Record<string, number>][] = [
		[isOutdated, "rebuild_required", "warning"],
		[isOutdated, "rebuild_build_plan_stale", "warning"],
		[songCount > 0, "rebuild_affected_markers", "info", { affectedMarkers: songCount }],
		[songCount > 0, "rebuild_affected_automation", "info", { affectedAutomationPlans: songCount }],
		[!remoteReal, "rebuild_remote_patch_unavailable", "warning"],
		[riskOf(songCount) === "high", "rebuild_high_risk", "warning"],
	];
	return rows
		.filter(([applies]) => applies)
		.map(([, code, severity, details]) => createIssue(code, { severity, source: "rebuild_plan", details }));
}

function unique(texts: readonly string[]): string[] {
	return Array.from(new Set(texts));
}
