// Opens the application, and before that installs and builds what is missing: npm start
import { spawnSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { electronSwitches, findElectron } from "./setup/electron.mjs";
import { installPackages, projectRoot } from "./setup/packages.mjs";
import { installPrograms } from "./setup/programs.mjs";
import { installPythonEnvironment } from "./setup/pythonEnvironment.mjs";

installPackages();
installPythonEnvironment();
await buildAfterChange();

/**
 * On Linux a display shows itself by one of these variables; with neither set, Electron is not
 * even looked for.
 */
const hasDisplay = process.platform !== "linux" || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
const electron = hasDisplay ? await findElectron() : null;
if (electron) {
	const args = [...electronSwitches, ".", ...process.argv.slice(2)];
	// The status is null when a signal ended Electron or it could not start, and that counts as
	// failure 1.
	process.exitCode = spawnSync(electron, args, { cwd: projectRoot, stdio: "inherit" }).status ?? 1;
} else {
	if (hasDisplay && process.platform === "linux") installPrograms(["browser"]);
	await import(pathToFileURL(join(projectRoot, "dist/main/browserHost.js")).href);
}

/** A start without changes to the source is immediate. */
async function buildAfterChange() {
	const stampFile = join(projectRoot, "dist/built-from");
	const sources = readdirSync(join(projectRoot, "src"), { recursive: true, encoding: "utf8" });
	const files = [...sources.map((file) => `src/${file}`), "tools/bundle.mjs", "package-lock.json"];
	// The recursive list also holds the folders inside src, so removing a file there still shows,
	// through its folder's new time.
	const lastChange = String(Math.max(...files.map((file) => statSync(join(projectRoot, file)).mtimeMs)));
	if (existsSync(stampFile) && readFileSync(stampFile, "utf8") === lastChange) return;

	console.log("Building GigLoom …");
	// Loaded only when a build is due, and after installPackages() has run.
	const { bundleApplication } = await import("./bundle.mjs");
	await bundleApplication();
	// Written last, with the time taken before the build: a build that throws, or an edit during
	// it, leads to another build at the next start.
	writeFileSync(stampFile, lastChange);
}
