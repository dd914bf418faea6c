import { expect, test } from "vitest";
import { createProjectModel } from "../core/project/projectModel.ts";
import { createDefaultTemplateRoutingConfig } from "../templates/templateRoutingConfig.ts";
import { buildPresetFromProject, checkPresetCompatibility } from "./projectPresets.ts";

test("a project's choices become a preset, which knows the template that it fits", () => {
	const templateRoutingConfig = createDefaultTemplateRoutingConfig();
	const preset = buildPresetFromProject(createProjectModel({ name: "Tour", templateRoutingConfig }));
	expect(preset).toMatchObject({
		name: "Tour Preset",
		type: "full_setup",
		metadata: { author: "GIG LOOM User" },
	});
	const { profileId: templateProfileId } = templateRoutingConfig;
	expect(checkPresetCompatibility(preset, { templateProfileId })).toMatchObject({ status: "ok", issues: [] });
	const codes = (other: unknown, context = {}) =>
		checkPresetCompatibility(other, context).issues.map(({ code }) => code);
	expect(
		codes({ ...preset, type: "x", color: 1 }, { templateProfileId: "other", templateProfileVersion: "9" }),
	).toEqual([
		"preset_invalid",
		"preset_incompatible_profile",
		"preset_version_older",
		"preset_unknown_fields",
	]);
	expect(codes("text")).toEqual(["preset_invalid"]);
});
