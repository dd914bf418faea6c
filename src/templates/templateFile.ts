import { existsSync, readFileSync } from "node:fs";
import { extname } from "node:path";
import { sha256 } from "../services/digest.ts";

/** A template set as a file; one that cannot be read counts as empty. */
export interface TemplateFile {
	fileExists: boolean;
	extensionOk: boolean;
	sizeBytes: number;
	hash: string | null;
	/** The file only keeps the place of a real set. */
	placeholderDetected: boolean;
}

export function lookAtTemplateFile(path: string): TemplateFile {
	const data = readIfPossible(path);
	return {
		fileExists: existsSync(path),
		extensionOk: extname(path).toLowerCase() === ".als",
		sizeBytes: data?.length ?? 0,
		hash: data && sha256(data),
		placeholderDetected: data?.includes("MOCK_ALS_PLACEHOLDER") ?? false,
	};
}

function readIfPossible(path: string): Buffer | null {
	try {
		return readFileSync(path);
	} catch {
		return null;
	}
}
