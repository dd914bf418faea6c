import { nowIso } from "../core/ids.ts";
import type {
	AutomationConfigEntry,
	RoutingStemGroup,
	TemplateRoutingConfig,
} from "../core/project/templateRoutingRecords.ts";
import { ABLESET_SECTIONS_TRACK_NAME } from "../live-set/ableSetNotation.ts";
import { GIG_LOOM_TEMPLATE_PROFILE, type TemplateProfile } from "./gigLoomAbletonTemplateProfile.ts";
import { copyLaneNames } from "./laneNames.ts";
import { DEFAULT_OUTPUT_ROUTING } from "./outputTemplate.ts";
import { STEM_SLOT_ROUTING_DEFAULTS } from "./templateRoles.ts";

export type * from "../core/project/templateRoutingRecords.ts";

/** The routing that a project begins with. */
export function createDefaultTemplateRoutingConfig({
	projectId = null,
	profile = GIG_LOOM_TEMPLATE_PROFILE,
}: {
	projectId?: string | null;
	profile?: TemplateProfile;
} = {}): TemplateRoutingConfig {
	const now = new Date();
	return {
		id: `trc_${now.getTime()}`,
		projectId,
		profileId: profile.id,
		profileName: profile.name,
		profileVersion: profile.version,
		createdAt: now.toISOString(),
		updatedAt: now.toISOString(),
		stemGroups: profile.stemGroups.map(withNamedLanes),
		technicalTracks: profile.technicalTracks.map((track) => ({
			...track,
			mode: "template_defined",
			status: track.enabled ? "planned" : "optional_disabled",
		})),
		busTracks: profile.busTracks.map((bus) => ({ ...bus })),
		stemSlotRouting: Object.entries(STEM_SLOT_ROUTING_DEFAULTS).map(([stemSlot, target]) => ({
			stemSlot,
			...target,
		})),
		outputRouting: { ...DEFAULT_OUTPUT_ROUTING },
		automationConfig: [
			automatic("master_tempo"),
			{ ...automatic("lane_volume"), resetAtSongEnd: true },
			automatic("sections_cc"),
			{ ...switchedOff("guide_cues", "planned"), writeMode: "template" },
			switchedOff("loop_guide", "manual_required"),
			switchedOff("auto_tune", "manual_required"),
			switchedOff("ableset_control", "pending_remote"),
			switchedOff("ltc_clip", "manual_required"),
		],
		sectionConfig: { enabled: true, targetTrack: ABLESET_SECTIONS_TRACK_NAME },
		guideConfig: { enabled: false, targetTrack: "Guide +GUIDE", fallbackTrack: "12 CUE" },
		ltcConfig: { enabled: true, targetTrack: "8 LTC TIMECODE" },
		validation: { blockers: [], warnings: [], infos: [] },
		userOverrides: {},
	};
}

/** A changed copy. Members of the update replace the old ones whole; lanes are counted and named anew. */
export function applyTemplateRoutingUpdate(
	config: TemplateRoutingConfig,
	update: Partial<TemplateRoutingConfig> = {},
): TemplateRoutingConfig {
	const changed = { ...config, ...update, updatedAt: nowIso() };
	if (update.stemGroups) changed.stemGroups = update.stemGroups.map(withNamedLanes);
	return changed;
}

function withNamedLanes(group: RoutingStemGroup): RoutingStemGroup {
	const laneCount = Math.max(1, group.laneCount || 1);
	return { ...group, laneCount, laneNames: copyLaneNames(group.name, laneCount, group.laneNames) };
}

function automatic(type: string): AutomationConfigEntry {
	return {
		type,
		enabled: true,
		writeMode: "template",
		resetAtSongEnd: false,
		riskLevel: "safe",
		status: "planned",
	};
}

function switchedOff(type: string, status: string): AutomationConfigEntry {
	return { ...automatic(type), enabled: false, writeMode: "manual", riskLevel: "medium", status };
}
