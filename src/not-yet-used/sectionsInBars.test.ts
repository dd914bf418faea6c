import { expect, test } from "vitest";
import { moveBlock } from "./sectionsInBars.ts";

const grid = { bpm: 120, meterBeats: 4, durationSeconds: 60 };
const song = [
	{ name: "Intro", startSeconds: 0, endSeconds: 10, confidence: 0.7 },
	{ name: "Verse", startSeconds: 10, endSeconds: 30, confidence: 0.7 },
	{ name: "Chorus", startSeconds: 30, endSeconds: 60, confidence: 0.7 },
];

test.each([
	[3.2, ["0-14", "14-34", "34-60"], ["30 to 34", "10 to 14"]],
	[-20, ["0-2", "2-22", "22-60"], ["10 to 2", "30 to 22"]],
])("a block moves by whole bars, and its options move without meeting: %d s", (seconds, spans, moves) => {
	const { sections, flagOps } = moveBlock(song, 1, seconds, grid);
	expect(sections.map(({ startSeconds, endSeconds }) => `${startSeconds}-${endSeconds}`)).toEqual(spans);
	expect(sections.every(({ source, confidence }) => source === "user" && confidence === 1)).toBe(true);
	expect(flagOps.map((flagOp) => flagOp.op === "remap" && `${flagOp.old} to ${flagOp.new}`)).toEqual(moves);
});
