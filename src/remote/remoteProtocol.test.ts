/*
 * Lays faulty members over one valid heartbeat and compares the exact list of error codes, then
 * tries a value that is no object at all.
 */
import { expect, test } from "vitest";
import { createRemoteMessage, isKnownRemoteMessageType, validateRemoteMessage } from "./remoteProtocol.ts";

/**
 * The null payload has to become an object, or the first row could not expect an empty list.
 */
const heartbeat = createRemoteMessage("gigloom.heartbeat", null);

// Codes are compared in the order of the rules in `validateRemoteMessage`. A missing version
// breaks two of them: it is blank, and it is incompatible.
test.each([
	["a complete message", {}, []],
	[
		"any 1.x version, any status, and a list as payload",
		{ protocolVersion: " 1.99.0 ", status: "?", payload: [] },
		[],
	],
	["a newer protocol", { protocolVersion: "2.0.0" }, ["protocol_incompatible"]],
	["half a version", { protocolVersion: "1.0" }, ["protocol_incompatible"]],
	["no version", { protocolVersion: null }, ["missing_protocol_version", "protocol_incompatible"]],
	["an unknown type and sender", { type: "toString", source: "" }, ["unknown_type", "invalid_source"]],
	[
		"blank members",
		{ id: " ", type: "", timestamp: null },
		["missing_id", "missing_type", "missing_timestamp"],
	],
	[
		"objects where texts belong",
		{ id: { toString: 1 }, type: {}, protocolVersion: { toString: 1 }, source: ["m4l_core"] },
		["missing_id", "missing_type", "missing_protocol_version", "invalid_source", "protocol_incompatible"],
	],
	["a number as payload", { payload: 5 }, ["invalid_payload"]],
])("%s", (_, members, errors) => {
	expect(validateRemoteMessage({ ...heartbeat, ...members }).errors).toEqual(errors);
});

test("what is no object breaks every rule at once", () => {
	expect(validateRemoteMessage(null)).toMatchObject({
		ok: false,
		errors: expect.arrayContaining(["message_not_object", "missing_id", "invalid_payload"]),
		compatibility: { message: "Ungültige Remote Protocol Version: unknown", remoteVersion: null },
	});
	// Upper and lower case count: the known type is spelled `gigloom.buildPlan.load`.
	expect(isKnownRemoteMessageType("gigloom.buildplan.load")).toBe(false);
});
