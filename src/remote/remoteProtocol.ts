/*
 * Builds the messages for the link to Live and checks those that arrive. A new message gets
 * defaults for what its caller leaves out, but is not checked on the way. An incoming value runs
 * through a list of rules that gathers every broken one instead of stopping at the first, with the
 * version check as one of them. Values from outside are read through `textOf`, so that odd ones
 * lead to error codes and not to exceptions. Failures become errors that join a definition from
 * the table of codes with details of the case.
 */
import { nowIso } from "../core/ids.ts";
import { fillRecord, type RecordInput } from "../core/records.ts";
import { compareSemver } from "../templates/semanticVersions.ts";
import { getRemoteErrorDefinition, type RemoteErrorDefinition } from "./remoteErrors.ts";

/** What crosses the link to the device in Live, in both directions: one message is one JSON object. */
export interface RemoteMessage {
	/**
	 * Any text that is not blank passes the check.
	 */
	id: string;
	/** One of `REMOTE_MESSAGE_TYPES`. */
	type: string;
	/**
	 * Needs all three numbers: "1.0" counts as incompatible.
	 */
	protocolVersion: string;
	/**
	 * Checked only for being there, not for its format.
	 */
	timestamp: string;
	/**
	 * Validation does not look at this member, nor at `buildId`, `correlationId` or `status`.
	 */
	projectId: string | null;
	/** The export that the message concerns. */
	buildId: string | null;
	/** The message that this one answers. */
	correlationId: string | null;
	/**
	 * Null, numbers and texts break a rule; an empty object passes.
	 */
	payload: object;
	/** One of `REMOTE_MESSAGE_SOURCES`. */
	source: string;
	/** One of `REMOTE_MESSAGE_STATUSES`; peers may use others. */
	status: string;
}

export const GIGLOOM_REMOTE_PROTOCOL_VERSION = "1.0.0";
/**
 * The lower end of the range below, included in it.
 */
export const MIN_SUPPORTED_REMOTE_PROTOCOL_VERSION = "1.0.0";
/**
 * The upper end is fixed: 1.99.0 is accepted, 2.0.0 is not.
 */
export const SUPPORTED_REMOTE_PROTOCOL_RANGE = `>=${MIN_SUPPORTED_REMOTE_PROTOCOL_VERSION} <2.0.0`;

/**
 * Unlike the statuses, this list is enforced: a sender has to match one entry exactly, and blanks
 * around it are not trimmed.
 */
export const REMOTE_MESSAGE_SOURCES = ["gigloom_app", "m4l_core", "remote_script", "mock_remote"];

export const REMOTE_MESSAGE_STATUSES = [
	"ok",
	"warning",
	"error",
	"pending",
	"mock_ok",
	"mock_pending",
	"failed",
];

/** GigLoom sends the types that begin with its name, the device all others, and its transport's state. */
export const REMOTE_MESSAGE_TYPES = {
	GIGLOOM_HELLO: "gigloom.hello",
	ABLETON_HELLO: "ableton.hello",
	GIGLOOM_HANDSHAKE_REQUEST: "gigloom.handshake.request",
	ABLETON_HANDSHAKE_RESPONSE: "ableton.handshake.response",
	GIGLOOM_HEARTBEAT: "gigloom.heartbeat",
	ABLETON_HEARTBEAT: "ableton.heartbeat",
	GIGLOOM_TRANSPORT_COMMAND: "gigloom.transport.command",
	ABLETON_TRANSPORT_STATE: "ableton.transport.state",
	ABLETON_TRANSPORT_RESULT: "ableton.transport.result",
	GIGLOOM_TRANSPORT_PLAY: "gigloom.transport.play",
	GIGLOOM_TRANSPORT_STOP: "gigloom.transport.stop",
	GIGLOOM_TRANSPORT_SEEK_TO_BEAT: "gigloom.transport.seek_to_beat",
	GIGLOOM_TRANSPORT_JUMP_TO_SECTION: "gigloom.transport.jump_to_song_section",
	GIGLOOM_TRANSPORT_STATE: "gigloom.transport.state",
	GIGLOOM_LOM_SONG_INFO_REQUEST: "gigloom.lom.song.info.request",
	ABLETON_LOM_SONG_INFO_RESPONSE: "ableton.lom.song.info.response",
	GIGLOOM_LOM_TRANSPORT_QUERY: "gigloom.lom.transport.query",
	ABLETON_LOM_TRANSPORT_STATE: "ableton.lom.transport.state",
	GIGLOOM_LOM_BEAT_QUERY: "gigloom.lom.beat.query",
	ABLETON_LOM_BEAT_RESPONSE: "ableton.lom.beat.response",
	GIGLOOM_VERIFY_REQUEST: "gigloom.verify.request",
	ABLETON_VERIFY_RESPONSE: "ableton.verify.response",
	ABLETON_VERIFY_PROGRESS: "ableton.verify.progress",
	GIGLOOM_CAPABILITIES_REQUEST: "gigloom.capabilities.request",
	ABLETON_CAPABILITIES_RESPONSE: "ableton.capabilities.response",
	GIGLOOM_PROJECT_IDENTITY: "gigloom.project.identity",
	ABLETON_PROJECT_IDENTITY_RESPONSE: "ableton.project.identity.response",
	ABLETON_PROJECT_MISMATCH: "ableton.project.mismatch",
	GIGLOOM_PATCH_PLAN: "gigloom.patch.plan",
	ABLETON_PATCH_RESULT: "ableton.patch.result",
	GIGLOOM_AUTOMATION_PLAN: "gigloom.automation.plan",
	ABLETON_AUTOMATION_RESULT: "ableton.automation.result",
	GIGLOOM_BUILDPLAN_LOAD: "gigloom.buildPlan.load",
	GIGLOOM_COMMAND_BATCH: "gigloom.command.batch",
	ABLETON_COMMAND_RESULT: "ableton.command.result",
	GIGLOOM_VERIFY_TEMPLATE: "gigloom.verify.template",
	GIGLOOM_VERIFY_PLACEMENTS: "gigloom.verify.placements",
	GIGLOOM_VERIFY_ALS_WRITTEN_SET: "gigloom.verify.als_written_set",
	GIGLOOM_VERIFY_LOCATORS: "gigloom.verify.locators",
	GIGLOOM_VERIFY_AUTOMATION: "gigloom.verify.automation",
	ABLETON_ERROR: "ableton.error",
	GIGLOOM_ERROR: "gigloom.error",
} as const;

/**
 * A set finds only the types listed above, so "toString" stays unknown although plain objects have
 * such a member.
 */
const messageTypes = new Set<string>(Object.values(REMOTE_MESSAGE_TYPES));

/**
 * Type and payload are left out because they are arguments of their own.
 */
export type RemoteMessageContext = RecordInput<Omit<RemoteMessage, "type" | "payload">>;

/**
 * Takes any type, also one that the list lacks; only `validateRemoteMessage` would report it.
 */
export function createRemoteMessage(
	type: string,
	payload: object | null = {},
	context: RemoteMessageContext = {},
): RemoteMessage {
	// A whole number from 0 to 0xffffff, so it fits the six hex digits of the id: 255 is written
	// as "0000ff". It tells apart messages made in the same millisecond.
	const random = Math.floor(Math.random() * 0x1000000);
	return fillRecord<RemoteMessage>(
		{
			id: `remote_msg_${Date.now()}_${random.toString(16).padStart(6, "0")}`,
			type,
			protocolVersion: GIGLOOM_REMOTE_PROTOCOL_VERSION,
			timestamp: nowIso(),
			projectId: null,
			buildId: null,
			correlationId: null,
			payload: payload ?? {},
			source: "gigloom_app",
			status: "ok",
		},
		{ ...context, type, payload },
	);
}

/**
 * The first three members go together: either true, "ok" and null, or false, "blocker" and the
 * mismatch code.
 */
export interface ProtocolCompatibility {
	ok: boolean;
	status: "ok" | "blocker";
	code: "remote_protocol_mismatch" | null;
	message: string;
	expectedRange: string;
	/** As it came. */
	remoteVersion: unknown;
}

/**
 * An incompatible version shows up twice: as a code among the errors, and with its text and the
 * expected range in `compatibility`.
 */
export interface RemoteMessageValidation {
	ok: boolean;
	/** A code for each rule that the message breaks. */
	errors: string[];
	compatibility: ProtocolCompatibility;
}

/** Whether something that arrived is a message of the protocol, complete and in a version that we speak. */
export function validateRemoteMessage(message: unknown): RemoteMessageValidation {
	// What is no object is read as one without members, so the rules still run: null breaks eight
	// of the nine, all but `unknown_type`.
	const members: Partial<Record<keyof RemoteMessage, unknown>> = isObject(message) ? message : {};
	const { id, type, protocolVersion, timestamp, source, payload } = members;
	const compatibility = checkProtocolCompatibility(protocolVersion);
	// The order here is the order of the errors. A blank type is reported as missing only, not as
	// unknown too.
	const rules: [isBroken: boolean, error: string][] = [
		[!isObject(message), "message_not_object"],
		[isBlank(id), "missing_id"],
		[isBlank(type), "missing_type"],
		[!isBlank(type) && !isKnownRemoteMessageType(type), "unknown_type"],
		[isBlank(protocolVersion), "missing_protocol_version"],
		[isBlank(timestamp), "missing_timestamp"],
		[!REMOTE_MESSAGE_SOURCES.includes(textOf(source)), "invalid_source"],
		[!isObject(payload), "invalid_payload"],
		[!compatibility.ok, "protocol_incompatible"],
	];
	const errors = rules.flatMap(([isBroken, error]) => (isBroken ? [error] : []));
	return { ok: errors.length === 0, errors, compatibility };
}

export function isRemoteMessage(message: unknown): message is RemoteMessage {
	return validateRemoteMessage(message).ok;
}

export function isKnownRemoteMessageType(type: unknown): boolean {
	return messageTypes.has(textOf(type));
}

/**
 * The default turns an undefined version into null, so a message without one reports null as
 * `remoteVersion`.
 */
export function checkProtocolCompatibility(remoteVersion: unknown = null): ProtocolCompatibility {
	const version = textOf(remoteVersion).trim();
	// Comparing needs three plain numbers, so "1.0" or "1.0.0-beta" stops here. Blanks around the
	// version are trimmed first: " 1.99.0 " passes, and `remoteVersion` still shows it with them.
	const isVersion = /^\d+\.\d+\.\d+$/.test(version);
	const range = { expectedRange: SUPPORTED_REMOTE_PROTOCOL_RANGE, remoteVersion };
	if (isVersion && compareSemver(version, SUPPORTED_REMOTE_PROTOCOL_RANGE).ok) {
		return { ok: true, status: "ok", code: null, message: "Remote Protocol kompatibel.", ...range };
	}
	// Null has the type "object" as well, so a missing version reads "unknown". Other objects do
	// too, as putting them into the text could throw.
	const message = isVersion
		? `Remote Protocol ${remoteVersion} ist nicht kompatibel mit ${SUPPORTED_REMOTE_PROTOCOL_RANGE}.`
		: `Ungültige Remote Protocol Version: ${typeof remoteVersion === "object" ? "unknown" : remoteVersion}`;
	return { ok: false, status: "blocker", code: "remote_protocol_mismatch", message, ...range };
}

/** A failure on the link: what went wrong, and what helps. */
export interface ProtocolError extends RemoteErrorDefinition {
	/**
	 * Depends on the failure: for a rejected message the bridge puts the broken rules and the
	 * compatibility here, for unreadable JSON the parser's message and the text.
	 */
	details: unknown;
}

/** Keeps the code also when nobody defined it. */
export function createProtocolError(code: string, message?: string, details: unknown = null): ProtocolError {
	const definition = getRemoteErrorDefinition(code);
	// The code has to follow the spread, or an undefined one would turn into
	// `remote_unknown_error`. Severity, suggestion and flags still come from the fallback then.
	return { ...definition, code, message: message ?? definition.message, details };
}

/** A list is an object here: peers may send one as payload. */
function isObject(value: unknown): value is object {
	// `typeof null` is "object" too, so null has to be ruled out separately.
	return typeof value === "object" && value !== null;
}

function isBlank(value: unknown): boolean {
	// Objects and lists count as blank, since `textOf` gives them no text. The number 0 does not:
	// its text is "0".
	return textOf(value).trim() === "";
}

/** An object has no text; one from outside can even throw when it is asked for it. */
function textOf(value: unknown): string {
	// Null falls under "object" and undefined under `??`, so neither turns into the word "null" or
	// "undefined", which would pass as a text.
	return typeof value === "object" ? "" : String(value ?? "");
}
