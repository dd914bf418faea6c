import { expect, test } from "vitest";
import { applyEdits } from "../../live-set/textEdits.ts";
import { clearAllAutomationEvents, resetClipTimeSignatures } from "./automationCleanup.ts";

test("clips keep a time signature, and it is 4/4", () => {
	const clip = (numerator: number, denominator: number) =>
		`<TimeSignature><Numerator Value="${numerator}" /><Denominator Value="${denominator}" /></TimeSignature>`;
	const clips = clip(6, 8) + clip(3, 4) + clip(4, 4) + clip(4, 8);
	expect(resetClipTimeSignatures(clips)).toEqual({
		xml: clip(4, 4).repeat(4),
		removedReferenceTimeSignatureCount: 3,
	});
});

test("envelopes go with their events, those of clips too; their lists stay", () => {
	const envelope = (name: string, event: string) =>
		`<${name} Id="1"><Events><${event} Id="0" /><${event} Id="1"></${event}></Events></${name}>`;
	const set = (track: string, clip: string) =>
		`<AutomationEnvelopes><Envelopes>${track}</Envelopes></AutomationEnvelopes><Envelopes>${clip}</Envelopes>`;
	const xml = set(envelope("AutomationEnvelope", "EnumEvent"), envelope("ClipEnvelope", "FloatEvent"));
	const { cuts, ...counts } = clearAllAutomationEvents(xml);
	expect(applyEdits(xml, cuts)).toBe(set("", ""));
	expect(counts).toEqual({
		removedReferenceAutomationEnvelopeCount: 2,
		removedReferenceAutomationEventCount: 4,
	});
});
