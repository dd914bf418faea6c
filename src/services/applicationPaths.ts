import { join } from "node:path";

export interface AppConfig {
	appName: string;
	userDataPath: string;
	logsPath: string;
	projectsPath: string;
}

export interface ApplicationFolders {
	userData: string;
	documents: string;
}

let folders: ApplicationFolders | null = null;

/** Only the desktop shell knows these folders. The main process gets them first of all, and a build process from it. */
export function setApplicationFolders(given: ApplicationFolders): void {
	folders = given;
}

/** Null in a tool that runs without the application. */
export function getApplicationFolders(): ApplicationFolders | null {
	return folders;
}

/** Where the last export leaves copies of its records for support; null where there is no application. */
export function getLastRunDiagnosticsDir(): string | null {
	return folders && join(folders.userData, "last-run-diagnostics");
}

export function getAppConfig(): AppConfig {
	if (!folders) throw new Error("The user-data folder is not known yet.");
	return {
		appName: "GIG LOOM",
		userDataPath: folders.userData,
		logsPath: join(folders.userData, "logs"),
		projectsPath: join(folders.documents, "GIG_LOOM_Projects"),
	};
}
