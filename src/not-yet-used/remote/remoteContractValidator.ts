import { isRecord } from "../../core/isRecord.ts";
import { createIssue, type Issue } from "../../core/issues.ts";
import { REMOTE_ERROR_CODES } from "../../remote/remoteErrors.ts";
import {
	createProtocolError,
	isRemoteMessage,
	type ProtocolError,
	REMOTE_MESSAGE_TYPES,
	type RemoteMessage,
	type RemoteMessageValidation,
	validateRemoteMessage,
} from "../../remote/remoteProtocol.ts";

// Waits for the screen for the link to the device in Live.

export interface RemoteCheck {
	ok: boolean;
	/** One when the check failed. */
	errors: ProtocolError[];
	warnings: never[];
	/** Of the message's envelope. */
	validation?: RemoteMessageValidation;
	/** What passed has the name of its kind. */
	response?: RemoteMessage;
	state?: RemoteMessage;
	error?: object;
	capabilityKey?: string;
}

/** The project and the export whose set should be open; what is missing is not compared. */
export interface ExpectedIdentity {
	projectId?: string | null;
	buildId?: string | null;
}

const pass = (tested: Partial<RemoteCheck>): RemoteCheck => ({
	ok: true,
	errors: [],
	warnings: [],
	...tested,
});

const fail = (code: string, message?: string, details?: object): RemoteCheck => ({
	ok: false,
	errors: [createProtocolError(code, message, details)],
	warnings: [],
});

/** The message's envelope first, then what the check asks of it. */
function checkMessage(
	message: unknown,
	refusal: string,
	check: (message: RemoteMessage) => RemoteCheck,
): RemoteCheck {
	const validation = validateRemoteMessage(message);
	const answer = isRemoteMessage(message)
		? check(message)
		: fail("remote_invalid_message", refusal, { validationErrors: validation.errors });
	return { ...answer, validation };
}

export function validateHandshakeResponse(response: unknown, expected: ExpectedIdentity = {}): RemoteCheck {
	return checkMessage(response, "Ungültige Handshake-Message.", (message) => {
		const { type } = message;
		if (type === REMOTE_MESSAGE_TYPES.ABLETON_HANDSHAKE_RESPONSE) return compareIdentity(message, expected);
		return fail("remote_invalid_message", "Falscher Message-Type für Handshake.", { type });
	});
}

export function validateProjectIdentity(response: unknown, expected: ExpectedIdentity = {}): RemoteCheck {
	return checkMessage(response, "Ungültige Project Identity Message.", (message) =>
		compareIdentity(message, expected),
	);
}

function compareIdentity(response: RemoteMessage, { projectId, buildId }: ExpectedIdentity): RemoteCheck {
	if (projectId && projectId !== response.projectId) {
		const details = { expected: projectId, actual: response.projectId };
		return fail("remote_project_mismatch", undefined, details);
	}
	if (buildId && buildId !== response.buildId) {
		return fail("remote_build_mismatch", undefined, { expected: buildId, actual: response.buildId });
	}
	return pass({ response });
}

export function validateTransportState(state: unknown): RemoteCheck {
	return checkMessage(state, "Ungültige Transport-Message.", (message) => {
		const { playbackStatus } = membersOf(message.payload);
		if (["playing", "stopped", "paused"].includes(String(playbackStatus).toLowerCase())) {
			return pass({ state: message });
		}
		const reason = "Ungültiger playbackStatus in Transport-State.";
		return fail("remote_transport_unavailable", reason, { playbackStatus });
	});
}

const VERIFY_TYPES: string[] = [
	REMOTE_MESSAGE_TYPES.ABLETON_VERIFY_RESPONSE,
	REMOTE_MESSAGE_TYPES.ABLETON_VERIFY_PROGRESS,
];

export function validateVerifyResponse(response: unknown): RemoteCheck {
	return checkMessage(response, "Ungültige Verify-Message.", (message) =>
		VERIFY_TYPES.includes(message.type)
			? pass({ response: message })
			: fail("remote_verify_unavailable", "Unerwarteter Verify Message-Type.", { type: message.type }),
	);
}

export function validateCapabilityResponse(response: unknown): RemoteCheck {
	return checkMessage(response, "Ungültige Capability-Message.", (message) =>
		message.type === REMOTE_MESSAGE_TYPES.ABLETON_CAPABILITIES_RESPONSE
			? pass({ response: message })
			: fail("remote_invalid_message", "Falscher Message-Type für Capabilities.", { type: message.type }),
	);
}

/** The device tells its capabilities with several answers; some peers put them beside the payload. */
export function assertCapability(response: unknown, capabilityKey: string): RemoteCheck {
	const { payload, capabilities } = membersOf(response);
	const hasCapability = [membersOf(payload).capabilities, capabilities].some(
		(map) => isRecord(map) && Object.hasOwn(map, capabilityKey) && Boolean(map[capabilityKey]),
	);
	if (hasCapability) return pass({ capabilityKey });
	return fail("remote_missing_capability", `Capability fehlt: ${capabilityKey}`, { capabilityKey });
}

export function validateRemoteError(error: unknown): RemoteCheck {
	if (!isRecord(error)) return fail("remote_invalid_message", "Remote Error fehlt oder ist ungültig.");
	if (String(error.code ?? "").trim()) return pass({ error });
	return fail("remote_invalid_message", "Remote Error Code fehlt.", { error });
}

/** The device sends a code, a message and details; what else an issue needs is known of the code. */
export function mapRemoteErrorToIssue(remoteError: unknown): Issue {
	const raw = membersOf(remoteError);
	const error: Partial<ProtocolError> = raw.code
		? { ...REMOTE_ERROR_CODES.get(String(raw.code)), ...raw }
		: createProtocolError("remote_unknown_error", String(raw.message || "Unbekannter Remote-Fehler"), {
				raw: remoteError,
			});
	const { code = "", severity = "warning", message, details, userFixable = true } = error;
	return createIssue(code, {
		category: "remote",
		severity,
		title: code,
		message,
		suggestion: error.suggestion ?? "Remote Contract prüfen.",
		source: "remote_adapter",
		userFixable,
		details: isRecord(details) ? details : null,
	});
}

function membersOf(value: unknown): Record<string, unknown> {
	return isRecord(value) ? value : {};
}
