import { defineConfig } from "vitest/config";
import { installPythonEnvironment } from "./tools/setup/pythonEnvironment.mjs";

// Also for tests that are started by themselves.
installPythonEnvironment();

const testTimeout = 30_000;

export default defineConfig({
	test: {
		globalSetup: "test/bundleWorkers.ts",
		projects: [
			{ test: { name: "modules", include: ["src/**/*.test.ts", "test/*.test.ts"], testTimeout } },
			{
				test: {
					name: "application",
					include: ["test/application/**/*.test.ts"],
					globalSetup: "test/application/build.ts",
					testTimeout,
				},
			},
		],
	},
});
