import { existsSync } from "node:fs";
import { gigLoomRoot } from "../../core/project/projectLayout.ts";
import { extOf } from "../../core/text.ts";
import { existsInGigLoom } from "../../services/projectFiles.ts";
import { recordOf, textOf } from "./projectRecords.ts";

export interface VerifyCheck {
	id: string;
	label: string;
	status: "ok" | "warning" | "blocker" | "skipped";
	expected: unknown;
	actual: unknown;
	message: string;
}

/** A check, and what the report tells the user of it. */
export interface JudgedCheck extends VerifyCheck {
	finding: string | null;
}

/** What the scan found in the project folder. Records that are missing or damaged are empty. */
export interface ScannedProject {
	/** Empty where no project was named. */
	path: string;
	project: Fields;
	plan: Fields;
	manifest: Fields;
	templateHealth: Fields;
	/** Null where nothing is known of the device. */
	m4lPackage: Fields | null;
	stemCount: number;
	/** Null for a stem that had no copy to begin with. */
	missingStems: (string | null)[];
	missingDeviceFiles: string[];
}

type Fields = Record<string, unknown>;

/** A check that is only good when both values are the same, unless it says itself whether it `passes`. */
type CheckRow = readonly [
	id: string,
	label: string,
	expected: unknown,
	actual: unknown,
	otherwise: Exclude<VerifyCheck["status"], "ok">,
	message: string,
	/** What the user reads; without it, the message. */
	finding?: string | null,
	passes?: boolean,
];

export const FILE_LABEL = "GigLoom/";

/** The files of a project, and how grave it is when one is missing. */
const PROJECT_FILES: readonly (readonly [id: string, name: string, whenMissing: "blocker" | "warning"])[] = [
	["project_json_exists", "project.gigloom.json", "blocker"],
	["build_plan_exists", "build-plan.json", "blocker"],
	["build_manifest_exists", "build-manifest.json", "blocker"],
	["stem_manifest_exists", "stem-manifest.json", "blocker"],
	["sync_state_exists", "sync-state.json", "blocker"],
	["validation_report_exists", "validation-report.json", "blocker"],
	["verify_report_exists", "verify-report.json", "blocker"],
	["template_health_report_exists", "template-health-report.json", "warning"],
	["m4l_package_report_exists", "m4l-package-report.json", "warning"],
];

const STATUSES_WITH_SET = ["generated_with_template_copy", "generated_with_real_als"];
const PRAISE = new Map([["missing_copied_assets", "Keine fehlenden Stem-Zieldateien."]]);

export function checkProject(scanned: ScannedProject): JudgedCheck[] {
	const rows = [
		...checkFolders(scanned),
		...checkFiles(scanned),
		...checkIdentity(scanned),
		...checkStems(scanned),
		...checkSet(scanned),
		...checkDevice(scanned),
	];
	return rows.map(judge);
}

function judge(row: CheckRow): JudgedCheck {
	const [id, label, expected, actual, status, message, finding = message, passes = expected === actual] = row;
	const check = { id, label, status, expected, actual, message, finding };
	return passes ? { ...check, status: "ok", message: PRAISE.get(id) ?? "OK", finding: null } : check;
}

function checkFolders({ path }: ScannedProject): CheckRow[] {
	const hasProject = existsSync(path);
	const hasGigLoom = hasProject && existsSync(gigLoomRoot(path));
	return [
		["project_folder_exists", "Projektordner vorhanden", true, hasProject, "blocker", "Projektordner fehlt."],
		[
			"gigloom_folder_exists",
			"GigLoom-Ordner vorhanden",
			true,
			hasGigLoom,
			"blocker",
			"GigLoom-Ordner fehlt.",
		],
	];
}

function checkFiles({ path }: ScannedProject): CheckRow[] {
	return PROJECT_FILES.map(([id, name, whenMissing]) => {
		const label = `${FILE_LABEL}${name}`;
		const exists = path !== "" && existsInGigLoom(path, name);
		return [id, label, true, exists, whenMissing, `${label} fehlt.`];
	});
}

/** Whether plan, manifest and project file belong to one build of one project. */
function checkIdentity({ plan, manifest, project }: ScannedProject): CheckRow[] {
	const plannedId = textOf(plan.buildId) ?? textOf(plan.id);
	const buildId = textOf(manifest.buildId);
	const builtName = textOf(manifest.projectName);
	const name = textOf(recordOf(project.project).name) ?? textOf(project.name);
	return [
		[
			"build_id_consistency",
			"BuildId-Konsistenz",
			plannedId,
			buildId,
			"blocker",
			"BuildId zwischen BuildPlan und BuildManifest weicht ab.",
			"BuildId-Konsistenzfehler.",
			plannedId !== null && plannedId === buildId,
		],
		[
			"project_name_consistency",
			"Projektname-Konsistenz",
			builtName,
			name,
			"warning",
			"Projektname in Manifesten unterschiedlich.",
			"Projektname-Konsistenzwarnung.",
			builtName !== null && builtName === name,
		],
	];
}

function checkStems({ stemCount, missingStems }: ScannedProject): CheckRow[] {
	const missing = missingStems.length;
	return [
		[
			"copied_assets_exist",
			"Copied Assets vorhanden",
			stemCount,
			stemCount - missing,
			"blocker",
			"Mindestens eine kopierte Stem-Datei fehlt.",
			null,
		],
		[
			"missing_copied_assets",
			"Fehlende Copied Assets",
			0,
			missing,
			"blocker",
			`${missing} fehlende Stem-Zieldateien.`,
			`${missing} kopierte Stem-Dateien fehlen.`,
		],
	];
}

/** Whether there is a set where the build's outcome promises one. */
function checkSet({ manifest, templateHealth }: ScannedProject): CheckRow[] {
	const buildStatus = textOf(manifest.buildStatus) ?? "unknown";
	const alsPath = textOf(manifest.targetAlsPath);
	const rows = [setRow(buildStatus, existsSync(alsPath ?? "")), extensionRow(alsPath)];
	if (buildStatus === "generated_with_template_copy" && templateHealth.placeholderDetected === true) {
		const message = "Template Placeholder erkannt.";
		rows.push(["template_placeholder_blocked", "Template Placeholder", false, true, "blocker", message]);
	}
	return rows;
}

function extensionRow(alsPath: string | null): CheckRow {
	const [id, label] = ["target_als_extension", "targetAlsPath Endung"];
	if (alsPath === null) return [id, label, ".als", null, "skipped", "Kein targetAlsPath vorhanden."];
	const message = "targetAlsPath ist keine .als-Datei.";
	const finding = "targetAlsPath hat keine .als-Endung.";
	return [id, label, ".als", alsPath, "blocker", message, finding, extOf(alsPath) === "als"];
}

function setRow(buildStatus: string, exists: boolean): CheckRow {
	if (STATUSES_WITH_SET.includes(buildStatus)) {
		return [
			"als_exists_if_expected",
			".als vorhanden (wenn erwartet)",
			true,
			exists,
			"blocker",
			".als wird erwartet, fehlt aber.",
			".als fehlt trotz erwartetem BuildStatus.",
		];
	}
	if (buildStatus !== "assisted_only") {
		return [
			"als_exists_if_expected",
			".als Status nicht eindeutig",
			"known build status",
			buildStatus,
			"warning",
			"BuildStatus unbekannt.",
		];
	}
	const [message, finding] = exists
		? ["Assisted Build enthält dennoch eine .als."]
		: ["OK: Assisted Build ohne .als.", "Assisted Build: keine .als vorhanden (erwartet)."];
	return [
		"als_skipped_if_assisted",
		".als in assisted_only",
		false,
		exists,
		"warning",
		message,
		finding,
		false,
	];
}

function checkDevice({ m4lPackage, missingDeviceFiles }: ScannedProject): CheckRow[] {
	if (!m4lPackage) return [];
	const missing = missingDeviceFiles.length;
	return [
		[
			"m4l_package_required_files",
			"M4L Core Dateien vorhanden",
			0,
			missing,
			"warning",
			`${missing} M4L Dateien fehlen.`,
			"M4L Core Package unvollständig.",
		],
		[
			"m4l_amxd_manual_required",
			"M4L .amxd Build",
			"manual_required",
			textOf(m4lPackage.amxdStatus) ?? "manual_required",
			"warning",
			"M4L .amxd Packaging ist manuell erforderlich.",
			undefined,
			false,
		],
	];
}
