import { mkdirSync, rmSync } from "node:fs";
import { connect, createServer, type Socket } from "node:net";
import { join } from "node:path";
import { sha256 } from "../../../services/digest.ts";

export interface SecondStart {
	commandLine: string[];
	workingFolder: string;
}

/**
 * The first instance listens on a socket that only this user can reach. A second one finds it, hands over
 * its start and gets the first one's reply; null means that this is the first.
 */
export async function handOverToRunning(
	userData: string,
	start: SecondStart,
	onSecondStart: (start: SecondStart) => string,
): Promise<string | null> {
	const socket = socketPath(userData);
	mkdirSync(userData, { recursive: true });
	if (await listen(socket, onSecondStart)) return null;
	const reply = await handOver(socket, start);
	if (reply !== null) return reply;
	// Nobody answers: that one ended without tidying up.
	rmSync(socket, { force: true });
	await listen(socket, onSecondStart);
	return null;
}

function socketPath(userData: string): string {
	return process.platform === "win32"
		? `\\\\.\\pipe\\gigloom-${sha256(userData).slice(0, 16)}`
		: join(userData, "running.sock");
}

function listen(socket: string, onSecondStart: (start: SecondStart) => string): Promise<boolean> {
	return new Promise((resolve) => {
		createServer(async (connection) => {
			connection.on("error", () => {});
			const start = await readLine(connection);
			if (start !== null) connection.end(`${onSecondStart(JSON.parse(start))}\n`);
		})
			.once("listening", () => resolve(true))
			.once("error", () => resolve(false))
			.listen(socket);
	});
}

function handOver(socket: string, start: SecondStart): Promise<string | null> {
	return new Promise((resolve) => {
		const connection = connect(socket);
		connection.once("error", () => resolve(null));
		connection.once("connect", async () => {
			connection.write(`${JSON.stringify(start)}\n`);
			resolve(await readLine(connection));
		});
	});
}

/** A message's end is a line break, for on Windows neither side can close its half alone. Null without one. */
function readLine(connection: Socket): Promise<string | null> {
	return new Promise((resolve) => {
		let received = "";
		connection.setEncoding("utf8").on("data", (part) => {
			received += part;
			if (received.endsWith("\n")) resolve(received.slice(0, -1));
		});
		connection.once("close", () => resolve(null));
	});
}
