import { readFileSync } from "node:fs";
import { gunzipSync, gzipSync } from "node:zlib";

export function isGzip(data: Uint8Array): boolean {
	return data[0] === 0x1f && data[1] === 0x8b;
}

/** The text of a set file's bytes; Live also opens sets that are plain XML. */
export function unpackAlsXml(data: Uint8Array): string {
	return new TextDecoder().decode(isGzip(data) ? gunzipSync(data) : data);
}

/** Throws when the file cannot be read or unpacked. */
export function readAlsXml(path: string): string {
	return unpackAlsXml(readFileSync(path));
}

export function packAlsXml(xml: string): Uint8Array {
	return gzipSync(xml);
}
