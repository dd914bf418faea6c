import { expect, test } from "vitest";
import { readAlsXml } from "../live-set/setFile.ts";
import { findTagBlock, findTagBlocks, readAttrValue } from "../live-set/tagBlocks.ts";
import { applyEdits } from "../live-set/textEdits.ts";
import { collectTopLevelTracks, findTrackByName } from "../live-set/tracks.ts";
import { getBundledDefaultTemplateAssetPath } from "../templates/bundledDefaultTemplate.ts";
import {
	type AutomationEventType,
	buildAutomationEnvelopeXml,
	buildStepAutomationEvents,
	envelopeEdits,
	speakerTargetId,
	volumeTargetId,
} from "./automationEnvelopes.ts";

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

test("envelopes take the place of those of the same parameters, others stay, and a second run repeats nothing", () => {
	const track = findTrackByName(collectTopLevelTracks(set), "Drums 1")?.xml ?? "";
	const [fader, speaker] = [volumeTargetId(track), speakerTargetId(track)];
	const automate = (text: string, ...envelopes: string[]) =>
		applyEdits(text, envelopeEdits(text, envelopes, 0));
	const first = automate(track, envelope(fader), envelope(speaker, 1, "BoolEvent"));
	expect(automation(automate(first, envelope(fader, 0.7)))).toEqual([
		[String(speaker), "true"],
		[String(fader), "0.7"],
	]);
	expect(envelopeEdits("<AudioTrack />", [envelope(7)], 0)).toEqual([]);
});

test("the fader is told from other volumes by its range", () => {
	const volume = (id: number, min: string) =>
		`<Volume><Min Value="${min}" /><Max Value="1.99526238" /><AutomationTarget Id="${id}" /></Volume>`;
	expect(volumeTargetId(`<Mixer>${volume(1, "0")}${volume(2, "0.0003162277571")}</Mixer>`)).toBe(2);
	expect(volumeTargetId(`<Mixer>${volume(1, "0")}</Mixer>`)).toBe(1);
	expect(volumeTargetId("<Mixer />")).toBeNull();
});
