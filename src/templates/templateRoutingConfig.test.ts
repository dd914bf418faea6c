import { describe, expect, test } from "vitest";
import { createGigLoomTemplateProfile, GIG_LOOM_TEMPLATE_PROFILE } from "./gigLoomAbletonTemplateProfile.ts";
import { applyTemplateRoutingUpdate, createDefaultTemplateRoutingConfig } from "./templateRoutingConfig.ts";

const config = createDefaultTemplateRoutingConfig();

test("a new project routes every slot to groups, tracks, buses and outputs that the template has", () => {
	const namesOrNone = (entries: { name: string }[]) => [null, ...entries.map(({ name }) => name)];
	const groups = namesOrNone(config.stemGroups);
	const tracks = namesOrNone(config.technicalTracks);
	for (const route of config.stemSlotRouting) {
		expect(groups).toContain(route.targetGroupName);
		expect(groups).toContain(route.fallbackGroupName);
		expect(tracks).toContain(route.targetTrackName);
		expect(tracks).toContain(route.fallbackTrackName);
		expect(namesOrNone(config.busTracks)).toContain(route.targetBusTrack);
		expect([null, ...GIG_LOOM_TEMPLATE_PROFILE.outputs]).toContain(route.output);
	}
	expect(config.stemSlotRouting).toHaveLength(19);
	expect(config.stemSlotRouting.filter(({ required }) => required).map(({ stemSlot }) => stemSlot)).toEqual([
		"Drums",
		"Bass",
		"Click",
		"LTC",
	]);
});

test("a new project starts with the required tracks on and the outputs of click, cue, timecode and buses", () => {
	const planned = config.technicalTracks.filter(({ status }) => status === "planned");
	expect(planned.map(({ name }) => name)).toEqual(["SECTIONS +CC", "11 CLICK", "12 CUE", "8 LTC TIMECODE"]);
	expect(config.technicalTracks).toHaveLength(16);
	const [, click, cue, timecode] = planned;
	expect(config.outputRouting).toEqual({
		click: click?.output,
		cue: cue?.output,
		ltc: timecode?.output,
		...Object.fromEntries(config.busTracks.map(({ role, output }) => [role, output])),
	});
	expect(config.stemGroups.filter(({ enabled }) => !enabled)).toMatchObject([
		{ name: "LISTEN ONLY", laneNames: ["Listen 1", "Listen 2"] },
	]);
});

test("a changed copy of the profile or a configuration leaves the original alone", () => {
	const copy = createGigLoomTemplateProfile();
	copy.stemGroups[0]?.laneNames.push("Percussion");
	config.stemGroups[0]?.laneNames.push("Percussion");
	expect(GIG_LOOM_TEMPLATE_PROFILE.stemGroups[0]?.laneNames).toHaveLength(5);
});

describe("an update counts and names the lanes anew", () => {
	const [drums] = createDefaultTemplateRoutingConfig().stemGroups;
	test.each([
		["DRUMS", 0, [], ["Drums 1"]],
		["DRUMS", Number.NaN, [], ["Drums 1"]],
		["STRINGS", 3, ["Violin"], ["Violin", "Lane 2", "Lane 3"]],
		["BASS", 1, ["Sub", "Growl"], ["Sub"]],
	])("%s with %d lanes named %j", (name, laneCount, laneNames, expected) => {
		if (!drums) throw new Error("The profile has no stem groups.");
		const updated = applyTemplateRoutingUpdate(config, {
			stemGroups: [{ ...drums, name, laneCount, laneNames }],
		});
		expect(updated.stemGroups).toMatchObject([{ laneCount: expected.length, laneNames: expected }]);
		expect(updated.technicalTracks).toBe(config.technicalTracks);
	});
});
