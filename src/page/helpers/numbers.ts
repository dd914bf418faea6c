import { clamp } from "../../core/clamp.ts";
import { roundTo } from "../../core/numbers.ts";

/** What a field's entry becomes, written with a point or a comma; null when it is no number. */
export function enteredNumber(
	entry: string,
	lowest: number,
	highest: number,
	decimals: number,
): number | null {
	const entered = roundTo(decimals, Number(entry.replace(",", ".")));
	return Number.isNaN(entered) ? null : clamp(entered, lowest, highest);
}

export function enteredWhole(entry: string, lowest: number, highest: number): number | null {
	return enteredNumber(entry, lowest, highest, 0);
}
