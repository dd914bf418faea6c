import { spawnSync } from "node:child_process";
import { existsSync, renameSync, rmSync } from "node:fs";
import { delimiter, join } from "node:path";
import { installOnce, projectRoot } from "./packages.mjs";
import { aptInstall, onPath } from "./programs.mjs";

const environment = join(projectRoot, ".venv");
const requirements = join(projectRoot, "scripts/requirements.txt");
const [programs, python] = process.platform === "win32" ? ["Scripts", "python.exe"] : ["bin", "python3"];
const debianPython = "/usr/bin/python3";

/** Gives everything that is started from here a Python with the audio engine's libraries, where one can be had. */
export function installPythonEnvironment() {
	installOnce(requirements, join(environment, ".gigloom-installed"), () => {
		console.log("Preparing Python for the audio engine …");
		// Made aside and moved whole, so that nobody else starts a half-filled one.
		const draft = join(projectRoot, "tmp", `python-${process.pid}`);
		const isFilled = fillFromPip(draft) || linkDebianPackages(draft);
		if (isFilled) {
			rmSync(environment, { recursive: true, force: true });
			renameSync(draft, environment);
		} else {
			console.error(
				"No Python with numpy, scipy and soundfile can be had here, so songs are not analysed: their tempo " +
					"and key come from file names. To change that, install Python 3 and run this again.",
			);
		}
		rmSync(draft, { recursive: true, force: true });
		return isFilled;
	});
	if (existsSync(join(environment, programs, python))) {
		process.env.PATH = `${join(environment, programs)}${delimiter}${process.env.PATH}`;
	}
}

/**
 * Without retries: where no registry answers, the next way is quicker than waiting.
 * @param {string} folder
 */
function fillFromPip(folder) {
	const command = ["python3", "python"].find((name) => onPath(name, `${name}.exe`));
	const own = join(folder, programs, python);
	return (
		command !== undefined &&
		run(command, "-m", "venv", folder) &&
		run(own, "-m", "pip", "install", "-q", "--retries", "0", "--timeout", "15", "-r", requirements) &&
		hasLibraries(own)
	);
}

/** @param {string} folder */
function linkDebianPackages(folder) {
	if (!hasLibraries(debianPython) && onPath("apt-get") && process.getuid?.() === 0) {
		aptInstall(["python3-numpy", "python3-scipy", "python3-soundfile"]);
	}
	return (
		hasLibraries(debianPython) &&
		run(debianPython, "-m", "venv", "--clear", "--system-site-packages", "--without-pip", folder)
	);
}

/** @param {string} command */
function hasLibraries(command) {
	return run(command, "-c", "import numpy, scipy, soundfile");
}

/**
 * @param {string} command
 * @param {string[]} args
 */
function run(command, ...args) {
	return spawnSync(command, args, { stdio: "ignore" }).status === 0;
}
