import { expect, test } from "vitest";
import { createAutomationIntent } from "../../core/project/planningRecords.ts";
import { validateAutomationIntent } from "./planningRecords.ts";

test("an automation wish needs a target and a parameter", () => {
	const intent = createAutomationIntent({
		targetGroup: "DRUMS",
		points: [{ value: 1 }],
		writeMode: "live_patch",
	});
	expect(intent.writeMode).toBe("unsupported");
	expect(intent.points).toEqual([{ beat: 1, value: 1, interpolation: "hold", source: "mock" }]);
	expect(validateAutomationIntent(intent)).toBe(false);
	expect(validateAutomationIntent({ ...intent, targetParameter: "Volume" })).toBe(true);
});
