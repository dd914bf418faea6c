import type { ProcessMessages } from "./desktop.ts";

/** The other side of `Desktop.startProcess`, for the script that runs there; null in the main process. */
export const parentProcess: ProcessMessages | null = underElectron() ?? underNode();

function underElectron(): ProcessMessages | null {
	// Other processes, and Node itself, have none.
	const port: Electron.ParentPort | undefined = process.parentPort;
	return port
		? {
				post: (message) => port.postMessage(JSON.stringify(message)),
				onMessage: (listener) => port.on("message", ({ data }) => listener(JSON.parse(data))),
			}
		: null;
}

function underNode(): ProcessMessages | null {
	return process.send
		? {
				post: (message) => process.send?.(JSON.stringify(message)),
				onMessage: (listener) => process.on("message", (text) => listener(JSON.parse(String(text)))),
			}
		: null;
}
