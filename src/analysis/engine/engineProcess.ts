import { type ChildProcess, spawn } from "node:child_process";
import type { Readable } from "node:stream";

const MAX_OUTPUT_BYTES = 256 * 1024 ** 2;

export interface ProcessEnd {
	stdout: string;
	stderr: string;
	exitCode: number | null;
	signal: string | null;
	timedOut: boolean;
}

/**
 * Runs a program to its end, its time limit or the end of this one. It gets a process group of its own, and
 * what it started ends with it: a forgotten worker would keep the cores busy and the output open.
 */
export function runToEnd(
	command: string,
	args: readonly string[],
	{ cwd, timeoutMs }: { cwd: string | undefined; timeoutMs: number },
): Promise<ProcessEnd> {
	return new Promise((resolve, reject) => {
		const child = spawn(command, args, {
			cwd,
			// Windows has no groups, and its workers would each open a console.
			detached: process.platform !== "win32",
			windowsHide: true,
			stdio: ["ignore", "pipe", "pipe"],
		});
		let groupEnded = false;
		/** Once only: later its number may belong to somebody else. */
		const endGroup = () => {
			if (!groupEnded) endProcessGroup(child);
			groupEnded = true;
			process.off("exit", endGroup);
		};
		const stopAtCap = () => {
			endGroup();
			reject(new Error(`${command} wrote more than ${MAX_OUTPUT_BYTES} bytes.`));
		};
		const stdout = collectText(child.stdout, stopAtCap);
		const stderr = collectText(child.stderr, stopAtCap);
		const timer = setTimeout(() => {
			endGroup();
			resolve({ stdout: stdout(), stderr: stderr(), exitCode: null, signal: null, timedOut: true });
		}, timeoutMs);
		child.once("spawn", () => process.once("exit", endGroup));
		child.once("error", reject);
		child.once("exit", endGroup);
		child.once("close", (exitCode, signal) => {
			clearTimeout(timer);
			resolve({ stdout: stdout(), stderr: stderr(), exitCode, signal, timedOut: false });
		});
	});
}

function collectText(stream: Readable, onCap: () => void): () => string {
	const chunks: Buffer[] = [];
	let size = 0;
	stream.on("data", (chunk: Buffer) => {
		size += chunk.length;
		chunks.push(chunk);
		if (size <= MAX_OUTPUT_BYTES) return;
		chunks.length = 0;
		onCap();
	});
	return () => Buffer.concat(chunks).toString();
}

function endProcessGroup(child: ChildProcess): void {
	if (child.pid === undefined) return;
	try {
		process.kill(-child.pid, "SIGKILL");
	} catch {
		// Nobody is left in the group, or the platform has none.
		child.kill("SIGKILL");
	}
}
