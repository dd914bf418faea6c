import { expect, test } from "vitest";
import { createDefaultTemplateRoutingConfig } from "../../templates/templateRoutingConfig.ts";
import { outputOptionLabel, routingChannelOptions, routingRows } from "./routing.ts";

const config = createDefaultTemplateRoutingConfig();

test("a project starts with eight outputs", () => {
	expect(routingRows(config).map(({ label, output }) => `${label} ${output}`)).toEqual([
		"Drums Bus 1/2",
		"Instrumental Bus 3/4",
		"Background Vocals Bus 5/6",
		"Bass Bus 7",
		"Lead Vocal Bus 9/10",
		"Click 11",
		"Cue 12",
		"LTC Timecode 8",
	]);
});

test("the present channel is always among those to choose from", () => {
	const offered = routingChannelOptions(config, "11");
	expect(offered).toHaveLength(11);
	expect(routingChannelOptions(config, "13")).toEqual(["13", ...offered]);
	expect(routingChannelOptions({ ...config, outputs: ["1/2"] }, "")).toEqual(["1/2"]);
});

test("channels say how wide they are", () => {
	expect(["1/2", "7", "Main", "Sends Only"].map(outputOptionLabel)).toEqual([
		"1/2 · Stereo",
		"7 · Mono",
		"Main",
		"Sends Only",
	]);
});
