/**
 * Where each file of a project lies, by its name alone. Users see the project file and the plans that the
 * next build reads again; everything for support and diagnosis lies in a hidden folder.
 */
export type FileCategory =
	"visible_root" | "visible_plan" | "build_plan" | "build_report" | "build_validation" | "build_debug";

/** The names whose ending does not say where they belong; only these reach a visible folder. */
export const FILE_CLASSIFICATION: ReadonlyMap<string, FileCategory> = new Map([
	["project.gigloom.json", "visible_root"],
	["stem-deep-analysis.json", "visible_plan"],
	["lane-assignment-plan.json", "visible_plan"],
	["timeline-plan.json", "visible_plan"],
	["asset-copy-report.json", "visible_plan"],
	["stage-h-orchestrator-report.json", "build_plan"],
	["reference-visible-placement-report.json", "build_plan"],
	["visible-reference-paths-report.json", "build_plan"],
	["cleanup-report.json", "build_plan"],
	["final-als-integrity.json", "build_report"],
	["acceptance-matrix.json", "build_report"],
]);

const categoryByEnding: readonly (readonly [ending: string, category: FileCategory])[] = [
	["-report.json", "build_report"],
	["-validation.json", "build_validation"],
	[".xml", "build_debug"],
];

export function classifyFile(fileName: string): FileCategory {
	const listed = FILE_CLASSIFICATION.get(fileName);
	if (listed) return listed;
	const name = fileName.toLowerCase();
	return categoryByEnding.find(([ending]) => name.endsWith(ending))?.[1] ?? "build_plan";
}

export const gigLoomRoot = (projectPath: string) => joinPath(projectPath, "GigLoom");
export const plansDir = (projectPath: string) => joinPath(gigLoomRoot(projectPath), "plans");
export const buildDir = (projectPath: string) => joinPath(gigLoomRoot(projectPath), ".build");
export const buildPlansDir = (projectPath: string) => joinPath(buildDir(projectPath), "plans");
export const buildReportsDir = (projectPath: string) => joinPath(buildDir(projectPath), "reports");
export const buildValidationDir = (projectPath: string) => joinPath(buildDir(projectPath), "validation");
export const buildDebugDir = (projectPath: string) => joinPath(buildDir(projectPath), "debug");
export const buildProofDir = (projectPath: string) => joinPath(buildDir(projectPath), "proof");
export const buildM4lDir = (projectPath: string) => joinPath(buildDir(projectPath), "m4l");

const folderOfCategory: Record<FileCategory, (projectPath: string) => string> = {
	visible_root: gigLoomRoot,
	visible_plan: plansDir,
	build_plan: buildPlansDir,
	build_report: buildReportsDir,
	build_validation: buildValidationDir,
	build_debug: buildDebugDir,
};

export function resolveWritePath(projectPath: string, fileName: string): string {
	return joinPath(folderOfCategory[classifyFile(fileName)](projectPath), fileName);
}

/** Where older versions kept the file: side by side with all others in the product folder. */
export function resolveLegacyPath(projectPath: string, fileName: string): string {
	return joinPath(gigLoomRoot(projectPath), fileName);
}

function joinPath(folder: string, name: string): string {
	const separator = separatorOf(folder);
	return folder.endsWith(separator) ? folder + name : folder + separator + name;
}

/** What parts the folders in a whole path, be it one of another system. */
export function separatorOf(path: string): "\\" | "/" {
	return /^([a-z]:)?\\/i.test(path) ? "\\" : "/";
}
