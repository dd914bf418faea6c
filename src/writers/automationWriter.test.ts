import { expect, test } from "vitest";
import { readAlsXml } from "../live-set/setFile.ts";
import { findTagBlock, findTagBlocks, readAttrValue } from "../live-set/tagBlocks.ts";
import { getBundledDefaultTemplateAssetPath } from "../templates/bundledDefaultTemplate.ts";
import {
	type AutomationEventType,
	buildAutomationEnvelopeXml,
	buildStepAutomationEvents,
	getMainTrackTempoAutomationTargetId,
	getMainTrackTimeSignatureAutomationTargetId,
	getTrackSpeakerOnAutomationTargetId,
	getTrackVolumeAutomationTargetId,
	insertTrackAutomationEnvelopes,
	meterStringToTimeSignatureValue,
	volumeTargetId,
} from "./automationEnvelopes.ts";
import { appendMainTrackAutomation, appendTrackAutomation } from "./automationWriter.ts";

const set = readAlsXml(getBundledDefaultTemplateAssetPath());

function envelope(pointeeId: number | null, value = 1, eventType?: AutomationEventType): string {
	let id = 500;
	const events = buildStepAutomationEvents([{ startBeat: 8, value }], 0);
	return buildAutomationEnvelopeXml({
		pointeeId: pointeeId ?? Number.NaN,
		events,
		eventType,
		allocId: () => id++,
	});
}

/** What the envelopes of an element drive, in their order, each with its last value. */
function automation(element: string): (string | undefined)[][] {
	const list = findTagBlock(element, "AutomationEnvelopes")?.content ?? "";
	return Array.from(findTagBlocks(list, "AutomationEnvelope"), ({ content }) => {
		return [readAttrValue(content, "PointeeId"), /Value="([^"]*)" \/>\s*<\/Events>/.exec(content)?.[1]];
	});
}

test("steps are jumps in order of time, from a value that holds from the start", () => {
	const steps = [
		{ startBeat: 200, value: 128.5 },
		{ startBeat: 4, value: 90 },
		{ startBeat: 100, value: Number.NaN },
	];
	expect(buildStepAutomationEvents(steps, 120).map(({ time, value }) => [time, value])).toEqual([
		[-63072000, 120],
		[4, 120],
		[4, 90],
		[200, 90],
		[200, 128.5],
	]);
});

test("an envelope takes its id first, and a switch has words for its values", () => {
	const switched = envelope(7, 1, "BoolEvent");
	expect(switched).toMatch(/^<AutomationEnvelope Id="500"><EnvelopeTarget><PointeeId Value="7" \/>/);
	expect(switched).toContain(
		'<Events><BoolEvent Id="501" Time="-63072000" Value="false" /><BoolEvent Id="502" Time="8" Value="false" />' +
			'<BoolEvent Id="503" Time="8" Value="true" /></Events>',
	);
	expect(() => envelope(null)).toThrow("pointeeId is required");
	expect(() => buildAutomationEnvelopeXml({ pointeeId: 7, events: [], allocId: () => 1 })).toThrow("events");
});

test("the set's first envelopes give way to those of the same parameter, others stay", () => {
	const tempo = getMainTrackTempoAutomationTargetId(set);
	const meter = getMainTrackTimeSignatureAutomationTargetId(set);
	const { xml, written } = appendMainTrackAutomation(set, [envelope(tempo, 90.5)]);
	expect(written).toBe(1);
	expect(automation(findTagBlock(xml, "MainTrack")?.content ?? "")).toEqual([
		[String(meter), "201"],
		[String(tempo), "90.5"],
	]);
});

test("a track gets its fader and its switch automated, and a second run repeats nothing", () => {
	const fader = getTrackVolumeAutomationTargetId(set, "DRUMS/Drums 1");
	const speaker = getTrackSpeakerOnAutomationTargetId(set, "DRUMS/Drums 1");
	const first = appendTrackAutomation(set, "Drums 1", [envelope(fader), envelope(speaker, 1, "BoolEvent")]);
	const second = insertTrackAutomationEnvelopes(first.xml, "Drums 1", [envelope(fader, 0.7)]);
	expect([first.written, second.inserted]).toEqual([2, 1]);
	const track = second.xml.slice(second.xml.lastIndexOf("<AudioTrack", second.xml.indexOf('"Drums 1"')));
	expect(automation(track)).toEqual([
		[String(speaker), "true"],
		[String(fader), "0.7"],
	]);
});

test("the fader is told from other volumes by its range", () => {
	const volume = (id: number, min: string) =>
		`<Volume><Min Value="${min}" /><Max Value="1.99526238" /><AutomationTarget Id="${id}" /></Volume>`;
	expect(volumeTargetId(`<Mixer>${volume(1, "0")}${volume(2, "0.0003162277571")}</Mixer>`)).toBe(2);
	expect(volumeTargetId(`<Mixer>${volume(1, "0")}</Mixer>`)).toBe(1);
	expect(volumeTargetId("<Mixer />")).toBeNull();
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

test("a meter is written with Live's own number", () => {
	const numbers = ["4/4", "3/4", "2/4", " 6/8 ", "12/8", "5/4", "7/8", "9/8"].map(
		meterStringToTimeSignatureValue,
	);
	expect(numbers).toEqual([201, 200, 199, 302, 308, 202, 303, null]);
});
