/** The milliseconds that `work` takes at best: everything slower is the machine's other work. */
export async function bestMilliseconds(work: () => unknown): Promise<number> {
	let best = Number.POSITIVE_INFINITY;
	for (let run = 0; run < 5; run += 1) {
		const start = performance.now();
		await work();
		best = Math.min(best, performance.now() - start);
	}
	return best;
}
