import { spawnSync } from "node:child_process";
import { copyFileSync, existsSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { installOnce, projectRoot } from "./packages.mjs";
import { aptInstall, onPath } from "./programs.mjs";

const isWindows = process.platform === "win32";
const isMac = process.platform === "darwin";
const environment = join(projectRoot, ".venv");
const installedStamp = join(environment, ".gigloom-installed");
const requirements = join(projectRoot, "scripts/requirements.txt");
const debianPython = "/usr/bin/python3";

/** With a single retry: where no registry answers, the next way is quicker than waiting. */
const PIP_INSTALL = "-m pip install -q --retries 1 --timeout 15 --only-binary :all: -r".split(" ");

/** @param {string} folder */
const programsIn = (folder) => join(folder, isWindows ? "Scripts" : "bin");
/** @param {string} folder */
const pythonIn = (folder) => join(programsIn(folder), isWindows ? "python3.exe" : "python3");

/** Gives everything that is started from here a Python with the audio engine's libraries, where one can be had. */
export function installPythonEnvironment() {
	// Homebrew and updates of the system take away the Python that it was made with.
	if (existsSync(installedStamp) && !findsLibraries(pythonIn(environment))) rmSync(installedStamp);
	installOnce(requirements, installedStamp, () => {
		console.log("Preparing the analysis of songs …");
		// Made aside and moved whole, so that nobody else starts a half-filled one. Windows moves no folder in
		// which a virus scanner still reads.
		const draft = isWindows ? environment : join(projectRoot, "tmp", `python-${process.pid}`);
		const problem = fillFromPip(draft);
		const isFilled = problem === null || linkDebianPackages(draft);
		if (!isFilled) {
			console.log(`Songs are not analysed yet: tempo and key come from file names. ${problem}`);
			rmSync(draft, { recursive: true, force: true });
		} else if (draft !== environment) {
			rmSync(environment, { recursive: true, force: true });
			renameSync(draft, environment);
		}
		return isFilled;
	});
	if (existsSync(pythonIn(environment))) {
		process.env.PATH = `${programsIn(environment)}${delimiter}${process.env.PATH}`;
	}
}

/**
 * Tries one Python after the other. Each gets ready-made libraries or none: musicians have no compiler.
 * @param {string} folder
 * @returns {string | null} what the user can do; null when it went well
 */
function fillFromPip(folder) {
	let advice = null;
	const own = pythonIn(folder);
	const made = isWindows ? join(programsIn(folder), "python.exe") : own;
	for (const command of pythonCommands()) {
		if (!run(command, "-m", "venv", "--clear", folder) || !existsSync(made)) continue;
		// The program asks for "python3", which Windows would then look for elsewhere.
		if (made !== own) copyFileSync(made, own);
		const { status, stderr } = spawnSync(own, [...PIP_INSTALL, requirements], { encoding: "utf8" });
		if (status === 0 && hasLibraries(own)) return null;
		if (stderr.includes("Retrying")) return "Connect to the internet and start GigLoom again.";
		advice = "This computer's Python is too new or too old for it: install another one from python.org.";
	}
	return advice ?? offerPython();
}

/** What may be a Python 3. On Windows, the first two are often mere signs to the Store. */
function pythonCommands() {
	if (!isMac || hasApplePython()) return ["python3", "python", "py"];
	const folders = (process.env.PATH ?? "").split(delimiter);
	return folders.filter((folder) => folder !== "/usr/bin").map((folder) => join(folder, "python3"));
}

/** Without it, Apple's "python3" does nothing but open an installer, at every call. */
function hasApplePython() {
	return run("xcode-select", "-p");
}

function offerPython() {
	// An update of GigLoom removes it, and the offer comes once more.
	const offeredStamp = join(projectRoot, "node_modules/.gigloom-offered-python");
	if (!isMac || hasApplePython() || existsSync(offeredStamp)) {
		return "Install Python 3 from python.org and start GigLoom again.";
	}
	writeFileSync(offeredStamp, "");
	run("xcode-select", "--install");
	return "macOS now offers its developer tools: with the Python in them, GigLoom can listen. Start it again then.";
}

/** @param {string} folder */
function linkDebianPackages(folder) {
	if (process.platform !== "linux") return false;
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
 * The same without loading them, which every start would wait for.
 * @param {string} command
 */
function findsLibraries(command) {
	return run(command, "-c", "import sys, importlib.util as i; sys.exit(not i.find_spec('soundfile'))");
}

/**
 * @param {string} command
 * @param {string[]} args
 */
function run(command, ...args) {
	return spawnSync(command, args, { stdio: "ignore" }).status === 0;
}
