import { clamp } from "../../core/clamp.ts";

/** What a field's entry becomes: a whole number within its limits, or null when it is no number. */
export function enteredWhole(entry: string, lowest: number, highest: number): number | null {
	const entered = Math.round(Number(entry));
	return Number.isNaN(entered) ? null : clamp(entered, lowest, highest);
}
