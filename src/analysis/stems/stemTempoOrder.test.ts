import { expect, test } from "vitest";
import { orderStemsByTempoRelevance } from "./stemTempoOrder.ts";

test("stems come in the order in which they carry the tempo, references last", () => {
	const roles = [
		"Click",
		"Full Mix",
		"Guide Vocals",
		null,
		"Bass",
		"lead_vocal",
		"Master",
		"Drums 2",
		"drums",
	];
	expect(orderStemsByTempoRelevance(roles.map((role) => ({ role }))).map(({ role }) => role)).toEqual([
		"Drums 2",
		"drums",
		"Master",
		"Bass",
		"Full Mix",
		null,
		"lead_vocal",
		"Click",
		"Guide Vocals",
	]);
});
