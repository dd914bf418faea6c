import { nowIso } from "../../core/ids.ts";
import { isRecord } from "../../core/isRecord.ts";

/** Choices of a project under a name, for other projects to start from. */
export interface PresetModel {
	/** The name of its file. */
	id: string;
	name: string;
	description: string;
	createdAt: string;
	updatedAt: string;
	version: string;
	/** One of `PRESET_TYPES`; others are kept. */
	type: string;
	templateRoutingConfig: object | null;
	validationSettings: object | null;
	outputRouting: object | null;
	automationConfig: unknown[] | null;
	stemSlotRouting: unknown[] | null;
	metadata: PresetMetadata;
}

export interface PresetMetadata {
	author: string;
	tags: string[];
	notes: string;
	sourceProjectId: string | null;
	compatibleTemplateProfileId: string | null;
	compatibleTemplateProfileVersion: string | null;
}

/** A preset as files and requests bring it: incomplete, and of any type. */
export type PresetInput = { readonly [Member in keyof PresetModel]?: unknown };

export interface PresetSummary
	extends Pick<PresetModel, "id" | "name" | "description" | "type" | "version" | "updatedAt">,
		Pick<PresetMetadata, "tags" | "compatibleTemplateProfileId" | "compatibleTemplateProfileVersion"> {}

export const PRESET_TYPES = {
	FULL_SETUP: "full_setup",
	TEMPLATE_ROUTING: "template_routing",
	VALIDATION_SETTINGS: "validation_settings",
	OUTPUT_ROUTING: "output_routing",
	AUTOMATION_CONFIG: "automation_config",
} as const;

const PRESET_VERSION = "1.0.0";

export function createPresetModel(input: PresetInput): PresetModel {
	const name = text(input.name).trim() || "Unnamed Preset";
	const metadata = isRecord(input.metadata) ? input.metadata : {};
	return {
		id: text(input.id) || `preset_${slugOf(name)}_${Date.now()}`,
		name,
		description: text(input.description).trim(),
		createdAt: text(input.createdAt) || nowIso(),
		updatedAt: text(input.updatedAt) || nowIso(),
		version: text(input.version) || PRESET_VERSION,
		type: text(input.type) || PRESET_TYPES.FULL_SETUP,
		templateRoutingConfig: record(input.templateRoutingConfig),
		validationSettings: record(input.validationSettings),
		outputRouting: record(input.outputRouting),
		automationConfig: list(input.automationConfig),
		stemSlotRouting: list(input.stemSlotRouting),
		metadata: {
			author: text(metadata.author) || "GIG LOOM",
			tags: (list(metadata.tags) ?? []).map(String),
			notes: text(metadata.notes),
			sourceProjectId: text(metadata.sourceProjectId) || null,
			compatibleTemplateProfileId: text(metadata.compatibleTemplateProfileId) || null,
			compatibleTemplateProfileVersion: text(metadata.compatibleTemplateProfileVersion) || null,
		},
	};
}

const text = (value: unknown) => (value == null ? "" : String(value));
const record = (value: unknown) => (isRecord(value) ? value : null);
const list = (value: unknown): unknown[] | null => (Array.isArray(value) ? value : null);

function slugOf(name: string): string {
	return (
		name
			.toLowerCase()
			.match(/[a-z0-9]+/g)
			?.join("-") ?? "custom"
	);
}

/** Whether there is anything in it that a project could take over. */
export function hasSettings(preset: PresetModel): boolean {
	const { templateRoutingConfig, validationSettings, outputRouting, automationConfig, stemSlotRouting } =
		preset;
	return [templateRoutingConfig, validationSettings, outputRouting, automationConfig, stemSlotRouting].some(
		Boolean,
	);
}

export function toPresetSummary({ metadata, ...preset }: PresetModel): PresetSummary {
	const { id, name, description, type, version, updatedAt } = preset;
	const { tags, compatibleTemplateProfileId, compatibleTemplateProfileVersion } = metadata;
	return {
		id,
		name,
		description,
		type,
		version,
		updatedAt,
		tags,
		compatibleTemplateProfileId,
		compatibleTemplateProfileVersion,
	};
}
