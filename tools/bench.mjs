// Measures what has to be fast: node tools/bench.mjs [names]; without names, everything in tools/bench/.
import { spawnSync } from "node:child_process";
import { readdirSync } from "node:fs";
import { basename, join } from "node:path";
import { pathToFileURL } from "node:url";
import { installPackages, projectRoot } from "./setup/packages.mjs";
import { installPythonEnvironment } from "./setup/pythonEnvironment.mjs";

installPackages();
installPythonEnvironment();
/**
 * Imported only now, since a static import would be resolved before the two installs above have
 * run.
 */
const { bundleForNode, workerEntryPoints } = await import("./bundle.mjs");

const all = readdirSync(join(projectRoot, "tools/bench")).map((file) => basename(file, ".ts"));
const wanted = process.argv.slice(2);
const names = wanted.length > 0 ? wanted : all;
await bundleForNode({
	...workerEntryPoints(),
	...Object.fromEntries(names.map((name) => [`bench/${name}`, `tools/bench/${name}.ts`])),
});
/**
 * Given as a file URL because --import takes a module specifier, not a plain path.
 */
const flushing = pathToFileURL(join(projectRoot, "tools/flushing.mjs")).href;
for (const name of names) {
	console.log(`\n${name}`);
	const script = join(projectRoot, "dist/bench", `${name}.js`);
	// A process for each benchmark keeps warmed-up code and peak memory from carrying over to the
	// next.
	const { status } = spawnSync(process.execPath, ["--import", flushing, script], { stdio: "inherit" });
	// A failure marks the whole run as failed, yet the remaining benchmarks still get their turn.
	if (status !== 0) process.exitCode = 1;
}
