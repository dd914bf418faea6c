import { execFileSync } from "node:child_process";

export interface DiskTime {
	doneSeconds: number;
	/** Until the disk itself has all of it: what a power cut leaves alone. */
	safeSeconds: number;
}

export async function measureDiskTime(work: () => unknown): Promise<DiskTime> {
	execFileSync("sync");
	const start = performance.now();
	const secondsSoFar = () => (performance.now() - start) / 1000;
	await work();
	const doneSeconds = secondsSoFar();
	execFileSync("sync");
	return { doneSeconds, safeSeconds: secondsSoFar() };
}

export function median(values: readonly number[]): number {
	return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
}
