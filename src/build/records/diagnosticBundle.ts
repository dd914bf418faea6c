import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { gigLoomRoot } from "../../core/project/projectLayout.ts";
import { resolveReadPath } from "../../services/projectFiles.ts";
import { copySafely } from "../../services/safeFiles.ts";

export interface DiagnosticBundleResult {
	ok: true;
	diagnosticsPath: string;
	copiedFiles: string[];
	missingFiles: string[];
	skippedAudioStems: true;
}

const BUNDLED_FILES = [
	"acceptance-report.json",
	"build-manifest.json",
	"build-plan.json",
	"template-health-report.json",
	"m4l-package-report.json",
	"verify-report.json",
	"issue-report.json",
	"stem-validation-report.json",
	"template-routing-config.json",
	"known-songs.json",
];

/** Puts the project's reports into one folder that a user can hand on; no audio is among them. */
export function generateDiagnosticBundle(projectPath: string): DiagnosticBundleResult {
	if (!projectPath) throw new Error("Es ist kein Projektordner angegeben.");
	const diagnosticsPath = join(gigLoomRoot(projectPath), "diagnostics");
	mkdirSync(diagnosticsPath, { recursive: true });
	const copiedFiles: string[] = [];
	const missingFiles: string[] = [];
	for (const name of BUNDLED_FILES) {
		const source = resolveReadPath(projectPath, name);
		if (source) copySafely(source, join(diagnosticsPath, name));
		(source ? copiedFiles : missingFiles).push(name);
	}
	const summary = [
		"GIG LOOM Diagnostic Bundle",
		`projectPath=${projectPath}`,
		`copied=${copiedFiles.length}`,
		`missing=${missingFiles.length}`,
		"notes=No audio stems included.",
	];
	writeFileSync(join(diagnosticsPath, "diagnostic-summary.txt"), summary.join("\n"));
	return { ok: true, diagnosticsPath, copiedFiles, missingFiles, skippedAudioStems: true };
}
