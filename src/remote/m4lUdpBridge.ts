/*
 * Keeps one UDP socket open for JSON messages, checks what arrives on it and sends messages to the
 * peer's port. A datagram runs through `receive` and `readDatagram` into the shared state and the
 * log, and only then to the subscribers. Starts and stops wait in a queue, so opening and closing
 * do not overlap. Sending does not queue: it looks at the shared socket and is answered as
 * unavailable while there is none.
 */
import { createSocket, type RemoteInfo, type Socket } from "node:dgram";
import { once } from "node:events";
import { setTimeout as wait } from "node:timers/promises";
import { errorMessage } from "../core/errorMessage.ts";
import { nowIso } from "../core/ids.ts";
import { createProtocolError, isRemoteMessage, validateRemoteMessage } from "./remoteProtocol.ts";
import {
	type BridgeAnswer,
	type BridgeLogEntry,
	type BridgeMessageEvent,
	type BridgeSendAnswer,
	type BridgeStatusSnapshot,
	DEFAULT_OPTIONS,
	type SocketFailure,
} from "./udpBridgeRecords.ts";

const LOG_LENGTH = 400;
const CLOSES_WITHIN_MS = 1500;

/** macOS sends no more than 9,216 bytes from a new socket, and a long show's set has more to tell. */
const LONGEST_DATAGRAM = 65_535;

type Subscriber = (event: BridgeMessageEvent) => void;

/** A start or a stop that has not ended. */
interface Turn {
	/**
	 * Compared by identity to recognise a repeated request, so it has to be the same function each
	 * time, not a fresh arrow function.
	 */
	work: () => Promise<BridgeAnswer>;
	answer: Promise<BridgeAnswer>;
}

export type M4LUdpBridge = ReturnType<typeof createM4LUdpBridge>;

/** The link to the device in Live: checks and passes on what arrives, and sends what it is given. */
export function createM4LUdpBridge(options: Partial<typeof DEFAULT_OPTIONS> = {}) {
	const { host, appListenPort, m4lListenPort } = { ...DEFAULT_OPTIONS, ...options };
	const subscribers = new Set<Subscriber>();
	const log: BridgeLogEntry[] = [];
	let socket: Socket | null = null;
	let lastTurn: Turn | null = null;

	const state: BridgeStatusSnapshot = {
		status: "disconnected",
		transport: "udp_local",
		connectedLocal: false,
		startedAt: null,
		stoppedAt: null,
		appListenPort,
		m4lListenPort,
		host,
		lastUdpMessage: null,
		lastValidMessage: null,
		lastError: null,
	};

	function note(type: string, members: object = {}): void {
		log.push({ at: nowIso(), type, ...members });
		// Each call adds one entry, so dropping one is enough: the 401st pushes out the oldest.
		if (log.length > LOG_LENGTH) log.shift();
	}

	function tell(event: BridgeMessageEvent): void {
		for (const subscriber of subscribers) {
			try {
				subscriber(event);
			} catch {
				// One that fails must not keep the message from the others.
			}
		}
	}

	function fail(type: string, code: SocketFailure["code"], reason: unknown, members = {}): SocketFailure {
		const error = { code, message: errorMessage(reason) };
		state.lastError = error;
		note(type, { error, ...members });
		return error;
	}

	// Serves a bind that fails as well as errors of the open socket. `fail` runs while the event
	// is being built, so subscribers already find the error in the status.
	function tellOfSocketError(reason: unknown): void {
		state.status = "error";
		tell({ kind: "socket_error", ok: false, error: fail("socket_error", "udp_error", reason) });
	}

	function receive(datagram: Buffer, { address, port }: RemoteInfo): void {
		const text = datagram.toString();
		const from = `${address}:${port}`;
		state.lastUdpMessage = { from, text, receivedAt: nowIso() };
		note("udp_received", { from, text });
		const event = readDatagram(text, from);
		// State and log are brought up to date before anyone is told, so a subscriber that asks
		// for the status sees this very message. A valid message leaves `lastError` as it was.
		if (event.ok) {
			const { type, id, correlationId = null, timestamp, source } = event.message;
			state.lastValidMessage = { type, id, correlationId, timestamp, source, receivedAt: nowIso() };
			state.connectedLocal = true;
			state.status = "connected_local";
			note("valid_message", { message: event.message });
		} else {
			const { error } = event;
			state.lastError = error;
			note(event.kind, event.kind === "invalid_message" ? { error, message: event.message } : { error });
		}
		tell(event);
	}

	async function open(): Promise<BridgeAnswer> {
		if (socket) return { ok: true, alreadyRunning: true, ...state };
		let opened: Socket;
		try {
			// `unref` lets the process end while the socket is still open. The catch takes only
			// what is thrown at once; a taken port comes later, as an event.
			opened = createSocket("udp4").unref().bind(appListenPort, host);
		} catch (error) {
			state.status = "error";
			fail("start_failed", "udp_start_failed", error);
			return { ok: false, ...state };
		}
		try {
			// `once` rejects when an error event comes first, which brings a failed bind into the
			// catch below.
			await once(opened, "listening");
			// Node sets the buffer size only on a bound socket, so this has to wait for
			// `listening`.
			opened.setSendBufferSize(LONGEST_DATAGRAM);
		} catch (error) {
			tellOfSocketError(error);
			opened.close();
			return { ok: false, ...state };
		}
		// The socket is shared only once it listens. After a failed start it is still null, so the
		// next start tries afresh instead of answering `alreadyRunning`.
		opened.on("message", receive).on("error", tellOfSocketError);
		socket = opened;
		Object.assign(state, { status: "waiting", startedAt: nowIso(), stoppedAt: null, connectedLocal: false });
		note("bridge_started", { host, appListenPort });
		return { ok: true, ...state };
	}

	async function close(): Promise<BridgeAnswer> {
		const closing = socket;
		// Cleared before the wait below, so messages sent during the close are refused at once.
		socket = null;
		if (closing) {
			// Late datagrams no longer reach `receive`. This has to come before `once`, whose own
			// listener for the close would otherwise be removed too.
			closing.removeAllListeners();
			const isClosed = once(closing.close(), "close").then(() => true);
			// Resolves to false after 1.5 seconds, so the race tells a finished close from a slow
			// one. Either way the stop is answered and the state reads disconnected.
			const isLate = wait(CLOSES_WITHIN_MS, false, { ref: false });
			note((await Promise.race([isClosed, isLate])) ? "bridge_stopped" : "bridge_stopped_timeout");
		}
		Object.assign(state, { status: "disconnected", connectedLocal: false, stoppedAt: nowIso() });
		return { ok: true, ...state };
	}

	/** Starts and stops follow one another. One that is asked for again before its end has the same answer. */
	function inTurn(work: Turn["work"]): Promise<BridgeAnswer> {
		// Only the last turn counts: start, stop, start makes three turns, while start, start
		// makes one.
		if (lastTurn?.work === work) return lastTurn.answer;
		const turn = { work, answer: Promise.resolve(lastTurn?.answer).then(work) };
		lastTurn = turn;
		turn.answer.finally(() => {
			// An older turn that ends must not clear a newer one, or the next request would start
			// without waiting for it.
			if (lastTurn === turn) lastTurn = null;
		});
		return turn.answer;
	}

	async function sendMessage(message: object): Promise<BridgeSendAnswer> {
		if (!socket) return { ok: false, status: "unavailable", error: "bridge_not_started" };
		const text = JSON.stringify(message);
		// The callback hands over an error or null, so a failed send resolves here and becomes an
		// answer.
		const error = await new Promise((sent) => socket?.send(text, m4lListenPort, host, sent));
		if (error) return { ok: false, error: fail("send_failed", "udp_send_failed", error, { message }) };
		note("send_ok", { message });
		return { ok: true };
	}

	return {
		startBridge: () => inTurn(open),
		stopBridge: () => inTurn(close),
		// A copy, so callers keep a snapshot that later changes of status do not alter.
		getBridgeStatus: (): BridgeStatusSnapshot => ({ ...state }),
		sendMessage,
		/** There is one peer. */
		broadcastMessage: sendMessage,
		/** Returns the function that ends the subscription. */
		onMessage(subscriber: Subscriber): () => void {
			subscribers.add(subscriber);
			return () => subscribers.delete(subscriber);
		},
		getDebugLog: (): BridgeLogEntry[] => [...log],
		clearDebugLog() {
			// Emptied in place, because `note` and `getDebugLog` hold on to this same array.
			log.length = 0;
			return { ok: true };
		},
	};
}

/**
 * Tells text that is no JSON from JSON that is no valid message. The first kind keeps the raw text
 * and the sender, the second the parsed value and the codes of the broken rules.
 */
function readDatagram(text: string, from: string): BridgeMessageEvent {
	let message: unknown;
	try {
		message = JSON.parse(text);
	} catch (parseError) {
		const details = { parseError: errorMessage(parseError), text };
		const error = createProtocolError("remote_invalid_message", "Invalid JSON message", details);
		return { kind: "invalid_json", ok: false, error, raw: text, from };
	}
	const validation = validateRemoteMessage(message);
	// Checks the message a second time, since this call is what narrows its type; the validation
	// above supplies the details.
	if (isRemoteMessage(message)) return { kind: "message", ok: true, message, validation };
	const { errors, compatibility } = validation;
	const details = { errors, compatibility };
	const error = createProtocolError("remote_invalid_message", "Invalid remote message", details);
	return { kind: "invalid_message", ok: false, error, message };
}
