import type { ProjectModel } from "../../core/project/projectModel.ts";
import {
	type BundledVerification,
	getBundledDefaultTemplateAssetPath,
	isBundledDefaultTemplatePath,
	verifyBundledDefaultTemplate,
} from "../../templates/bundledDefaultTemplate.ts";
import { checkTemplateHealth, type TemplateHealthReport } from "../../templates/templateHealth.ts";

/** The template set of a project. */
export interface ProjectTemplate {
	path: string | null;
	source: "bundled_default" | "project_specific" | "assisted_only";
	health: TemplateHealthReport & { bundledVerification?: BundledVerification };
}

/** Projects name the application's own set by a relative path, or not at all. */
export function findProjectTemplate(project: ProjectModel): ProjectTemplate {
	const { templateSource, defaultTemplateId: templateId, templateVerifyReport } = project;
	const { templatePath } = project.templateSettings;
	const known = { templateId, templateVerifyReport };
	const isBundled = templatePath
		? isBundledDefaultTemplatePath(templatePath)
		: templateSource === "bundled_default";
	if (isBundled) {
		const path = getBundledDefaultTemplateAssetPath();
		const source = "bundled_default";
		const health = checkTemplateHealth({ ...known, templatePath: path, templateSource: source });
		return { path, source, health: { ...health, bundledVerification: verifyBundledDefaultTemplate() } };
	}
	const source = templatePath ? "project_specific" : "assisted_only";
	const health = checkTemplateHealth({ ...known, templatePath, templateSource: source });
	return { path: templatePath, source, health };
}
