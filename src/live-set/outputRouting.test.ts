/*
 * Pins how an output's text becomes Live's target and labels, or null.
 */
import { expect, test } from "vitest";
import { describeOutput } from "./outputRouting.ts";

test.each([
	["9/10", "AudioOut/External/S4", "Ext. Out", "9/10"],
	["3", "AudioOut/External/M2", "Ext. Out", "3"],
	["Main", "AudioOut/Main", "Main", ""],
	["No Output", "AudioOut/None", "Sends Only", ""],
])("the output %s leads to %s", (output, target, upper, lower) => {
	expect(describeOutput(output)).toEqual({ target, upper, lower });
});

// A pair starts at an odd channel and ends on the next, which 2/3 and 1/4 miss.
test.each(["Custom", "", "0", "2/3", "1/4", "constructor"])('"%s" names no output', (text) => {
	expect(describeOutput(text)).toBeNull();
});
