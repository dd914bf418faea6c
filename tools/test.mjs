// Everything a change has to pass: types, lint and format, and all tests, side by side.
import { spawn } from "node:child_process";
import { installPackages, projectRoot } from "./setup/packages.mjs";
import { installPrograms } from "./setup/programs.mjs";
import { installPythonEnvironment } from "./setup/pythonEnvironment.mjs";

console.log(
	"Checks types, lint and format, and runs all tests: that takes about a minute, and longer the first time.",
);
installPackages();
if (!installPrograms(["browser", "ffmpeg", "ltcReader"])) process.exit(1);
installPythonEnvironment();

/** @type {[title: string, program: string, args: string[]][]} */
const checks = [
	["Types", "tsc", ["-p", "."]],
	["Types of the page", "tsc", ["-p", "src/page"]],
	["Lint and format", "biome", ["ci", "."]],
	["Tests", "vitest", ["run", ...process.argv.slice(2)]],
];

const results = await Promise.all(checks.map(([title, program, args]) => run(title, program, args)));
const failed = results.filter((result) => result.status !== 0);
for (const { title, output } of results) console.log(`\n── ${title}\n${output.trim() || "ok"}`);
if (failed.length > 0) console.error(`\nFailed: ${failed.map((result) => result.title).join(", ")}`);
process.exitCode = failed.length > 0 ? 1 : 0;

/**
 * @param {string} title
 * @param {string} program
 * @param {string[]} args
 * @returns {Promise<{ title: string, status: number | null, output: string }>}
 */
function run(title, program, args) {
	return new Promise((resolve) => {
		const child = spawn(`${projectRoot}node_modules/.bin/${program}`, args, {
			cwd: projectRoot,
			shell: process.platform === "win32",
			env: process.stdout.isTTY ? { ...process.env, FORCE_COLOR: "1" } : process.env,
		});
		let output = "";
		const collect = (/** @type {Buffer} */ chunk) => {
			output += chunk;
		};
		child.stdout.on("data", collect);
		child.stderr.on("data", collect);
		child.on("close", (status) => resolve({ title, status, output }));
	});
}
