import { isRecord } from "../core/isRecord.ts";
import { countIssues, createIssue, type Issue, type IssueCounts } from "../core/issues.ts";
import type { ProjectModel } from "../core/project/projectModel.ts";
import {
	createPresetModel,
	PRESET_TYPES,
	type PresetMetadata,
	type PresetModel,
} from "../main/presets/presetModel.ts";

// Waits for the screens for presets.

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
