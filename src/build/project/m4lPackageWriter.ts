import { existsSync, mkdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { buildM4lDir } from "../../core/project/projectLayout.ts";
import { extOf } from "../../core/text.ts";
import { listFilesInFolder } from "../../import/filesInFolder.ts";
import { applicationRoot } from "../../services/applicationRoot.ts";
import { copySafely } from "../../services/safeFiles.ts";

/** What a project got of the Max for Live device. The device file itself is always made by hand. */
export interface M4LPackageReport {
	packageStatus: "copied" | "partial" | "manual_required";
	sourceRoot: string;
	targetRoot: string;
	/** From the package's folder, like `skippedFiles`. */
	copiedFiles: string[];
	skippedFiles: string[];
	missingFiles: string[];
	maxpatStatus: "copied" | "manual_required";
	amxdStatus: "manual_required";
	manualRequired: string[];
	issues: M4LPackageIssue[];
}

export interface M4LPackageIssue {
	code: "m4l_package_missing_file" | "m4l_amxd_manual_required";
	severity: "warning";
	source: "m4l_package";
	category: "m4l_package";
	message: string;
	details?: { missingFiles: string[] };
}

export const DEFAULT_M4L_CORE_ROOT = join(applicationRoot, "maxforlive", "core");

export const REQUIRED_FILES: readonly string[] = [
	"gigloom_core.js",
	"gigloom_capabilities.js",
	"gigloom_transport_stub.js",
	"gigloom_verify_stub.js",
	"README.md",
	"GIG_LOOM_Core_DEVICE_SPEC.md",
	"GIG_LOOM_Core_UDP_PATCH_SPEC.md",
];

const AMXD_BY_HAND = ".amxd packaging manual_required";
const PATCH_BY_HAND = "Max Patch manual setup required";

/** Brings the project's package up to date. What else lies there stays: a device may have been made of it. */
export function copyM4LCorePackage(
	projectPath: string,
	{ sourceRoot = DEFAULT_M4L_CORE_ROOT }: { sourceRoot?: string } = {},
): M4LPackageReport {
	const targetRoot = join(buildM4lDir(projectPath), "core");
	const report: M4LPackageReport = {
		packageStatus: "manual_required",
		sourceRoot,
		targetRoot,
		copiedFiles: [],
		skippedFiles: [],
		missingFiles: [...REQUIRED_FILES],
		maxpatStatus: "manual_required",
		amxdStatus: "manual_required",
		manualRequired: [AMXD_BY_HAND, PATCH_BY_HAND],
		issues: [warn("m4l_package_missing_file", "maxforlive/core Quelle nicht gefunden.")],
	};
	if (!existsSync(sourceRoot)) return report;

	for (const { relativePath, path, sizeBytes, isDirectory } of listFilesInFolder(sourceRoot)) {
		if (isDirectory) continue;
		const isCopied = sizeBytes > 0 && replaceFile(join(targetRoot, relativePath), path);
		(isCopied ? report.copiedFiles : report.skippedFiles).push(relativePath);
	}
	const missingFiles = REQUIRED_FILES.filter((name) => !existsSync(join(targetRoot, name)));
	const isComplete = missingFiles.length === 0;
	const hasPatch = report.copiedFiles.some((file) => extOf(file) === "maxpat");
	const incomplete = `M4L Core Package unvollständig (${missingFiles.length} Dateien fehlen).`;
	return {
		...report,
		packageStatus: isComplete ? "copied" : "partial",
		missingFiles,
		maxpatStatus: hasPatch ? "copied" : "manual_required",
		manualRequired: hasPatch ? [AMXD_BY_HAND] : [AMXD_BY_HAND, PATCH_BY_HAND],
		issues: [
			...(isComplete ? [] : [{ ...warn("m4l_package_missing_file", incomplete), details: { missingFiles } }]),
			warn("m4l_amxd_manual_required", ".amxd Packaging ist manuell erforderlich."),
		],
	};
}

function replaceFile(target: string, source: string): boolean {
	mkdirSync(dirname(target), { recursive: true });
	try {
		copySafely(source, target);
		return true;
	} catch {
		return false;
	}
}

function warn(code: M4LPackageIssue["code"], message: string): M4LPackageIssue {
	return { code, severity: "warning", source: "m4l_package", category: "m4l_package", message };
}
