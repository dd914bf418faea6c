import { makeId, nowIso } from "../../core/ids.ts";
import { createIssue, type Issue } from "../../core/issues.ts";
import { fillRecord, type RecordInput } from "../../core/records.ts";
import type { AffectedSongRow, RebuildPlan } from "./rebuildPlan.ts";

// Waits for a link to Live that can change an open set.

export const PATCH_TYPES = ["remote_runtime_patch", "m4l_patch", "manual_patch", "unsupported"] as const;
export const PATCH_STATUS = [
	"possible",
	"blocked",
	"pending_remote",
	"manual_required",
	"unsupported",
] as const;

/** What the link to Live must be able to do for each operation. */
export const PATCH_OPERATION_CAPABILITY = {
	move_marker: "canCreateMarkers",
	move_clip: "canCreateClips",
	update_tempo: "canSetTempo",
	update_lane_volume_automation: "canWriteAutomation",
	update_device_parameter: "canSetParameters",
	update_routing: "canModifyRouting",
	update_song_order: "canSetTransport",
	verify_after_patch: "canVerifyTracks",
} as const;

export interface PatchOperation {
	id: string;
	type: keyof typeof PATCH_OPERATION_CAPABILITY;
	songId: string;
	/** What in the set it changes. */
	target: string;
	oldValue: number | null;
	newValue: number | string;
	requiredCapability: string;
	status: "planned" | "pending_remote" | "manual_required";
}

/** The steps that would bring an open set up to date, instead of building a new one. */
export interface PatchPlan {
	id: string;
	projectId: string | null;
	buildId: string | null;
	createdAt: string;
	patchType: (typeof PATCH_TYPES)[number];
	requiredCapabilities: string[];
	availableCapabilities: string[];
	missingCapabilities: string[];
	patchOperations: PatchOperation[];
	status: (typeof PATCH_STATUS)[number];
	warnings: string[];
	blockers: unknown[];
	issues: Issue[];
}

interface PatchOptions {
	projectId?: string | null;
	buildId?: string | null;
	/** As the link reports them. */
	capabilities?: Readonly<Record<string, { supported?: unknown }>>;
	/** There is a link to Live that can change the open set. */
	remoteReal?: boolean;
}

export function createPatchPlanModel(input: RecordInput<PatchPlan> = {}): PatchPlan {
	return fillRecord<PatchPlan>(
		{
			id: makeId("patch"),
			projectId: null,
			buildId: null,
			createdAt: nowIso(),
			patchType: "manual_patch",
			requiredCapabilities: [],
			availableCapabilities: [],
			missingCapabilities: [],
			patchOperations: [],
			status: "pending_remote",
			warnings: [],
			blockers: [],
			issues: [],
		},
		input,
	);
}

export function createPatchPlan(
	{ affectedSongs = [], previousBuildId = null }: Partial<RebuildPlan>,
	{ projectId, buildId, capabilities = {}, remoteReal = false }: PatchOptions = {},
): PatchPlan {
	const patchOperations = affectedSongs.flatMap((song) => planOperations(song, remoteReal));
	const required = Array.from(new Set(patchOperations.map((operation) => operation.requiredCapability)));
	const isAvailable = (key: string) => {
		const supported = Object.hasOwn(capabilities, key) && capabilities[key]?.supported;
		return supported === true || supported === "true" || supported === "partial";
	};
	const missing = required.filter((key) => !isAvailable(key));
	return createPatchPlanModel({
		projectId,
		buildId: buildId ?? previousBuildId,
		requiredCapabilities: required,
		availableCapabilities: required.filter(isAvailable),
		missingCapabilities: missing,
		patchOperations,
		...judge(patchOperations.length > 0, remoteReal, missing),
	});
}

function planOperations(song: AffectedSongRow, remoteReal: boolean): PatchOperation[] {
	const { songId, oldOrder, newOrder, oldStartBeat, newStartBeat } = song;
	const operation = (
		name: string,
		type: PatchOperation["type"],
		target: string,
		[oldValue, newValue]: [number | null, number | string],
		statusWithoutRemote: PatchOperation["status"] = "pending_remote",
	): PatchOperation => ({
		id: `patch_op_${songId}_${name}`,
		type,
		songId,
		target,
		oldValue,
		newValue,
		requiredCapability: PATCH_OPERATION_CAPABILITY[type],
		status: remoteReal ? "planned" : statusWithoutRemote,
	});
	return [
		operation("order", "update_song_order", "setlist.order", [oldOrder, newOrder]),
		operation("markers", "move_marker", "arrangement.markers", [oldStartBeat, newStartBeat]),
		operation("verify", "verify_after_patch", "verify", [null, "required"], "manual_required"),
	];
}

function judge(
	hasChanges: boolean,
	remoteReal: boolean,
	missingCapabilities: string[],
): Pick<PatchPlan, "status" | "patchType" | "warnings" | "issues"> {
	const issue = (code: string, severity: string, details?: Record<string, unknown>) =>
		createIssue(code, { severity, source: "patch_plan", details });
	const warnings: string[] = [];
	const issues = hasChanges ? [issue("patch_requires_verify_after", "info")] : [];
	if (!remoteReal) {
		issues.push(issue("patch_remote_pending", "warning"));
		warnings.push("Remote real ist nicht verfügbar. Patch bleibt pending_remote.");
	}
	if (missingCapabilities.length > 0) {
		issues.push(issue("patch_missing_capability", "warning", { missingCapabilities }));
		warnings.push(`Fehlende Capabilities: ${missingCapabilities.join(", ")}`);
	}
	if (hasChanges && remoteReal && missingCapabilities.length === 0) {
		return { status: "possible", patchType: "remote_runtime_patch", warnings, issues };
	}
	const status = hasChanges && !remoteReal ? "pending_remote" : "manual_required";
	return { status, patchType: "manual_patch", warnings, issues };
}
