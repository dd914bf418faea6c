import { type AutomationEvent, BOOT_TIME } from "../../writers/automationEnvelopes.ts";
import type { TempoEvent } from "./automationPlan.ts";

/** Live draws a ramp between two events, so the old tempo holds until this long before the new one. */
const STEP_BEATS = 0.001;

/** Live's events for tempos that each hold until the next one. */
export function tempoEvents(tempos: readonly Pick<TempoEvent, "beat" | "bpm">[]): AutomationEvent[] {
	return tempos.flatMap(({ beat, bpm }, index) => {
		const previous = tempos[index - 1];
		const before = previous
			? { time: Number((beat - STEP_BEATS).toFixed(3)), value: previous.bpm }
			: { time: BOOT_TIME, value: bpm };
		return [before, { time: beat, value: bpm }];
	});
}
