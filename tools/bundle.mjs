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

/** Everything that the application runs, below dist/: the page, both desktop shells and the workers. */
export async function bundleApplication() {
	// Takes a while to load, and nothing else here needs it.
	const { build: buildPage } = await import("vite");
	const script = {
		absWorkingDir: projectRoot,
		bundle: true,
		sourcemap: /** @type {const} */ ("linked"),
		logLevel: /** @type {const} */ ("warning"),
	};
	await Promise.all([
		buildPage({
			configFile: false,
			root: join(projectRoot, "src/page"),
			base: "./",
			build: {
				outDir: join(projectRoot, "dist/page"),
				emptyOutDir: true,
				target: "chrome123",
				// On a busy machine the bundler would report how long each of its steps took.
				rolldownOptions: { checks: { bundlerTimings: false } },
			},
			logLevel: "warn",
		}),
		bundleForNode({
			"main/electron": "src/main/desktop/electron/start.ts",
			"main/browserHost": "src/main/desktop/browserHost/start.ts",
			...workerEntryPoints(),
		}),
		build({
			...script,
			entryPoints: ["src/main/desktop/browserHost/page/hostPage.ts"],
			outdir: "dist/hostPage",
		}),
		// Electron runs it in a sandbox, which knows no ES modules.
		build({
			...script,
			entryPoints: ["src/main/desktop/electron/preload.ts"],
			outfile: "dist/main/preload.cjs",
			format: "cjs",
			external: ["electron"],
		}),
	]);
}
