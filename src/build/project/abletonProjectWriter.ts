import { existsSync } from "node:fs";
import { basename, join, resolve } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { logger } from "../../core/logger.ts";
import { type Message, tell } from "../../core/messages.ts";
import { safePathSegment } from "../../core/pathSegment.ts";
import { resolveWritePath } from "../../core/project/projectLayout.ts";
import { listFilesInFolder } from "../../import/filesInFolder.ts";
import { createProjectFolder, layOutProjectFolder, writeJson } from "../../import/projectFs.ts";
import { sanitizeExternalDevices } from "../../live-set/alsExternalDeviceSanitizer.ts";
import { packAlsXml, readAlsXml } from "../../live-set/setFile.ts";
import type { TimelinePlan } from "../../planning/setlistTimeline.ts";
import { sha256File } from "../../services/digest.ts";
import { existsInGigLoom } from "../../services/projectFiles.ts";
import { copySafely, flushFolder, renameSafely, writeFileSafely } from "../../services/safeFiles.ts";
import { lookAtTemplateFile } from "../../templates/templateFile.ts";
import { backUpSet } from "../../writers/setBackups.ts";
import { finishExportedFiles, readExportedFiles, removeFile, workingSetPath } from "./exportedFiles.ts";
import { keepSamplesInReach } from "./samplesOfSet.ts";

export interface TemplateResult {
	hasAls: boolean;
	mode: "template_copy" | "assisted_only";
	status: TemplateFault | "generated_with_template_copy";
	/** The place of the finished set. */
	targetAlsPath: string | null;
	/** The file to work on until then: the set of the last export stays where it is. */
	workingAlsPath: string | null;
	/** Why there is no set. */
	warning: Message | null;
}

type TemplateFault =
	"template_missing" | "template_invalid_extension" | "template_not_found" | "template_placeholder_blocked";

/** Lays out the project folder and gives its path. */
export function writeAbletonProjectSkeleton(outputRoot: string, projectName: string): string {
	if (!isProjectFolder(outputRoot, projectName)) return createProjectFolder(outputRoot, projectName).root;
	const projectPath = resolve(outputRoot);
	layOutProjectFolder(projectPath);
	return projectPath;
}

/** A project that was renamed stays in its folder. */
function isProjectFolder(path: string, projectName: string): boolean {
	return (
		basename(path).normalize() === safePathSegment(projectName) ||
		existsInGigLoom(path, "project.gigloom.json")
	);
}

/** Begins the project's set with a copy of the template; `putSetInPlace` ends the work on it. */
export function copyTemplateAlsIntoProject(
	projectPath: string,
	projectName: string,
	templatePath: string | null | undefined,
): TemplateResult {
	if (!templatePath) return refuse("template_missing");
	const { extensionOk, fileExists, placeholderDetected } = lookAtTemplateFile(templatePath);
	if (!extensionOk) return refuse("template_invalid_extension");
	if (!fileExists) return refuse("template_not_found");
	if (placeholderDetected) return refuse("template_placeholder_blocked");
	const workingAlsPath = workingSetPath(projectPath);
	copySafely(templatePath, workingAlsPath);
	fitIntoProject(workingAlsPath, templatePath, projectPath);
	return {
		hasAls: true,
		mode: "template_copy",
		status: "generated_with_template_copy",
		targetAlsPath: join(projectPath, `${safePathSegment(projectName)}.als`),
		workingAlsPath,
		warning: null,
	};
}

function refuse(status: TemplateFault): TemplateResult {
	return {
		hasAls: false,
		mode: "assisted_only",
		status,
		targetAlsPath: null,
		workingAlsPath: null,
		warning: tell(status),
	};
}

/** The copy loses devices from elsewhere, and none of the samples that the template has. */
function fitIntoProject(alsPath: string, templatePath: string, projectFolderPath: string): void {
	try {
		const template = readAlsXml(alsPath);
		const { xml, removedDevices } = sanitizeExternalDevices(template, { projectFolderPath });
		const safe = removedDevices.length > 0 ? xml : template;
		const fitted = keepSamplesInReach(safe, templatePath, projectFolderPath);
		if (fitted !== template) writeFileSafely(alsPath, packAlsXml(fitted));
	} catch (error) {
		logger.warn("The template could not be searched for foreign devices and samples.", errorMessage(error));
	}
}

/**
 * Puts a finished set in the place of the last one, which goes to "Backups" with all that the user did to it,
 * also when the project has got a new name since. Until all that the new set plays is on the disk itself, the
 * last one stays: a power cut leaves one of the two whole. Gives the paths of the backups.
 */
export function putSetInPlace(
	projectPath: string,
	workingAlsPath: string,
	targetAlsPath: string,
	timelinePlan: Pick<TimelinePlan, "songs">,
): string[] {
	const formerAlsPath = findSetOfFormerName(projectPath, targetAlsPath);
	const backups = [targetAlsPath, formerAlsPath].flatMap((path) =>
		path && existsSync(path) ? [backUpSet(projectPath, path)] : [],
	);
	flushFolders(projectPath);
	// Click and cues find the songs by it, also when they are renewed long after the export.
	writeJson(resolveWritePath(projectPath, "gold-timeline.json"), timelinePlan);
	renameSafely(workingAlsPath, targetAlsPath);
	flushFolder(projectPath);
	finishExportedFiles(projectPath, { set: basename(targetAlsPath) });
	if (formerAlsPath) removeFile(formerAlsPath);
	return backups;
}

/** The same for an export. Its notes name the backups that hold work which was done in Live. */
export function putExportInPlace(...place: Parameters<typeof putSetInPlace>): Message[] {
	const [projectPath, workingAlsPath] = place;
	const { setDigest: lastDigest } = readExportedFiles(projectPath);
	const setDigest = sha256File(workingAlsPath);
	const backups = putSetInPlace(...place);
	finishExportedFiles(projectPath, { setDigest });
	return backups
		.filter((backup) => lastDigest && sha256File(backup) !== lastDigest)
		.map((backup) => tell("set_changed_since_export", { file: basename(backup) }));
}

/** Null when the last export's set has the same name, which not every disk tells by case. */
function findSetOfFormerName(projectPath: string, targetAlsPath: string): string | null {
	const { set } = readExportedFiles(projectPath);
	const plain = (name: string) => name.normalize().toLowerCase();
	return set && plain(set) !== plain(basename(targetAlsPath)) ? join(projectPath, set) : null;
}

function flushFolders(projectPath: string): void {
	const entries = listFilesInFolder(projectPath);
	for (const { path, isDirectory } of entries) if (isDirectory) flushFolder(path);
	flushFolder(projectPath);
}
