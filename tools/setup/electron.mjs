import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { projectRoot } from "./packages.mjs";

const packageFolder = `${projectRoot}node_modules/electron`;
/** Holds the path of Electron's program below dist/, once that has been downloaded. */
const pathFile = `${packageFolder}/path.txt`;
/** Says that the program does not run here. Lies in the package, so that a newer Electron is tried again. */
const failureFile = `${packageFolder}/gigloom-unavailable`;

const DOWNLOAD_LIMIT_MS = 600_000;
const VERSION_LIMIT_MS = 60_000;

/**
 * Electron's program, downloaded at the first start.
 * @returns {Promise<string | null>} null where it does not run, or cannot be had this time
 */
export async function findElectron() {
	if (existsSync(failureFile)) return null;
	if (existsSync(pathFile)) return program();
	if (!(await download())) {
		console.log("That did not work, so GigLoom opens in your browser this time. The next start tries again.");
		return null;
	}
	const args = ["--version", ...electronSwitches];
	if (spawnSync(program(), args, { stdio: "ignore", timeout: VERSION_LIMIT_MS }).status === 0)
		return program();
	writeFileSync(failureFile, "");
	console.log("The window does not work on this computer, so GigLoom opens in your browser.");
	return null;
}

/** Its sandbox does not work as root. */
export const electronSwitches = process.getuid?.() === 0 ? ["--no-sandbox"] : [];

function program() {
	return `${packageFolder}/dist/${readFileSync(pathFile, "utf8")}`;
}

/** Puts a dot on the screen for every few seconds: a slow connection takes minutes. */
async function download() {
	process.stdout.write("Downloading GigLoom's window, once (about 120 MB) ");
	const dots = setInterval(() => process.stdout.write("."), 3000);
	const installer = spawn(process.execPath, [`${packageFolder}/install.js`], {
		stdio: "ignore",
		timeout: DOWNLOAD_LIMIT_MS,
	});
	await once(installer, "exit");
	clearInterval(dots);
	console.log();
	return existsSync(pathFile);
}
