import { expect, test } from "vitest";
import { hashObject, sha256 } from "./digest.ts";

test("a record's digest ignores the order of its members and nested names that the top level lacks", () => {
	expect(hashObject({ b: 1, a: { c: 3, b: 2 } })).toBe(sha256('{"a":{"b":2},"b":1}'));
	expect(hashObject({ songs: [{ title: "A" }, { title: "B" }] })).toBe(sha256('{"songs":[{},{}]}'));
});
