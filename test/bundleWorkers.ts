import { bundleForNode, workerEntryPoints } from "../tools/bundle.mjs";

/** Workers run as plain scripts, so the tests need them bundled like the program does. */
export default async function bundleWorkers(): Promise<void> {
	const workers = workerEntryPoints();
	if (Object.keys(workers).length > 0) await bundleForNode(workers);
}
