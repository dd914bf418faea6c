import { errorMessage } from "../../core/errorMessage.ts";
import type { RemoteMessage } from "../../remote/remoteProtocol.ts";

export const REMOTE_TRANSPORT_TYPES = [
	"mock",
	"local_loopback",
	"websocket_planned",
	"udp_planned",
	"m4l_planned",
] as const;

export const REMOTE_TRANSPORT_STATUS = [
	"unavailable",
	"mock",
	"ready",
	"connected",
	"disconnected",
	"error",
	"planned",
] as const;

export type RemoteTransportType = (typeof REMOTE_TRANSPORT_TYPES)[number];
type RemoteTransportStatus = (typeof REMOTE_TRANSPORT_STATUS)[number];

/** Answers a message in the device's place. */
export type LoopbackHandler = (message: RemoteMessage) => unknown;

export interface RemoteTransportOptions {
	type?: RemoteTransportType;
	mode?: "planned" | "loopback";
	loopbackHandler?: LoopbackHandler | null;
}

interface Refusal {
	ok: false;
	type: RemoteTransportType;
	status: RemoteTransportStatus;
	details: { reason: string; error?: string };
}

interface Accepted {
	ok: true;
	type: RemoteTransportType;
	status: RemoteTransportStatus;
}

/** Stands in for a link to the device within this process. Only in loopback mode does it carry messages. */
export function createRemoteTransportBridge({
	type = "m4l_planned",
	mode = "planned",
	loopbackHandler = null,
}: RemoteTransportOptions = {}) {
	const isLoopback = mode === "loopback";
	let status: RemoteTransportStatus = isLoopback ? "ready" : "planned";
	let lastError: string | null = null;
	let lastMessage: RemoteMessage | null = null;

	function accept(newStatus: RemoteTransportStatus): Accepted {
		status = newStatus;
		return { ok: true, type, status };
	}

	const refuse = (details: Refusal["details"]): Refusal => ({ ok: false, type, status, details });

	return {
		connect(): Accepted | Refusal {
			if (isLoopback) return accept("connected");
			if (type === "mock") return accept("mock");
			status = "unavailable";
			return refuse({ reason: "transport_not_implemented" });
		},
		disconnect: () => accept("disconnected"),
		send(message: RemoteMessage): (Accepted & { response: unknown }) | Refusal {
			lastMessage = message;
			if (!isLoopback || !loopbackHandler) return refuse({ reason: "send_not_available" });
			try {
				return { ok: true, type, status, response: loopbackHandler(message) };
			} catch (error) {
				status = "error";
				lastError = errorMessage(error);
				return refuse({ reason: "loopback_error", error: lastError });
			}
		},
		getStatus: () => ({ type, status, lastError }),
		getLastMessage: () => lastMessage,
	};
}
