import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";

export const projectRoot = fileURLToPath(new URL("../../", import.meta.url));

/** Installs the npm packages when they are missing or when the lock file has changed since. */
export function installPackages() {
	installOnce(`${projectRoot}package-lock.json`, `${projectRoot}node_modules/.gigloom-installed`, () => {
		console.log("Installing GigLoom …");
		// Windows starts npm through a shell alone.
		const { status } = spawnSync("npm ci --no-audit --no-fund --loglevel=error", {
			cwd: projectRoot,
			// Its summary speaks to developers.
			stdio: ["inherit", "ignore", "inherit"],
			shell: true,
		});
		if (status === 0) return true;
		console.error(
			"GigLoom could not be installed: the reason stands above. Is there a connection to the internet?",
		);
		process.exit(1);
	});
}

/**
 * Runs `install` unless it has succeeded before with the same list of packages.
 * @param {string} listFile
 * @param {string} stampFile
 * @param {() => boolean} install
 */
export function installOnce(listFile, stampFile, install) {
	const wanted = createHash("sha256").update(readFileSync(listFile)).digest("hex");
	if (existsSync(stampFile) && readFileSync(stampFile, "utf8") === wanted) return;
	if (install()) writeFileSync(stampFile, wanted);
}
