import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join } from "node:path";

/** By the names under which systems install them: any of these shows the application in a window. */
const PROGRAMS = [
	"chromium",
	"chromium-browser",
	"google-chrome",
	"google-chrome-stable",
	"microsoft-edge",
	"microsoft-edge-stable",
];

const MAC_APPLICATIONS = ["Chromium", "Google Chrome", "Microsoft Edge"];
const WINDOWS_PROGRAMS = ["Chromium/Application/chrome.exe", "Google/Chrome/Application/chrome.exe"].concat(
	"Microsoft/Edge/Application/msedge.exe",
);

/** Chromium, Chrome or Edge; null when none is installed. */
export function findBrowser(): string | null {
	const candidates = [...onPath(), ...installed()];
	return candidates.find((program) => existsSync(program)) ?? null;
}

function onPath(): string[] {
	const folders = (process.env.PATH ?? "").split(delimiter);
	return PROGRAMS.flatMap((name) => folders.map((folder) => join(folder, name)));
}

function installed(): string[] {
	if (process.platform === "darwin") {
		return ["/Applications", join(homedir(), "Applications")].flatMap((folder) =>
			MAC_APPLICATIONS.map((name) => join(folder, `${name}.app`, "Contents", "MacOS", name)),
		);
	}
	const { PROGRAMFILES = "", "PROGRAMFILES(X86)": programs32 = "", LOCALAPPDATA = "" } = process.env;
	return process.platform === "win32"
		? [PROGRAMFILES, programs32, LOCALAPPDATA].flatMap((folder) =>
				WINDOWS_PROGRAMS.map((program) => join(folder, program)),
			)
		: [];
}

/** Linux alone runs without one. */
export function hasDisplay(): boolean {
	const { DISPLAY, WAYLAND_DISPLAY } = process.env;
	return process.platform !== "linux" || Boolean(DISPLAY || WAYLAND_DISPLAY);
}
