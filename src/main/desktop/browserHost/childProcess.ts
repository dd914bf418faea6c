import { fork } from "node:child_process";
import type { ChildProcess } from "../desktop.ts";

export function startNodeProcess(script: string): ChildProcess {
	// A process group of its own: Ctrl+C in the terminal must not cut an export short.
	const child = fork(script, { detached: process.platform !== "win32" });
	return {
		post: (message) => child.send(JSON.stringify(message)),
		onMessage: (listener) => child.on("message", (text) => listener(JSON.parse(String(text)))),
		onExit: (listener) => child.on("exit", listener).on("error", () => listener(null)),
		end: () => child.kill(),
	};
}
