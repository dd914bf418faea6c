import { expect, test } from "vitest";
import { findDuplicateIds } from "./structureCheck.ts";

test("names the ids that occur twice", () => {
	expect(findDuplicateIds('<A Id="1" /><B Id="1" /><LomId Value="1" /><N NoteId="1" />')).toEqual([
		{ kind: "Id", value: 1, count: 2 },
	]);
});
