const unfinished = new Set<Promise<unknown>>();

/** For saves and exports: the program stays until they are done, also when its window is gone. */
export function finishBeforeQuit<Result>(work: Promise<Result>): Promise<Result> {
	unfinished.add(work);
	const forget = () => unfinished.delete(work);
	work.then(forget, forget);
	return work;
}

export async function unfinishedWork(): Promise<void> {
	while (unfinished.size > 0) await Promise.allSettled(unfinished);
}
