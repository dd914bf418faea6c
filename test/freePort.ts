import { createSocket } from "node:dgram";
import { once } from "node:events";

/** One that no UDP socket of this computer has. */
export async function freePort(): Promise<number> {
	const socket = createSocket("udp4").bind(0, "127.0.0.1");
	await once(socket, "listening");
	const { port } = socket.address();
	await once(socket.close(), "close");
	return port;
}
