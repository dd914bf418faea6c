import type { TemplateRoutingConfig } from "../../core/project/templateRoutingRecords.ts";
import {
	createDefaultValidationSettings,
	type ValidationSettings,
} from "../../core/project/validationSettings.ts";
import {
	applyTemplateRoutingUpdate,
	createDefaultTemplateRoutingConfig,
} from "../../templates/templateRoutingConfig.ts";
import { createPresetModel, PRESET_TYPES, type PresetModel } from "./presetModel.ts";

const SMALL_LANE_COUNTS = new Map([
	["DRUMS", 2],
	["INSTRUMENTAL", 3],
	["BACKGROUND VOCALS", 2],
	["BASS", 1],
	["LEAD VOCAL", 1],
]);

/** What every user finds at the first start. */
export function createDefaultPresets(): PresetModel[] {
	return [
		preset({
			id: "preset_gigloom_touring_standard",
			name: "GIG LOOM Touring Standard",
			description: "Standard Touring Setup mit 5 Lanes pro Hauptgruppe.",
			tags: ["touring", "default"],
			routing: {},
			validation: {},
		}),
		preset({
			id: "preset_small_playback_setup",
			name: "Small Playback Setup",
			description: "Kompakter Aufbau mit reduzierten Lanes.",
			tags: ["small", "compact"],
			routing: {
				stemGroups: standard().stemGroups.map((group) => ({
					...group,
					laneCount: SMALL_LANE_COUNTS.get(group.name) ?? group.laneCount,
				})),
			},
		}),
		preset({
			id: "preset_inear_band_rehearsal",
			name: "InEar / Band Rehearsal",
			description: "Rehearsal Setup mit Listen-Only und entspannter Validation.",
			tags: ["rehearsal", "inear"],
			routing: {
				stemGroups: standard().stemGroups.map((group) =>
					group.name === "LISTEN ONLY" ? { ...group, enabled: true } : group,
				),
				technicalTracks: standard().technicalTracks.map((track) =>
					track.role === "ltc_main" ? { ...track, required: false } : track,
				),
			},
			validation: { allowMixedSampleRates: true, buildBlockedByValidationBlockers: false },
		}),
		preset({
			id: "preset_tv_broadcast_playback",
			name: "TV / Broadcast Playback",
			description: "Striktere Validation für Broadcast-Workflows.",
			tags: ["broadcast", "strict-validation"],
			validation: {
				preferredFormats: ["wav", "aif", "aiff"],
				allowedFormats: ["wav", "aif", "aiff", "flac"],
				treatClippingAsBlocker: true,
				allowMixedSampleRates: false,
			},
		}),
	];
}

const standard = () => createDefaultTemplateRoutingConfig();

/** Its type follows from what it changes. */
function preset({
	routing,
	validation,
	tags,
	...names
}: {
	id: string;
	name: string;
	description: string;
	tags: string[];
	routing?: Partial<TemplateRoutingConfig>;
	validation?: Partial<ValidationSettings>;
}): PresetModel {
	const { FULL_SETUP, TEMPLATE_ROUTING, VALIDATION_SETTINGS } = PRESET_TYPES;
	return createPresetModel({
		...names,
		type: !validation ? TEMPLATE_ROUTING : routing ? FULL_SETUP : VALIDATION_SETTINGS,
		templateRoutingConfig: routing && applyTemplateRoutingUpdate(standard(), routing),
		validationSettings: validation && { ...createDefaultValidationSettings(), ...validation },
		metadata: { tags, compatibleTemplateProfileId: standard().profileId },
	});
}
