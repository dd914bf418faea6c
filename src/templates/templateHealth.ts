import type { TemplateVerifyFindings } from "../core/project/projectModel.ts";
import { isBundledDefaultTemplatePath } from "./bundledDefaultTemplate.ts";
import { type FindingStatus, findingStatus, type TemplateFinding } from "./findings.ts";
import { lookAtTemplateFile, type TemplateFile } from "./templateFile.ts";

export interface TemplateHealthReport extends Omit<TemplateFile, "hash"> {
	status: FindingStatus;
	templatePath: string | null;
	templateSource: string;
	templateId: string | null;
	templateHash: string | null;
	manifestStatus: string;
	compatibilityStatus: string;
	issues: HealthIssue[];
}

export interface HealthIssue extends TemplateFinding {
	suggestion: string;
	source: "template_health";
	category: "template_health";
}

interface HealthOptions {
	templatePath?: string | null;
	templateVerifyReport?: TemplateVerifyFindings | null;
	templateSource?: string;
	templateId?: string | null;
}

/** Looks at the template file that a build is about to copy. */
export function checkTemplateHealth({
	templatePath = null,
	templateVerifyReport = null,
	templateSource = "project_specific",
	templateId = null,
}: HealthOptions): TemplateHealthReport {
	const { hash, ...file } = lookAtTemplateFile(templatePath ?? "");
	const issues = templatePath
		? fileIssues(file, templateVerifyReport)
		: [blocker("Kein Template-Pfad angegeben.", "Ableton-Template auswählen.")];
	return {
		status: findingStatus(issues),
		templatePath,
		templateSource: isBundledDefaultTemplatePath(templatePath) ? "bundled_default" : templateSource,
		templateId,
		...file,
		templateHash: hash,
		manifestStatus: templateVerifyReport?.status ?? "unknown",
		compatibilityStatus: templateVerifyReport?.compatibility?.status ?? "unknown",
		issues,
	};
}

function fileIssues(
	{ fileExists, extensionOk, sizeBytes, placeholderDetected }: Omit<TemplateFile, "hash">,
	verifyReport: TemplateVerifyFindings | null,
): HealthIssue[] {
	if (!fileExists) return [blocker("Template-Datei nicht gefunden.", "Template-Pfad prüfen.")];
	return [
		!extensionOk && blocker("Template-Datei hat keine .als-Endung.", "Gültiges .als Template wählen."),
		sizeBytes === 0 && blocker("Template-Datei ist leer.", "Template-Datei ersetzen."),
		placeholderDetected && {
			...blocker("Template enthält MOCK_ALS_PLACEHOLDER.", "Echte .als Datei verwenden."),
			code: "template_placeholder_detected",
		},
		verifyReport?.status === "manifest_missing" && {
			...blocker("Kein Template Manifest gefunden.", "Template Manifest erzeugen oder laden."),
			code: "template_health_manifest_missing",
			severity: "warning" as const,
		},
		verifyReport?.status === "blocker" &&
			!verifyReport.overrideUsed &&
			blocker("Template Verify hat Blocker.", "Template/Manifest korrigieren oder bewusst Override nutzen."),
	].filter((issue) => issue !== false);
}

function blocker(message: string, suggestion: string): HealthIssue {
	return {
		code: "template_health_blocker",
		severity: "blocker",
		message,
		suggestion,
		source: "template_health",
		category: "template_health",
	};
}
