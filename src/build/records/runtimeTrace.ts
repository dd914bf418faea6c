/*
 * Collects facts about the running process and this module's place on disk, for tracing a build
 * back to its program.
 */
import { fileURLToPath } from "node:url";
import type { FinishedBuild } from "./buildFiles.ts";

/** Which program made a build, and where it ran. */
export function traceRuntime({ telemetry, project }: FinishedBuild) {
	const code = fileURLToPath(import.meta.url);
	// The id takes the time of this call, the start comes from telemetry. An empty NODE_ENV also
	// reads as "unknown".
	return {
		runtimeBuildId: `runtime_${Date.now()}`,
		runtimeStartedAt: telemetry.startedAt,
		appRoot: process.cwd(),
		appExecutablePath: process.execPath,
		processCwd: process.cwd(),
		runMode: process.env.NODE_ENV || "unknown",
		loadedProjectGeneratorPath: code,
		loadedAlsProjectWriterPath: code,
		loadedGoldPlaybackProfilePath: code,
		finalAlsIntegrityInspectorPath: code,
		runtimePayload: project.buildSettings.runtimeTrace ?? null,
	};
}
