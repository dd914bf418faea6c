import { join } from "node:path";

export interface AppConfig {
	appName: string;
	userDataPath: string;
	logsPath: string;
	projectsPath: string;
}

interface ApplicationFolders {
	userData: string;
	documents: string;
}

let folders: ApplicationFolders | null = null;

/** Only the desktop shell knows these folders; the main process hands them over first of all. */
export function setApplicationFolders(given: ApplicationFolders): void {
	folders = given;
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
