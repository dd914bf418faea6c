import { expect, test } from "vitest";
import { readAlsXml } from "../../live-set/setFile.ts";
import { findTagBlock, findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { buildAutomationEnvelopeXml, buildStepAutomationEvents } from "../../writers/automationEnvelopes.ts";
import {
	getMainTrackTempoAutomationTargetId,
	getMainTrackTimeSignatureAutomationTargetId,
	getTrackSpeakerOnAutomationTargetId,
	getTrackVolumeAutomationTargetId,
	resolveTrackBlock,
} from "./automationTargets.ts";
import { appendMainTrackAutomation, appendTrackAutomation } from "./automationWriter.ts";

const set = readAlsXml(getBundledDefaultTemplateAssetPath());

function envelope(pointeeId: number | null): string {
	const events = buildStepAutomationEvents([{ startBeat: 8, value: 1 }], 0);
	return buildAutomationEnvelopeXml({ pointeeId: pointeeId ?? Number.NaN, events, allocId: () => 500 });
}

function automatedIds(element = ""): (string | undefined)[] {
	const list = findTagBlock(element, "AutomationEnvelopes")?.content ?? "";
	return Array.from(findTagBlocks(list, "AutomationEnvelope"), ({ content }) => {
		return readAttrValue(content, "PointeeId");
	});
}

test("the main track and a lane get their parameters automated", () => {
	const tempo = getMainTrackTempoAutomationTargetId(set);
	const meter = getMainTrackTimeSignatureAutomationTargetId(set);
	const main = appendMainTrackAutomation(set, [envelope(tempo)]);
	expect(main).toMatchObject({ written: 1, skipped: [] });
	expect(automatedIds(findTagBlock(main.xml, "MainTrack")?.content)).toEqual([String(meter), String(tempo)]);

	const fader = getTrackVolumeAutomationTargetId(set, "DRUMS/Drums 1");
	const speaker = getTrackSpeakerOnAutomationTargetId(set, "DRUMS/Drums 1");
	const lane = appendTrackAutomation(set, "Drums 1", [envelope(fader), envelope(speaker)]);
	expect(lane).toMatchObject({ written: 2, skipped: [] });
	expect(automatedIds(resolveTrackBlock(lane.xml, "Drums 1")?.xml)).toEqual([String(fader), String(speaker)]);
});

const setWith = (trackContent: string) =>
	`<LiveSet><Tracks><AudioTrack Id="1"><Name Value="Lane" />${trackContent}</AudioTrack></Tracks></LiveSet>`;

test.each([
	["<X />", "Lane", { reason: "live_set_missing" }],
	["<LiveSet />", "Lane", { reason: "tracks_block_missing" }],
	[setWith(""), "Other", { reason: "track_not_found", trackPath: "Other" }],
	[setWith(""), "BASS/Lane", { reason: "group_not_found", groupName: "BASS" }],
	[setWith(""), "Lane", { reason: "envelopes_container_missing", trackPath: "Lane" }],
	[setWith("<AutomationEnvelopes />"), "Lane", { reason: "envelopes_inner_missing", trackPath: "Lane" }],
])("names what is missing: %s %s", (xml, path, reason) => {
	expect(appendTrackAutomation(xml, path, [envelope(7)])).toEqual({ xml, written: 0, skipped: [reason] });
});
