import { expect, test } from "vitest";
import { createRemoteMessage } from "../../remote/remoteProtocol.ts";
import { createM4LBridgeAdapter } from "./m4lBridgeAdapter.ts";

test("without a link nothing is sent, and a link that does not exist yet says so", async () => {
	const adapter = createM4LBridgeAdapter();
	expect(await adapter.sendHeartbeat()).toMatchObject({ ok: false, reason: "not_connected" });
	expect(await adapter.connect()).toMatchObject({ ok: false, reason: "transport_not_implemented" });
	const withoutBridge = createM4LBridgeAdapter({ transportType: "udp_local" });
	expect(await withoutBridge.connect()).toMatchObject({ ok: false, reason: "bridge_api_missing" });

	const mock = createM4LBridgeAdapter({ transportType: "mock" });
	expect(await mock.connect()).toMatchObject({ ok: true, status: "connected_mock" });
	expect(await mock.sendHeartbeat()).toMatchObject({ ok: false, error: "send_not_available" });
	expect(await mock.sendTransportCommand("constructor")).toMatchObject({ reason: "unknown_transport_verb" });
});

test("in loopback mode a handler answers in the device's place", async () => {
	let response: unknown = createRemoteMessage("ableton.handshake.response", {}, { source: "mock_remote" });
	const adapter = createM4LBridgeAdapter({ mode: "loopback", loopbackHandler: () => response });
	await adapter.connect();
	expect(await adapter.sendHandshake({ projectId: "show" })).toMatchObject({
		ok: true,
		message: { projectId: "show", payload: { request: "handshake" } },
		response,
	});
	expect(await adapter.getStatus()).toMatchObject({
		status: "connected_loopback",
		protocolStatus: "compatible",
	});
	response = undefined;
	expect(await adapter.sendHeartbeat()).toMatchObject({
		ok: false,
		validation: { errors: ["missing_response"] },
	});
});
