import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { hashObject, sha256, sha256File } from "./digest.ts";

test("a file of several blocks has the digest of its bytes", async () => {
	const folder = temporaryFolder(onTestFinished);
	const bytes = Buffer.alloc(3_000_001, "Kick");
	writeFileSync(join(folder, "Kick.wav"), bytes);
	expect(await sha256File(join(folder, "Kick.wav"))).toBe(sha256(bytes));
	await expect(sha256File(join(folder, "missing.wav"))).rejects.toThrow("ENOENT");
	expect(sha256("abc")).toBe("ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
});

test("a record's digest ignores the order of its members and nested names that the top level lacks", () => {
	expect(hashObject({ b: 1, a: { c: 3, b: 2 } })).toBe(sha256('{"a":{"b":2},"b":1}'));
	expect(hashObject({ songs: [{ title: "A" }, { title: "B" }] })).toBe(sha256('{"songs":[{},{}]}'));
});
