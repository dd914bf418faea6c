import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";

export const projectRoot = fileURLToPath(new URL("../../", import.meta.url));

const stampFile = `${projectRoot}node_modules/.gigloom-installed`;

/** Installs the npm packages when they are missing or when the lock file has changed since. */
export function installPackages() {
	const wanted = createHash("sha256")
		.update(readFileSync(`${projectRoot}package-lock.json`))
		.digest("hex");
	if (existsSync(stampFile) && readFileSync(stampFile, "utf8") === wanted) return;

	console.log("Installing packages …");
	const npm = process.platform === "win32" ? "npm.cmd" : "npm";
	const { status } = spawnSync(npm, ["ci", "--no-audit", "--no-fund", "--loglevel=error"], {
		cwd: projectRoot,
		stdio: "inherit",
		shell: process.platform === "win32",
	});
	if (status !== 0) {
		console.error("The packages could not be installed: see npm's message above.");
		process.exit(1);
	}
	writeFileSync(stampFile, wanted);
}
