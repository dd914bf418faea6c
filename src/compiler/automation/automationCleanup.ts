import { countTag, findTagBlocks } from "../../live-set/tagBlocks.ts";
import { applyEdits, cutsOf, replacementsOf } from "../../live-set/textEdits.ts";

const OTHER_METER =
	/<Numerator Value="(?!4" \/>\s*<Denominator Value="4")\d+" \/>\s*<Denominator Value="\d+"/g;

/** Sets the reference set's clips to 4/4; a clip without a time signature is one that Live refuses. */
export function resetClipTimeSignatures(xml: string) {
	const fourFour = '<Numerator Value="4" /><Denominator Value="4"';
	const edits = replacementsOf(xml, OTHER_METER, () => fourFour);
	return { xml: applyEdits(xml, edits), removedReferenceTimeSignatureCount: edits.length };
}

/** The cuts after which nothing in the set moves by itself. Envelopes go whole: Live refuses empty ones. */
export function clearAllAutomationEvents(xml: string) {
	const envelopes = [...findTagBlocks(xml, "AutomationEnvelope"), ...findTagBlocks(xml, "ClipEnvelope")];
	const removed = envelopes.map(({ content }) => content).join("");
	return {
		cuts: cutsOf(envelopes),
		removedReferenceAutomationEnvelopeCount: envelopes.length,
		removedReferenceAutomationEventCount: ["FloatEvent", "EnumEvent", "BoolEvent"].reduce(
			(sum, event) => sum + countTag(removed, event),
			0,
		),
	};
}
