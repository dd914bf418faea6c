const { isTTY = false } = process.stdout;
let shownStep: string | null = null;

/** One line that changes on a terminal; elsewhere, as in a log, a line for each step. */
export function showProgress(step: string, percent: number): void {
	if (isTTY) process.stdout.write(`\r\x1b[K${String(percent).padStart(3)} %  ${step}`);
	else if (step !== shownStep) console.log(step);
	shownStep = step;
}

export function endProgress(): void {
	if (isTTY && shownStep !== null) process.stdout.write("\r\x1b[K");
	shownStep = null;
}
