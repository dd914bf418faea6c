import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { projectRoot } from "./packages.mjs";

const packageFolder = `${projectRoot}node_modules/electron`;
/** Holds the path of Electron's program below dist/, once that has been downloaded. */
const pathFile = `${packageFolder}/path.txt`;
/** Lies in the package, so that a newer Electron is tried again. */
const failureFile = `${packageFolder}/gigloom-unavailable`;

const DOWNLOAD_LIMIT_MS = 120_000;

/**
 * Electron's program, downloaded at the first start.
 * @returns {string | null} null where it cannot be had or does not run; that is found out once
 */
export function findElectron() {
	if (existsSync(failureFile)) return null;
	if (!existsSync(pathFile)) {
		console.log("Downloading Electron …");
		run(process.execPath, [`${packageFolder}/install.js`]);
		if (!existsSync(pathFile) || !run(program(), ["--version", ...electronSwitches])) {
			writeFileSync(failureFile, "");
			console.log("Electron cannot be had here, so GigLoom opens in a window of the installed browser.");
			console.log(`To try again, delete ${failureFile}`);
			return null;
		}
	}
	return program();
}

/** Its sandbox does not work as root. */
export const electronSwitches = process.getuid?.() === 0 ? ["--no-sandbox"] : [];

function program() {
	return `${packageFolder}/dist/${readFileSync(pathFile, "utf8")}`;
}

/**
 * @param {string} command
 * @param {string[]} args
 */
function run(command, args) {
	return spawnSync(command, args, { stdio: "ignore", timeout: DOWNLOAD_LIMIT_MS }).status === 0;
}
