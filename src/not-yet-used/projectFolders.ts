import { existsSync } from "node:fs";
import { join } from "node:path";
import { buildDebugDir, buildM4lDir, buildProofDir, gigLoomRoot } from "../core/project/projectLayout.ts";

// Waits for a reader of what older projects keep in folders of their own.

export const resolveM4lDir = (projectPath: string) => existingDir(projectPath, buildM4lDir, "m4l");
export const resolveProofDir = (projectPath: string) =>
	existingDir(projectPath, buildProofDir, "proof-bundle");
export const resolveDebugDir = (projectPath: string) => existingDir(projectPath, buildDebugDir, "debug");

function existingDir(projectPath: string, newDir: (projectPath: string) => string, oldName: string): string {
	const places = [newDir(projectPath), join(gigLoomRoot(projectPath), oldName)];
	return places.find((place) => existsSync(place)) ?? newDir(projectPath);
}
