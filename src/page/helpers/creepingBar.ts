import { clamp } from "../../core/clamp.ts";

/** A progress bar's next small step towards where the present work ends, which it never reaches by itself. */
export function creepOn(percent: number, endPercent: number): number {
	return percent + clamp((endPercent - percent) * 0.05, 0, 0.8);
}
