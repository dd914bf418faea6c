/** Memory sticks hold times to two seconds. */
const ROUNDED_MS = 2000;
/** They hold local time, too, which changes in spring, in autumn and on tour. */
const CLOCK_STEP_MS = 3_600_000;
const MOST_CLOCK_STEPS = 14;

/** Whether a file has changed between two looks at its time, which were so far apart, or where one is missing. */
export function isOtherTime(differenceMs: number): boolean {
	const steps = Math.round(differenceMs / CLOCK_STEP_MS);
	const restMs = Math.abs(differenceMs - steps * CLOCK_STEP_MS);
	return !(restMs < ROUNDED_MS && Math.abs(steps) <= MOST_CLOCK_STEPS);
}

export function isEarlier(timeMs: number, otherMs: number): boolean {
	return timeMs < otherMs && isOtherTime(timeMs - otherMs);
}
