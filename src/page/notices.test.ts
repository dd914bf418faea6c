import { expect, test } from "vitest";
import { formatErrorNotice } from "./notices.ts";

const report = { song: "Intro", code: "spawn_failed", message: " no interpreter ", stderr: null };

test.each([
	[report, '„Intro": no interpreter', "code: spawn_failed"],
	[{ ...report, stderr: "Traceback" }, '„Intro": no interpreter', "Traceback"],
	[{ ...report, song: "", message: "" }, "Analysis failed", "code: spawn_failed"],
])("a failed analysis names its song and its cause", (failed, message, detail) => {
	expect(formatErrorNotice("analysis", failed)).toEqual({ title: "Analysis failed", message, detail });
});

test.each([
	[{ message: "disk full", stack: "at save" }, "disk full", "at save"],
	["a bare text", "a bare text", null],
	[{}, "unknown error", null],
	[null, "unknown error", null],
])("%j becomes a notice", (error, message, detail) => {
	expect(formatErrorNotice("renderer", error)).toEqual({ title: "Unexpected error", message, detail });
});
