import { nowIso } from "../../core/ids.ts";
import { isRecord } from "../../core/isRecord.ts";
import { countIssues, createIssue, type Issue, type IssueCounts } from "../../core/issues.ts";
import type { ProjectModel } from "../../core/project/projectModel.ts";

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

type PresetOptions = Partial<Pick<PresetModel, "name" | "description"> & PresetMetadata>;

export function buildPresetFromProject(
	{ id, name, templateRoutingConfig: routing, validationSettings }: ProjectModel,
	type: string = PRESET_TYPES.FULL_SETUP,
	{ author = "GIG LOOM User", tags, notes, ...options }: PresetOptions = {},
): PresetModel {
	return createPresetModel({
		name: options.name || `${name || "Projekt"} Preset`,
		description: options.description,
		type,
		templateRoutingConfig: type === PRESET_TYPES.VALIDATION_SETTINGS ? null : routing,
		validationSettings: type === PRESET_TYPES.TEMPLATE_ROUTING ? null : validationSettings,
		outputRouting: routing?.outputRouting,
		automationConfig: routing?.automationConfig,
		stemSlotRouting: routing?.stemSlotRouting,
		metadata: {
			author,
			tags,
			notes,
			sourceProjectId: id,
			compatibleTemplateProfileId: routing?.profileId,
			compatibleTemplateProfileVersion: routing?.profileVersion,
		},
	});
}

export interface PresetCompatibility {
	status: "ok" | "warning" | "incompatible";
	issues: Issue[];
	/** Missing for what is no preset at all. */
	summary?: IssueCounts;
}

const KNOWN_MEMBERS = Object.keys(createPresetModel({}));

/** Whether a preset fits the template that a project uses. */
export function checkPresetCompatibility(
	preset: unknown,
	context: { templateProfileId?: string; templateProfileVersion?: string } = {},
): PresetCompatibility {
	const issue = (code: string, message: string) => createIssue(code, { source: "template_routing", message });
	if (!isRecord(preset)) {
		return {
			status: "incompatible",
			issues: [issue("preset_invalid", "Preset ist kein gültiges Objekt.")],
		};
	}
	const { templateProfileId: profile, templateProfileVersion: version } = context;
	const { metadata } = createPresetModel(preset);
	const { compatibleTemplateProfileId: ownProfile, compatibleTemplateProfileVersion: ownVersion } = metadata;
	const unknown = Object.keys(preset).filter((member) => !KNOWN_MEMBERS.includes(member));
	const issues: Issue[] = [];
	if (!Object.values<unknown>(PRESET_TYPES).includes(preset.type)) {
		issues.push(issue("preset_invalid", `Preset type ungültig: ${preset.type ?? "unknown"}`));
	}
	if (ownProfile && profile && ownProfile !== profile) {
		const message = `Preset-Profil ${ownProfile} passt nicht zu ${profile}.`;
		issues.push(issue("preset_incompatible_profile", message));
	}
	if (ownVersion && version && ownVersion !== version) {
		issues.push(
			issue("preset_version_older", `Preset-Profilversion ${ownVersion} weicht von ${version} ab.`),
		);
	}
	if (unknown.length > 0) {
		issues.push(issue("preset_unknown_fields", `Preset enthält unbekannte Felder: ${unknown.join(", ")}.`));
	}
	const summary = countIssues(issues);
	const status = summary.blockers > 0 ? "incompatible" : summary.warnings > 0 ? "warning" : "ok";
	return { status, issues, summary };
}
