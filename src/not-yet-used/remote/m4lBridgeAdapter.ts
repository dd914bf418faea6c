import { nowIso } from "../../core/ids.ts";
import {
	createRemoteMessage,
	GIGLOOM_REMOTE_PROTOCOL_VERSION,
	REMOTE_MESSAGE_TYPES,
	type RemoteMessage,
	type RemoteMessageContext,
	type RemoteMessageValidation,
	validateRemoteMessage,
} from "../../remote/remoteProtocol.ts";
import {
	type BridgeAnswer,
	type BridgeDebug,
	type BridgeSendAnswer,
	type BridgeStatusSnapshot,
	DEFAULT_OPTIONS,
} from "../../remote/udpBridgeRecords.ts";
import {
	createRemoteTransportBridge,
	type RemoteTransportOptions,
	type RemoteTransportType,
} from "./remoteTransportBridge.ts";

// Waits for the screen for the link to the device in Live.

const LOG_LENGTH = 100;

/** What the adapter needs of the UDP bridge, from the same process or through the main process's requests. */
export interface BridgeApi {
	start(): Promise<BridgeAnswer>;
	stop(): Promise<BridgeAnswer>;
	status(): Promise<BridgeStatusSnapshot>;
	send(payload: { message: RemoteMessage }): Promise<BridgeSendAnswer>;
	debug(): Promise<BridgeDebug>;
}

export interface AdapterOptions extends Pick<RemoteTransportOptions, "mode" | "loopbackHandler"> {
	/** "udp_local" speaks with the device; the others stay within this process. */
	transportType?: RemoteTransportType | "udp_local";
	bridgeApi?: BridgeApi | null;
}

interface Unavailable {
	ok: false;
	status: "unavailable";
	reason: string;
}

interface SendAnswer {
	ok: boolean;
	message: RemoteMessage;
	/** Over UDP the answer arrives later, as a message of its own. */
	response: unknown;
	validation: RemoteMessageValidation | null;
	error?: string;
}

interface AdapterLogEntry {
	at: string;
	event: string;
	payload: object | null;
}

const TRANSPORT_VERBS = new Map<string, string>([
	["play", REMOTE_MESSAGE_TYPES.GIGLOOM_TRANSPORT_PLAY],
	["stop", REMOTE_MESSAGE_TYPES.GIGLOOM_TRANSPORT_STOP],
	["seek_to_beat", REMOTE_MESSAGE_TYPES.GIGLOOM_TRANSPORT_SEEK_TO_BEAT],
	["jump_to_song_section", REMOTE_MESSAGE_TYPES.GIGLOOM_TRANSPORT_JUMP_TO_SECTION],
]);

/** All other transports count as a bridge to the device. */
const ADAPTER_TYPES = ["udp_local", "local_loopback", "mock"];

/** Speaks with the device in verbs: the messages and their order on the link are its business. */
export function createM4LBridgeAdapter({
	transportType = "m4l_planned",
	mode = "planned",
	bridgeApi = null,
	loopbackHandler = null,
}: AdapterOptions = {}) {
	const isUdp = transportType === "udp_local";
	const transport = createRemoteTransportBridge({
		type: isUdp ? "udp_planned" : transportType,
		mode,
		loopbackHandler,
	});
	const debugLog: AdapterLogEntry[] = [];
	let lastMessage: RemoteMessage | null = null;

	const state = {
		status: "disconnected",
		connected: false,
		connectedLocal: false,
		adapterType: ADAPTER_TYPES.includes(transportType) ? transportType : "m4l_bridge",
		coreDevice: mode === "loopback" ? "loopback" : "spec ready",
		protocolVersion: GIGLOOM_REMOTE_PROTOCOL_VERSION,
		protocolStatus: "unknown",
		appListenPort: DEFAULT_OPTIONS.appListenPort,
		m4lListenPort: DEFAULT_OPTIONS.m4lListenPort,
		lastValidMessage: null as Pick<RemoteMessage, "type" | "id" | "correlationId" | "timestamp"> | null,
		lastError: null as unknown,
	};

	function note(event: string, payload: object | null = null): void {
		debugLog.push({ at: nowIso(), event, payload });
		if (debugLog.length > LOG_LENGTH) debugLog.shift();
	}

	const unavailable = (reason: string): Unavailable => ({ ok: false, status: "unavailable", reason });

	function failToConnect(reason: string, event: string, details: object): Unavailable {
		Object.assign(state, { status: "unavailable", connected: false });
		note(event, details);
		return unavailable(reason);
	}

	function succeed(event: string, answer: object | null) {
		note(event, answer);
		return { ok: true, status: state.status, adapterType: state.adapterType } as const;
	}

	async function connectOverUdp() {
		if (!bridgeApi) {
			const reason = "bridge_api_missing";
			return failToConnect(reason, "udp_unavailable", { reason });
		}
		const answer = await bridgeApi.start();
		if (!answer.ok) {
			state.lastError = answer.lastError ?? answer.status;
			return failToConnect("bridge_start_failed", "udp_start_failed", answer);
		}
		const { connectedLocal, status, appListenPort, m4lListenPort } = answer;
		Object.assign(state, { connected: true, connectedLocal, status, appListenPort, m4lListenPort });
		return succeed("udp_started", answer);
	}

	async function connect() {
		if (isUdp) return connectOverUdp();
		const answer = transport.connect();
		if (!answer.ok) return failToConnect(answer.details.reason, "connect_unavailable", answer);
		state.connected = true;
		state.status = transportType === "mock" ? "connected_mock" : "connected_loopback";
		return succeed("connect_ok", answer);
	}

	async function disconnect() {
		if (isUdp) await bridgeApi?.stop();
		else transport.disconnect();
		Object.assign(state, { status: "disconnected", connected: false, connectedLocal: false });
		note(isUdp ? "udp_disconnected" : "disconnect");
		return { ok: true, status: state.status } as const;
	}

	async function send(
		subject: string,
		type: string,
		payload: object,
		context: RemoteMessageContext = {},
		facts: object = {},
	): Promise<SendAnswer | Unavailable> {
		if (!state.connected) return unavailable("not_connected");
		const message = createRemoteMessage(type, payload, context);
		lastMessage = message;
		if (!isUdp) return sendWithinProcess(message, context);
		const answer = await bridgeApi?.send({ message });
		const ok = answer?.ok !== false;
		note(`udp_send_${subject}`, { ...facts, ok });
		return { ok, message, response: null, validation: null };
	}

	function sendWithinProcess(message: RemoteMessage, context: RemoteMessageContext): SendAnswer {
		const answer = transport.send(message);
		note("send", { type: message.type, context, sentStatus: answer.status });
		if (!answer.ok) {
			return { ok: false, message, response: null, validation: null, error: answer.details.reason };
		}
		const { response = null } = answer;
		const validation = validateRemoteMessage(response);
		if (response === null) validation.errors = ["missing_response"];
		if (validation.ok) state.protocolStatus = "compatible";
		note(
			validation.ok ? "response_ok" : "response_invalid",
			validation.ok ? { responseType: Object(response).type } : { errors: validation.errors },
		);
		return { ok: validation.ok, message, response, validation };
	}

	async function sendTransportCommand(verb: string, payload: object = {}, context?: RemoteMessageContext) {
		if (!state.connected) return unavailable("not_connected");
		const type = TRANSPORT_VERBS.get(verb);
		if (!type) return unavailable("unknown_transport_verb");
		return { ...(await send("transport", type, payload, context, { verb })), verb };
	}

	/** To be given whatever arrives from the device. */
	function ingestIncomingMessage(message: unknown) {
		const validation = validateRemoteMessage(message);
		if (!validation.ok) {
			const error = { code: "remote_invalid_message", errors: validation.errors };
			state.lastError = error;
			note("incoming_invalid", error);
			return { ok: false, validation };
		}
		const { type, id, correlationId, timestamp } = message as RemoteMessage;
		state.lastValidMessage = { type, id, correlationId, timestamp };
		state.protocolStatus = "compatible";
		if (isUdp) Object.assign(state, { status: "connected_local", connectedLocal: true });
		note("incoming_valid", state.lastValidMessage);
		return { ok: true, validation };
	}

	async function getStatus() {
		if (isUdp && bridgeApi) {
			const { status, connectedLocal, appListenPort, m4lListenPort, ...last } = await bridgeApi.status();
			state.connectedLocal ||= connectedLocal;
			state.status = state.connectedLocal ? "connected_local" : status;
			Object.assign(state, { appListenPort, m4lListenPort });
			state.lastValidMessage = last.lastValidMessage ?? state.lastValidMessage;
			state.lastError = last.lastError ?? state.lastError;
		}
		return { ...state, transportStatus: isUdp ? "unknown" : transport.getStatus().status };
	}

	async function getDebugLog() {
		if (!isUdp || !bridgeApi) return [...debugLog];
		const { status, log } = await bridgeApi.debug();
		return { adapter: [...debugLog], bridge: log, status };
	}

	const ask = (type: string, request: string, context?: RemoteMessageContext) =>
		send(request, type, { request }, context);

	return {
		connect,
		disconnect,
		getStatus,
		sendHandshake: (context?: RemoteMessageContext) =>
			ask(REMOTE_MESSAGE_TYPES.GIGLOOM_HANDSHAKE_REQUEST, "handshake", context),
		sendHeartbeat: (context?: RemoteMessageContext) =>
			ask(REMOTE_MESSAGE_TYPES.GIGLOOM_HEARTBEAT, "heartbeat", context),
		requestCapabilities: (context?: RemoteMessageContext) =>
			ask(REMOTE_MESSAGE_TYPES.GIGLOOM_CAPABILITIES_REQUEST, "capabilities", context),
		sendProjectIdentity: (context?: RemoteMessageContext) =>
			ask(REMOTE_MESSAGE_TYPES.GIGLOOM_PROJECT_IDENTITY, "project_identity", context),
		sendTransportCommand,
		sendPatchPlan: (patchPlan: { patchOperations?: unknown[] }, context?: RemoteMessageContext) => {
			const opCount = patchPlan.patchOperations?.length ?? 0;
			return send("patch_plan", REMOTE_MESSAGE_TYPES.GIGLOOM_PATCH_PLAN, { patchPlan }, context, { opCount });
		},
		ingestIncomingMessage,
		getLastMessage: () => lastMessage,
		getDebugLog,
	};
}
