import type { Readable, Writable } from "node:stream";
import { errorMessage } from "../../../core/errorMessage.ts";

/** One end of a browser's debugging pipe: JSON messages, each closed by a zero byte. */
export interface DebuggingPipe {
	/** Fails with the browser's message, and when the browser is gone. */
	send<Result>(method: string, params?: object, sessionId?: string): Promise<Result>;
	on<Params>(method: string, listener: (params: Params) => void): void;
}

interface Incoming {
	id?: number;
	result: never;
	error?: { message: string };
	method?: string;
	params: never;
}

export function openDebuggingPipe(toBrowser: Writable, fromBrowser: Readable): DebuggingPipe {
	const waiting = new Map<number, { resolve: (result: never) => void; reject: (error: Error) => void }>();
	const listeners = new Map<string, (params: never) => void>();
	let lastId = 0;

	const receive = (text: string) => {
		const { id, result, error, method, params }: Incoming = JSON.parse(text);
		if (method) listeners.get(method)?.(params);
		const call = waiting.get(id ?? 0);
		waiting.delete(id ?? 0);
		if (error) call?.reject(new Error(error.message));
		else call?.resolve(result);
	};

	let unfinished = "";
	fromBrowser.setEncoding("utf8").on("data", (chunk: string) => {
		const messages = (unfinished + chunk).split("\0");
		unfinished = messages.pop() ?? "";
		for (const message of messages) receive(message);
	});
	const fail = (error?: unknown) => {
		for (const { reject } of waiting.values()) {
			reject(new Error(error ? errorMessage(error) : "The browser is gone."));
		}
		waiting.clear();
	};
	fromBrowser.on("close", () => fail());
	toBrowser.on("error", fail);

	return {
		send: (method, params = {}, sessionId) =>
			new Promise((resolve, reject) => {
				lastId += 1;
				waiting.set(lastId, { resolve, reject });
				toBrowser.write(`${JSON.stringify({ id: lastId, method, params, sessionId })}\0`);
			}),
		on: (method, listener) => listeners.set(method, listener),
	};
}
