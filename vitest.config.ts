import { defineConfig } from "vitest/config";
import { installPythonEnvironment } from "./tools/setup/pythonEnvironment.mjs";

// Libraries as they ship, without their checks for developers.
process.env.NODE_ENV = "production";

// Also for tests that are started by themselves.
installPythonEnvironment();

// The audio engine works for some seconds, and much longer on a busy machine: slow is no fault there.
const limits = { testTimeout: 180_000, hookTimeout: 180_000 };

export default defineConfig({
	test: {
		globalSetup: "test/bundleWorkers.ts",
		projects: [
			{ test: { name: "modules", include: ["src/**/*.test.ts", "test/*.test.ts"], ...limits } },
			{
				test: {
					name: "application",
					include: ["test/application/**/*.test.ts"],
					globalSetup: "test/application/build.ts",
					setupFiles: "test/application/cleanUp.ts",
					...limits,
				},
			},
		],
	},
});
