/*
 * Checks the summary made from errors, text, a plain object and undefined; what is no error gets
 * its stack where it is described.
 */
import { expect, test } from "vitest";
import { describeError } from "./errorBoundary.ts";

test.each([
	[new Error("boom"), "boom"],
	[new Error(""), "unknown error"],
	["boom", "boom"],
	[{ message: "from elsewhere" }, "from elsewhere"],
	[undefined, "unknown"],
])("%o is told as %s", (thrown, message) => {
	expect(describeError("unhandledRejection", thrown)).toEqual({
		kind: "unhandledRejection",
		message,
		stack: expect.stringContaining("errorBoundary.test"),
		ts: expect.stringMatching(/^\d{4}-.*Z$/),
	});
});
