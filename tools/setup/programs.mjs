import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

/** What the program and its tests take from the system: how to see that it is there, and Debian's name for it. */
const programs = {
	browser: { found: () => onPath("chromium", "google-chrome", "chrome", "msedge"), debian: ["chromium"] },
	ffmpeg: { found: () => onPath("ffmpeg"), debian: ["ffmpeg"] },
	ltcReader: { found: () => existsSync("/usr/include/ltc.h"), debian: ["libltc-dev", "gcc", "libc6-dev"] },
};

/**
 * Installs what is missing, on Debian as root; elsewhere says what to install.
 * @param {(keyof typeof programs)[]} names
 * @returns {boolean} whether all of them are there now
 */
export function installPrograms(names) {
	const missing = () => names.filter((name) => !programs[name].found());
	const before = missing();
	if (before.length === 0) return true;

	const packages = before.flatMap((name) => programs[name].debian);
	if (onPath("apt-get") && process.getuid?.() === 0) {
		console.log(`Installing ${packages.join(", ")} …`);
		aptInstall(packages);
	}
	const after = missing();
	if (after.length === 0) return true;
	console.error(`Please install: ${after.join(", ")} (on Debian: apt-get install ${packages.join(" ")}).`);
	return false;
}

/** @param {string[]} packages */
export function aptInstall(packages) {
	const run = (/** @type {string[]} */ args) => {
		const { status, stderr } = spawnSync("apt-get", args, {
			stdio: ["ignore", "ignore", "pipe"],
			encoding: "utf8",
			env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
		});
		// Its remarks on what went well are for administrators.
		if (status !== 0) console.error(stderr);
		return status === 0;
	};
	return run(["update", "-q"]) && run(["install", "-y", "-q", "--no-install-recommends", ...packages]);
}

/** @param {string[]} names */
export function onPath(...names) {
	const folders = (process.env.PATH ?? "").split(delimiter);
	return names.some((name) => folders.some((folder) => existsSync(join(folder, name))));
}
