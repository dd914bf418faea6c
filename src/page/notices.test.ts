import { expect, test } from "vitest";
import { analysisErrorNotice, uncaughtErrorNotice } from "./notices.ts";

const report = { song: "Intro", code: "spawn_failed", message: " no interpreter ", stderr: null };

test.each([
	[report, '„Intro": no interpreter', "code: spawn_failed"],
	[{ ...report, stderr: "Traceback" }, '„Intro": no interpreter', "Traceback"],
	[{ ...report, song: "", message: "" }, "Analysis failed", "code: spawn_failed"],
])("a failed analysis names its song and its cause", (failed, message, detail) => {
	expect(analysisErrorNotice(failed)).toEqual({ title: "Analysis failed", message, detail });
});

test.each([
	[{ message: "disk full", stack: "at save" }, "disk full", "at save"],
	["a bare text", "a bare text", null],
	[{}, "unknown error", null],
	[null, "unknown error", null],
])("%j becomes a notice", (error, message, detail) => {
	expect(uncaughtErrorNotice("Title", error)).toEqual({ title: "Title", message, detail });
});
