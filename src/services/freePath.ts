import { existsSync } from "node:fs";
import { join, parse } from "node:path";

/** The path itself, or with the first number that is free: "Drums.wav", "Drums__1.wav", "Drums__2.wav". */
export function findFreePath(path: string, isTaken: (path: string) => boolean = existsSync): string {
	const { dir, name, ext } = parse(path);
	let free = path;
	for (let count = 1; isTaken(free); count += 1) free = join(dir, `${name}__${count}${ext}`);
	return free;
}
