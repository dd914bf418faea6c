import { existsSync } from "node:fs";
import { join, resolve } from "node:path";
import { applicationRoot } from "../services/applicationRoot.ts";
import { type FindingStatus, findingStatus, type TemplateFinding } from "./findings.ts";
import { lookAtTemplateFile, type TemplateFile } from "./templateFile.ts";
import { DEFAULT_TEMPLATE_PATH, toSlashes } from "./templatePathHints.ts";

export const BUNDLED_DEFAULT_TEMPLATE_ID = "gig_loom_default";

const templatePath = join(applicationRoot, DEFAULT_TEMPLATE_PATH);
const manifestPath = join(templatePath, "../template-manifest.json");
const metaPath = join(templatePath, "../template-meta.json");

export interface BundledVerification extends TemplateFile {
	status: FindingStatus;
	templateId: string;
	templatePath: string;
	manifestPath: string;
	metaPath: string;
	manifestExists: boolean;
	metaExists: boolean;
	issues: TemplateFinding[];
}

export const getBundledDefaultTemplateAssetPath = () => templatePath;
export const getBundledDefaultManifestPath = () => manifestPath;
export const getBundledDefaultMetaPath = () => metaPath;

/** Whether a path is the default template set: the relative path that projects store, or the asset itself. */
export function isBundledDefaultTemplatePath(path: string | null | undefined): boolean {
	const wanted = toSlashes(path);
	return wanted === DEFAULT_TEMPLATE_PATH || (wanted !== "" && resolve(wanted) === templatePath);
}

/** Whether the application's own template set is all there. */
export function verifyBundledDefaultTemplate(): BundledVerification {
	const file = lookAtTemplateFile(templatePath);
	const manifestExists = existsSync(manifestPath);
	const metaExists = existsSync(metaPath);
	const issues = [
		!file.fileExists && blocker("Bundled default template fehlt."),
		file.fileExists && file.sizeBytes === 0 && blocker("Bundled default template ist leer."),
		file.placeholderDetected &&
			blocker("Bundled template enthält MOCK_ALS_PLACEHOLDER.", "template_placeholder_detected"),
		!manifestExists && missingSideFile("Bundled default manifest fehlt."),
		!metaExists && missingSideFile("Bundled default meta fehlt."),
	].filter((issue) => issue !== false);
	return {
		status: findingStatus(issues),
		templateId: BUNDLED_DEFAULT_TEMPLATE_ID,
		templatePath,
		manifestPath,
		metaPath,
		...file,
		manifestExists,
		metaExists,
		issues,
	};
}

function blocker(message: string, code = "template_health_blocker"): TemplateFinding {
	return { code, severity: "blocker", message };
}

function missingSideFile(message: string): TemplateFinding {
	return { code: "template_health_manifest_missing", severity: "warning", message };
}
