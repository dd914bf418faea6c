import { readFileSync } from "node:fs";
import { join } from "node:path";
import { writeFileSafely } from "../../../services/safeFiles.ts";

/** What the page keeps in its local storage belongs to the port, so every start tries the last one first. */
export function rememberedPort(userData: string): number {
	try {
		const port = Number(readFileSync(fileIn(userData), "utf8"));
		return port > 0 && port < 65_536 ? port : 0;
	} catch {
		return 0;
	}
}

export function rememberPort(userData: string, port: string): void {
	writeFileSafely(fileIn(userData), port);
}

function fileIn(userData: string): string {
	return join(userData, "browser-host-port");
}
