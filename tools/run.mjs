// Runs a TypeScript tool: node tools/run.mjs tools/NAME.ts [arguments]
import { spawnSync } from "node:child_process";
import { basename, join } from "node:path";
import { installPackages, projectRoot } from "./setup/packages.mjs";
import { installPythonEnvironment } from "./setup/pythonEnvironment.mjs";

installPackages();
installPythonEnvironment();
const { bundleForNode, workerEntryPoints } = await import("./bundle.mjs");

const [source = "", ...toolArguments] = process.argv.slice(2);
const name = `tools/${basename(source, ".ts")}`;
await bundleForNode({ ...workerEntryPoints(), [name]: source });
const { status } = spawnSync(process.execPath, [join(projectRoot, "dist", `${name}.js`), ...toolArguments], {
	stdio: "inherit",
});
process.exitCode = status ?? 1;
