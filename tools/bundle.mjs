// Bundles the scripts that run outside a page: workers, child processes and tools.
import { readdirSync } from "node:fs";
import { basename, join } from "node:path";
import { build } from "esbuild";
import { projectRoot } from "./setup/packages.mjs";

/**
 * @param {Record<string, string>} entryPoints name below dist/ without ending → source file
 */
export function bundleForNode(entryPoints) {
	return build({
		absWorkingDir: projectRoot,
		entryPoints,
		outdir: "dist",
		bundle: true,
		platform: "node",
		target: "node20",
		format: "esm",
		packages: "external",
		sourcemap: "linked",
		logLevel: "warning",
	});
}

/** Every `name.worker.ts` below src/ becomes dist/workers/name.js, where `workerScript` finds it. */
export function workerEntryPoints() {
	const files = readdirSync(join(projectRoot, "src"), { recursive: true, encoding: "utf8" });
	const workers = files.filter((file) => file.endsWith(".worker.ts"));
	return Object.fromEntries(
		workers.map((file) => [`workers/${basename(file, ".worker.ts")}`, `src/${file}`]),
	);
}
