import { expect, test } from "vitest";
import { packAlsXml, unpackAlsXml } from "../../live-set/setFile.ts";
import { findDuplicateIds, sanitizeAlsBytes } from "./structureCheck.ts";

test("names the ids that occur twice", () => {
	expect(findDuplicateIds('<A Id="1" /><B Id="1" /><LomId Value="1" /><N NoteId="1" />')).toEqual([
		{ kind: "Id", value: 1, count: 2 },
	]);
});

test("a set file stays packed", () => {
	const { bytes } = sanitizeAlsBytes(packAlsXml('<MxPatchRef><Path Value="/Echo.amxd" /></MxPatchRef>'));
	expect(bytes[0]).toBe(0x1f);
	expect(unpackAlsXml(bytes)).toBe("");
});
