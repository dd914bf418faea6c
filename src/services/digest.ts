import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { pipeline } from "node:stream/promises";

export function sha256(data: string | Uint8Array): string {
	return createHash("sha256").update(data).digest("hex");
}

/** Reads the file block by block, so stems of any length take the same memory. */
export async function sha256File(path: string): Promise<string> {
	const hash = createHash("sha256");
	await pipeline(createReadStream(path, { highWaterMark: 1 << 20 }), hash);
	return hash.digest("hex");
}

/**
 * The digest of a record's canonical JSON. Stored build hashes were made with the top level's member names
 * as the only ones that count at any depth, so nested members with other names do not change it.
 */
export function hashObject(record: object): string {
	return sha256(JSON.stringify(record, Object.keys(record).sort()));
}
