/*
 * Builds the description of the playback template that projects are checked against: its technical
 * tracks, stem groups with their lanes and buses, output names and automation targets. Small
 * builder functions fill in the flags that entries share, so the big literal holds just what
 * differs between them. Stem groups point to their bus by its name, not by its id, and lane names
 * are derived from the group name. The finished profile is created once at load as a shared
 * constant, while the factory stays available for a fresh copy.
 */
import type {
	BusTrackEntry,
	RoutingStemGroup,
	RoutingTechnicalTrack,
} from "../core/project/templateRoutingRecords.ts";
import { ABLESET_SECTIONS_TRACK_NAME } from "../live-set/ableSetNotation.ts";
import { copyLaneNames } from "./laneNames.ts";

/** What the playback template holds, on which every project is built. */
export interface TemplateProfile {
	id: string;
	name: string;
	version: string;
	playbackRootGroup: string;
	technicalTracks: ProfileTechnicalTrack[];
	stemGroups: ProfileStemGroup[];
	busTracks: BusTrackEntry[];
	/** Two numbers are a stereo pair of output channels, one is a mono channel. */
	outputs: string[];
	automationTargets: ProfileAutomationTarget[];
}

/**
 * Routing records carry a mode and a status besides these fields; a profile entry has neither,
 * which is why it can be stated without looking at a project.
 */
export type ProfileTechnicalTrack = Omit<RoutingTechnicalTrack, "mode" | "status">;
export type ProfileStemGroup = RoutingStemGroup;

export interface ProfileAutomationTarget {
	role: string;
	targetTrack: string;
	writeModePreferred: string;
	doNotWriteBlindly: boolean;
}

/**
 * Manifests list the profiles they suit by this exact text. Changing it makes each manifest that
 * lists only the old id a blocker in the compatibility check.
 */
export const GIG_LOOM_TEMPLATE_PROFILE_ID = "gig_loom_touring_template_v1";

/**
 * Each call builds new objects and arrays, so a caller may change its own result without touching
 * the shared constant.
 */
export function createGigLoomTemplateProfile(): TemplateProfile {
	return {
		id: GIG_LOOM_TEMPLATE_PROFILE_ID,
		name: "GIG LOOM Touring Playback Template",
		version: "1.0.0",
		playbackRootGroup: "BACKINGTRACKS + VI",
		technicalTracks: [
			requiredTrack("sections_cc", ABLESET_SECTIONS_TRACK_NAME, "sections_cc", "Sends Only"),
			requiredTrack("click_11", "11 CLICK", "click", "11"),
			requiredTrack("cue_12", "12 CUE", "cue", "12"),
			requiredTrack("ltc_8", "8 LTC TIMECODE", "ltc_main", "8"),
			optionalTrack("controls", "CONTROLS", "controls", "Sends Only"),
			optionalTrack("lifesine", "LIFESINE", "lifesine", "Sends Only"),
			optionalTrack("loop_marker", "LOOP MARKER", "loop_marker", "Sends Only"),
			optionalTrack("soundcheck", "SOUNDCHECK", "soundcheck", "Sends Only"),
			optionalTrack("able_set", "AbleSet", "ableton_set_control", "Sends Only"),
			optionalTrack("auto_tune", "AUTO TUNE", "autotune_control_group", "Sends Only"),
			optionalTrack("bypass", "BYPASS", "autotune_bypass", "Sends Only"),
			optionalTrack("key", "KEY", "autotune_key", "Sends Only"),
			optionalTrack("retune_speed", "RETUNE SPEED", "autotune_retune_speed", "Sends Only"),
			optionalTrack("guide", "Guide +GUIDE", "guide", "12"),
			optionalTrack("loop_guide", "Guide +LOOPGUIDE", "loop_guide", "12"),
			optionalTrack("ltc_dropin", "LTC TIMECODE DROP IN", "ltc_drop_in", "8"),
		],
		stemGroups: [
			stemGroup("drums", "DRUMS", "1/2 BUS DRUMS", "1/2", "orange"),
			stemGroup("instrumental", "INSTRUMENTAL", "3/4 BUS INSTRUMENTAL", "3/4", "cyan"),
			stemGroup("bgv", "BACKGROUND VOCALS", "5/6 BUS BGV", "5/6", "light_blue"),
			stemGroup("bass", "BASS", "7 BUS BASS", "7", "yellow"),
			stemGroup("lead_vocal", "LEAD VOCAL", "9/10 LEAD VOC", "9/10", "red"),
			{
				...stemGroup("listen_only", "LISTEN ONLY", "LISTEN BUS", "No Output", "grey", 2),
				enabled: false,
				required: false,
			},
		],
		busTracks: [
			{ id: "bus_drums", name: "1/2 BUS DRUMS", role: "bus_drums", output: "1/2" },
			{ id: "bus_inst", name: "3/4 BUS INSTRUMENTAL", role: "bus_instrumental", output: "3/4" },
			{ id: "bus_bgv", name: "5/6 BUS BGV", role: "bus_bgv", output: "5/6" },
			{ id: "bus_bass", name: "7 BUS BASS", role: "bus_bass", output: "7" },
			{ id: "bus_lv", name: "9/10 LEAD VOC", role: "bus_lead_vocal", output: "9/10" },
		],
		outputs: ["1/2", "3/4", "5/6", "7", "8", "9/10", "11", "12", "Sends Only", "Main", "No Output"],
		automationTargets: [
			automationTarget("song_tempo", "Master", false),
			automationTarget("lane_volume", "Lane Volume", false),
			automationTarget("autotune_control_group", "AUTO TUNE", true),
			automationTarget("autotune_bypass", "BYPASS", true),
			automationTarget("autotune_key", "KEY", true),
			automationTarget("autotune_retune_speed", "RETUNE SPEED", true),
			automationTarget("ableton_set_control", "AbleSet", true),
			automationTarget("sections_cc", ABLESET_SECTIONS_TRACK_NAME, false),
		],
	};
}

/** Shared by everything that takes a profile: copy it before changing anything. */
export const GIG_LOOM_TEMPLATE_PROFILE = createGigLoomTemplateProfile();

/**
 * The strictest set of flags: when a template lacks such a track, the manifest comparison reports
 * a blocker.
 */
function requiredTrack(id: string, name: string, role: string, output: string): ProfileTechnicalTrack {
	return {
		id,
		name,
		role,
		enabled: true,
		required: true,
		output,
		preserveIfPresent: true,
		createIfMissing: true,
	};
}

/**
 * Starts from the required entry and overrides three flags, so the spread has to come first. What
 * stays is preserveIfPresent: true. A template without such a track gets a warning, not a blocker.
 */
function optionalTrack(id: string, name: string, role: string, output: string): ProfileTechnicalTrack {
	return {
		...requiredTrack(id, name, role, output),
		enabled: false,
		required: false,
		createIfMissing: false,
	};
}

/**
 * Groups start out enabled and required with five lanes. LISTEN ONLY asks for two lanes and turns
 * both flags off by spreading this result and overriding it afterwards.
 */
function stemGroup(
	id: string,
	name: string,
	busTrack: string,
	output: string,
	colorRole: string,
	laneCount = 5,
): ProfileStemGroup {
	// The names follow from the group name: DRUMS with 5 lanes gives "Drums 1" to "Drums 5", while
	// a group without a known prefix gets "Lane 1" and so on. Renaming a group can therefore
	// rename its lanes, which the manifest comparison matches exactly.
	const laneNames = copyLaneNames(name, laneCount);
	return { id, name, enabled: true, required: true, laneCount, laneNames, busTrack, output, colorRole };
}

/**
 * The preferred write mode is "template" for each target built here; only the last flag varies.
 */
function automationTarget(
	role: string,
	targetTrack: string,
	doNotWriteBlindly: boolean,
): ProfileAutomationTarget {
	return { role, targetTrack, writeModePreferred: "template", doNotWriteBlindly };
}
