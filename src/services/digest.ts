import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";

export function sha256(data: string | Uint8Array): string {
	return createHash("sha256").update(data).digest("hex");
}

export function sha256File(path: string): string {
	return sha256(readFileSync(path));
}

/**
 * The digest of a record's canonical JSON. Stored build hashes were made with the top level's member names
 * as the only ones that count at any depth, so nested members with other names do not change it.
 */
export function hashObject(record: object): string {
	return sha256(JSON.stringify(record, Object.keys(record).sort()));
}
