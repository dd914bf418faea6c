import { existsSync } from "node:fs";
import { availableParallelism } from "node:os";
import { join } from "node:path";
import {
	MessageChannel,
	type MessagePort,
	parentPort,
	receiveMessageOnPort,
	Worker,
} from "node:worker_threads";
import { errorMessage } from "../core/errorMessage.ts";
import { applicationRoot } from "./applicationRoot.ts";

/**
 * Work on many items, on all cores. `name.worker.ts` says what happens to one item:
 *
 *     answerItems((item: Item) => result);
 *
 * and its caller gets the results in the order of the items. An item whose work throws rejects the
 * whole call, so workers return failures as records.
 */
interface Start {
	port: MessagePort;
	signal: SharedArrayBuffer;
}

/** A thread's first answer has no result: it says that the thread can take an item. */
interface Answer {
	done?: { index: number; result: unknown };
	error?: string;
}

const START_LIMIT_MS = 60_000;
const ENDED_EARLY = "A worker ended before its work was done.";

export function workerScript(name: string): string {
	const script = join(applicationRoot, "dist", "workers", `${name}.js`);
	// A thread whose script is missing never answers, and a sleeping caller would not hear of its error.
	if (!existsSync(script)) throw new Error(`The worker "${name}" is missing from the program: ${script}`);
	return script;
}

type OnResult<Result> = (result: Result, index: number) => void;

/** Starts the threads; each takes its next item as soon as it has finished one. */
function startWork<Item, Result>(
	name: string,
	items: readonly Item[],
	signal: SharedArrayBuffer,
	onResult: OnResult<Result>,
	mostThreads = availableParallelism(),
) {
	const results = new Array<Result>(items.length);
	let next = 0;
	let missing = items.length;
	const threads = Array.from({ length: Math.min(items.length, mostThreads) }, () => {
		const { port1, port2 } = new MessageChannel();
		const worker = new Worker(workerScript(name));
		worker.postMessage({ port: port2, signal } satisfies Start, [port2]);
		return { worker, port: port1 };
	});

	/** Gives whether that was the last result. */
	function takeAnswer(port: MessagePort, { done, error }: Answer): boolean {
		if (error !== undefined) throw new Error(error);
		if (next < items.length) {
			port.postMessage({ index: next, item: items[next] });
			next += 1;
		}
		if (done) {
			const result = done.result as Result;
			results[done.index] = result;
			onResult(result, done.index);
			missing -= 1;
		}
		return missing === 0;
	}

	function end(): void {
		for (const { worker, port } of threads) {
			port.close();
			void worker.terminate();
		}
	}

	return { threads, results, takeAnswer, end };
}

export async function mapOnAllCores<Item, Result>(
	name: string,
	items: readonly Item[],
	onResult: OnResult<Result> = () => {},
): Promise<Result[]> {
	if (items.length === 0) return [];
	const work = startWork(name, items, new SharedArrayBuffer(4), onResult);
	try {
		await new Promise<void>((resolve, reject) => {
			for (const { worker, port } of work.threads) {
				worker.on("error", reject);
				worker.on("exit", () => reject(new Error(ENDED_EARLY)));
				port.on("message", (answer: Answer) => {
					try {
						if (work.takeAnswer(port, answer)) resolve();
					} catch (error) {
						reject(error);
					}
				});
			}
		});
	} finally {
		work.end();
	}
	return work.results;
}

/**
 * The same for callers that must not return before the work is done: this thread sleeps meanwhile. Work that
 * uses several cores itself takes fewer threads.
 */
export function mapOnAllCoresSync<Item, Result>(
	name: string,
	items: readonly Item[],
	onResult: OnResult<Result> = () => {},
	mostThreads?: number,
): Result[] {
	if (items.length === 0) return [];
	const signal = new SharedArrayBuffer(4);
	const answered = new Int32Array(signal);
	const work = startWork(name, items, signal, onResult, mostThreads);
	try {
		while (true) {
			const seen = Atomics.load(answered, 0);
			for (const { port } of work.threads) {
				const received: { message: Answer } | undefined = receiveMessageOnPort(port);
				if (received && work.takeAnswer(port, received.message)) return work.results;
			}
			const waited = Atomics.wait(answered, 0, seen, START_LIMIT_MS);
			if (waited === "timed-out" && seen === 0) throw new Error(`No worker "${name}" started.`);
		}
	} finally {
		work.end();
	}
}

/** The worker's side of the two functions above. */
export function answerItems<Item, Result>(work: (item: Item) => Result | Promise<Result>): void {
	parentPort?.once("message", ({ port, signal }: Start) => {
		const answered = new Int32Array(signal);
		const answer = (message: Answer) => {
			port.postMessage(message);
			Atomics.add(answered, 0, 1);
			Atomics.notify(answered, 0);
		};
		port.on("message", async ({ index, item }: { index: number; item: Item }) => {
			try {
				answer({ done: { index, result: await work(item) } });
			} catch (error) {
				answer({ error: errorMessage(error) });
			}
		});
		// A sleeping caller hears of a thread's end only through the thread itself.
		process.once("exit", () => answer({ error: ENDED_EARLY }));
		answer({});
	});
}
