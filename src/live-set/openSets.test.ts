/*
 * Works on one real file to show when a set comes from memory and when from the disk.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { createOpenSets } from "./openSets.ts";
import { isGzip, readAlsXml } from "./setFile.ts";

const path = join(temporaryFolder(afterAll), "show.als");

test("every write leaves a whole set on the disk, and the next step goes on with its text", () => {
	const sets = createOpenSets();
	sets.write(path, "<LiveSet><Tracks><MidiTrack Id='1' /></Tracks></LiveSet>");
	expect(isGzip(readFileSync(path))).toBe(true);
	expect(readAlsXml(path)).toBe(sets.read(path).xml);
	// The same object, not just an equal one: the second read reuses the text and its track list.
	expect(sets.read(path)).toBe(sets.read(path));
	expect(sets.read(path).tracks).toHaveLength(1);
});

test("a set that another program has changed since is read again", () => {
	const sets = createOpenSets();
	sets.write(path, "<Ours />");
	// Plain text has another size than the packed set, so the remembered version no longer fits.
	writeFileSync(path, "<Other />");
	expect(sets.read(path).xml).toBe("<Other />");
});
