import { spawnSync } from "node:child_process";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll } from "vitest";
import { applicationRoot } from "../src/services/applicationRoot.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const folder = temporaryFolder(afterAll);

export const pathOf = (name: string) => join(folder, name);

export function save(name: string, wav: Buffer): string {
	writeFileSync(pathOf(name), wav);
	return pathOf(name);
}

export function engine(script: string, args: string[], pythonOptions: string[] = []) {
	const program = join(applicationRoot, "scripts", script);
	return JSON.parse(spawnSync("python3", [...pythonOptions, program, ...args], { encoding: "utf8" }).stdout);
}

/** By ffmpeg. One channel plays on both loudspeakers. */
export function loudnessOf(path: string): number {
	const filter = ["-af", "ebur128=dualmono=true", "-f", "null", "-"];
	const { stderr } = spawnSync("ffmpeg", ["-i", path, ...filter], { encoding: "utf8" });
	return Number(/I:\s+(-[\d.]+) LUFS\s+Threshold/.exec(stderr)?.[1]);
}
