import { nowIso } from "../ids.ts";
import { fillRecord, type RecordInput } from "../records.ts";

/** What a build records about the set it produced. */
export interface SyncStateModel {
	abletonSetId: string | null;
	lastScanHash: string | null;
	/** Hash of the build plan. */
	lastBuildHash: string | null;
	lastConfirmedAt: string;
	appVersion: string;
	remoteScriptVersion: string;
	maxForLiveDeviceVersion: string;
	/** Target paths of the copied stems. */
	managedElements: string[];
	unmanagedElements: unknown[];
	staleElements: unknown[];
	conflicts: unknown[];
	warnings: unknown[];
}

export function createSyncStateModel(input: RecordInput<SyncStateModel> = {}): SyncStateModel {
	return fillRecord<SyncStateModel>(
		{
			abletonSetId: null,
			lastScanHash: null,
			lastBuildHash: null,
			lastConfirmedAt: nowIso(),
			appVersion: "1.0.0",
			remoteScriptVersion: "unknown",
			maxForLiveDeviceVersion: "planned",
			managedElements: [],
			unmanagedElements: [],
			staleElements: [],
			conflicts: [],
			warnings: [],
		},
		input,
	);
}
