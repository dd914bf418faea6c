import { existsSync, readdirSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

/** Where the system keeps the user's things, found without a desktop shell's help. */

const home = homedir();

/** The same folder that Electron uses, so that both shells share the settings. */
export function userDataFolder(applicationName: string): string {
	const parents: Partial<Record<NodeJS.Platform, string>> = {
		darwin: join(home, "Library", "Application Support"),
		win32: process.env.APPDATA ?? join(home, "AppData", "Roaming"),
	};
	return join(parents[process.platform] ?? configFolder(), applicationName);
}

const USER_FOLDERS = { desktop: "Desktop", documents: "Documents", music: "Music", downloads: "Downloads" };
export type UserFolder = keyof typeof USER_FOLDERS;

/** Linux calls them what the user's language calls them. */
export function userFolder(folder: UserFolder): string {
	const key = folder === "downloads" ? "DOWNLOAD" : folder.toUpperCase();
	const [, named] = new RegExp(`^XDG_${key}_DIR="(.+)"`, "m").exec(readUserDirs()) ?? [];
	return named ? named.replace("$HOME", () => home) : join(home, USER_FOLDERS[folder]);
}

function readUserDirs(): string {
	const file = join(configFolder(), "user-dirs.dirs");
	return process.platform === "linux" && existsSync(file) ? readFileSync(file, "utf8") : "";
}

function configFolder(): string {
	return process.env.XDG_CONFIG_HOME || join(home, ".config");
}

/** Disks and sticks that are plugged in. */
export function devices(): string[] {
	if (process.platform === "win32") {
		return [..."CDEFGHIJKLMNOPQRSTUVWXYZ"].map((letter) => `${letter}:\\`).filter((root) => existsSync(root));
	}
	const { USER } = process.env;
	const mounts =
		process.platform === "darwin" ? ["/Volumes"] : [`/media/${USER}`, `/run/media/${USER}`, "/mnt"];
	return mounts.flatMap((folder) => {
		try {
			return readdirSync(folder).map((name) => join(folder, name));
		} catch {
			return [];
		}
	});
}
