import type { ProtocolError, RemoteMessage, RemoteMessageValidation } from "./remoteProtocol.ts";

/** The device has the same ports written in. */
export const DEFAULT_OPTIONS = { host: "127.0.0.1", appListenPort: 17390, m4lListenPort: 17391 };

/** How the link to the device in Live stands. */
export interface BridgeStatusSnapshot {
	/** "waiting": no message of the device has arrived yet. */
	status: "disconnected" | "waiting" | "connected_local" | "error";
	transport: "udp_local";
	connectedLocal: boolean;
	startedAt: string | null;
	stoppedAt: string | null;
	appListenPort: number;
	m4lListenPort: number;
	host: string;
	lastUdpMessage: { from: string; text: string; receivedAt: string } | null;
	lastValidMessage: ReceivedMessage | null;
	lastError: ProtocolError | SocketFailure | null;
}

export interface ReceivedMessage
	extends Pick<RemoteMessage, "type" | "id" | "correlationId" | "timestamp" | "source"> {
	receivedAt: string;
}

export interface SocketFailure {
	code: "udp_error" | "udp_start_failed" | "udp_send_failed";
	message: string;
}

/** What arrived on the link, or ended it. */
export type BridgeMessageEvent =
	| { kind: "message"; ok: true; message: RemoteMessage; validation: RemoteMessageValidation }
	| { kind: "invalid_json"; ok: false; error: ProtocolError; raw: string; from: string }
	| { kind: "invalid_message"; ok: false; error: ProtocolError; message: unknown }
	| { kind: "socket_error"; ok: false; error: SocketFailure };

/** What starting and stopping answer. */
export interface BridgeAnswer extends BridgeStatusSnapshot {
	ok: boolean;
	alreadyRunning?: true;
}

export type BridgeSendAnswer =
	| { ok: true }
	| { ok: false; error: SocketFailure }
	| { ok: false; status: "unavailable"; error: "bridge_not_started" }
	| { ok: false; status: "invalid_message" };

export interface BridgeLogEntry {
	at: string;
	type: string;
	[member: string]: unknown;
}

export interface BridgeDebug {
	status: BridgeStatusSnapshot;
	/** The oldest first. */
	log: BridgeLogEntry[];
}
