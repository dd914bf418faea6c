import { existsSync } from "node:fs";
import { isRecord } from "../core/isRecord.ts";
import { gigLoomRoot } from "../core/projectLayout.ts";
import { extOf } from "../core/text.ts";
import { existsInGigLoom } from "../services/projectFiles.ts";
import { textOf } from "./projectRecords.ts";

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

function judge(rows: readonly CheckRow[]): JudgedCheck[] {
	return rows.map((row) => {
		const [id, label, expected, actual, status, message, finding = message, passes = expected === actual] =
			row;
		const check = { id, label, status, expected, actual, message, finding };
		return passes ? { ...check, status: "ok", message: PRAISE.get(id) ?? "OK", finding: null } : check;
	});
}

export function checkFolders(projectPath: string): JudgedCheck[] {
	const hasProject = existsSync(projectPath);
	const hasGigLoom = hasProject && existsSync(gigLoomRoot(projectPath));
	return judge([
		["project_folder_exists", "Projektordner vorhanden", true, hasProject, "blocker", "Projektordner fehlt."],
		[
			"gigloom_folder_exists",
			"GigLoom-Ordner vorhanden",
			true,
			hasGigLoom,
			"blocker",
			"GigLoom-Ordner fehlt.",
		],
	]);
}

export function checkFiles(projectPath: string): JudgedCheck[] {
	const rows = PROJECT_FILES.map(([id, name, whenMissing]): CheckRow => {
		const label = `GigLoom/${name}`;
		const exists = projectPath !== "" && existsInGigLoom(projectPath, name);
		return [id, label, true, exists, whenMissing, `${label} fehlt.`];
	});
	return judge(rows);
}

/** Whether plan, manifest and project file belong to one build of one project. */
export function checkIdentity(plan: Fields, manifest: Fields, project: Fields): JudgedCheck[] {
	const plannedId = textOf(plan.buildId) ?? textOf(plan.id);
	const buildId = textOf(manifest.buildId);
	const builtName = textOf(manifest.projectName);
	const name = textOf(isRecord(project.project) ? project.project.name : null) ?? textOf(project.name);
	return judge([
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
	]);
}

export function checkPlaceholder(): JudgedCheck[] {
	return judge([
		[
			"template_placeholder_blocked",
			"Template Placeholder",
			false,
			true,
			"blocker",
			"Template Placeholder erkannt.",
		],
	]);
}

export function checkStems(count: number, missing: number): JudgedCheck[] {
	return judge([
		[
			"copied_assets_exist",
			"Copied Assets vorhanden",
			count,
			count - missing,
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
	]);
}

/** Whether there is a set where the build's outcome promises one. */
export function checkSet(buildStatus: string, alsPath: string | null): JudgedCheck[] {
	const exists = existsSync(alsPath ?? "");
	return judge([
		setRow(buildStatus, exists),
		alsPath === null
			? [
					"target_als_extension",
					"targetAlsPath Endung",
					".als",
					null,
					"skipped",
					"Kein targetAlsPath vorhanden.",
					null,
				]
			: [
					"target_als_extension",
					"targetAlsPath Endung",
					".als",
					alsPath,
					"blocker",
					"targetAlsPath ist keine .als-Datei.",
					"targetAlsPath hat keine .als-Endung.",
					extOf(alsPath) === "als",
				],
	]);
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

export function checkDevice(amxdStatus: string, missingFiles: number): JudgedCheck[] {
	return judge([
		[
			"m4l_package_required_files",
			"M4L Core Dateien vorhanden",
			0,
			missingFiles,
			"warning",
			`${missingFiles} M4L Dateien fehlen.`,
			"M4L Core Package unvollständig.",
		],
		[
			"m4l_amxd_manual_required",
			"M4L .amxd Build",
			"manual_required",
			amxdStatus,
			"warning",
			"M4L .amxd Packaging ist manuell erforderlich.",
			undefined,
			false,
		],
	]);
}
