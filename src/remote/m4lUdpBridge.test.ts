/*
 * Runs a real bridge over local UDP and checks its answers, its events and its status. The tests
 * share one bridge and one app port, so the hook after each test stops the bridge and frees the
 * port for the next.
 */
import { createSocket } from "node:dgram";
import { once } from "node:events";
import { afterEach, expect, test, vi } from "vitest";
import { freePort } from "../../test/freePort.ts";
import { createM4LUdpBridge } from "./m4lUdpBridge.ts";
import { createRemoteMessage } from "./remoteProtocol.ts";
import type { BridgeMessageEvent } from "./udpBridgeRecords.ts";

const appListenPort = await freePort();
const bridge = createM4LUdpBridge({ appListenPort, m4lListenPort: await freePort() });
afterEach(bridge.stopBridge);

test("rubbish between messages is told and does no harm", async () => {
	const events: BridgeMessageEvent[] = [];
	// Subscribers are called in the order they were added, so the one that throws comes first: the
	// second hears the events only if that error is caught.
	bridge.onMessage(() => {
		throw new Error("A subscriber that fails.");
	});
	bridge.onMessage((event) => events.push(event));
	expect(await bridge.startBridge()).toMatchObject({ ok: true, status: "waiting", connectedLocal: false });

	const hello = JSON.stringify(createRemoteMessage("ableton.hello", {}, { source: "m4l_core" }));
	const peer = createSocket("udp4");
	// The first two texts do not parse. The third parses to null, the fourth has a type that plain
	// objects inherit as a member name, and only the last is valid.
	for (const text of ["", "{", "null", '{"type":"constructor"}', hello]) {
		// Waiting for each send keeps the datagrams in the order that the list of events expects.
		await new Promise((sent) => peer.send(text, appListenPort, "127.0.0.1", sent));
	}
	await vi.waitFor(() => expect(events).toHaveLength(5));
	const { port } = peer.address();
	peer.close();
	expect(events).toMatchObject([
		{ kind: "invalid_json", raw: "", from: `127.0.0.1:${port}` },
		{ kind: "invalid_json", raw: "{" },
		{ kind: "invalid_message", message: null },
		{ kind: "invalid_message", error: { details: { errors: expect.arrayContaining(["unknown_type"]) } } },
		{ kind: "message", message: { type: "ableton.hello" } },
	]);
	// The valid message came last, yet the error of the one before it stays in the status.
	expect(bridge.getBridgeStatus()).toMatchObject({
		status: "connected_local",
		lastValidMessage: { type: "ableton.hello", source: "m4l_core" },
		lastError: { code: "remote_invalid_message" },
	});
	expect(bridge.getDebugLog().map(({ type }) => type)).toContain("invalid_json");
});

test("a taken port is told, and a later start succeeds", async () => {
	// A taken port shows only as an error event after the bind, hence `udp_error` and not
	// `udp_start_failed`.
	const other = createSocket("udp4").bind(appListenPort, "127.0.0.1");
	await once(other, "listening");
	const failed = await bridge.startBridge();
	expect(failed).toMatchObject({ ok: false, status: "error", lastError: { code: "udp_error" } });
	const unsent = { ok: false, status: "unavailable", error: "bridge_not_started" };
	expect(await bridge.sendMessage({})).toEqual(unsent);
	await once(other.close(), "close");
	expect(await bridge.startBridge()).toMatchObject({ ok: true, status: "waiting" });
	expect(await bridge.startBridge()).toMatchObject({ ok: true, alreadyRunning: true });
});

test("starts and stops in quick turn are all answered, and the last one holds", async () => {
	const answers = await Promise.all([
		bridge.startBridge(),
		bridge.startBridge(),
		bridge.stopBridge(),
		bridge.stopBridge(),
		bridge.startBridge(),
		bridge.stopBridge(),
	]);
	// Equal neighbours share one answer; the later start and stop get turns of their own.
	expect(answers.map(({ ok, status }) => [ok, status])).toEqual(
		["waiting", "waiting", "disconnected", "disconnected", "waiting", "disconnected"].map((status) => [
			true,
			status,
		]),
	);
	// The port can be bound again only if the last stop has released it.
	const successor = createSocket("udp4").bind(appListenPort, "127.0.0.1");
	await once(successor, "listening");
	await once(successor.close(), "close");
});
