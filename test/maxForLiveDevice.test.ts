import { type ChildProcess, fork } from "node:child_process";
import { cpSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { createM4LBridgeAdapter } from "../src/not-yet-used/remote/m4lBridgeAdapter.ts";
import {
	assertCapability,
	mapRemoteErrorToIssue,
	validateHandshakeResponse,
	validateRemoteError,
	validateTransportState,
	validateVerifyResponse,
} from "../src/not-yet-used/remote/remoteContractValidator.ts";
import { createM4LUdpBridge, type M4LUdpBridge } from "../src/remote/m4lUdpBridge.ts";
import {
	createRemoteMessage,
	type RemoteMessage,
	type RemoteMessageContext,
} from "../src/remote/remoteProtocol.ts";
import { applicationRoot } from "../src/services/applicationRoot.ts";
import { freePort } from "./freePort.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

/** What Max gives a script, with the two js objects connected as the device's instructions say, and a small set. */
const maxWithLive = `
const { readFileSync } = require("node:fs");
const vm = require("node:vm");
const set = {
	is_playing: 0, current_song_time: 0, tempo: 120, signature_numerator: 4, signature_denominator: 4,
	tracks: [{ name: "CLICK" }, { name: "Drums 1" }],
	cue_points: [{ time: 0, name: "Opener" }, { time: 64, name: "Chorus" }],
};
class LiveAPI {
	constructor(path) { this.at = path.split(" ").slice(1).reduce((node, key) => node[key], set); }
	get(name) { return [this.at[name]]; }
	set(name, value) { this.at[name] = value; }
	getcount(name) { return this.at[name].length; }
	call(name) { setTimeout(() => { set.is_playing = Number(name === "continue_playing"); }, 10); }
}
let answer;
const jsObject = (file) => {
	const outlet = (_, ...values) => { const [, ...rest] = values.flat(); setImmediate(() => answer(...rest)); };
	const context = vm.createContext({ LiveAPI, outlet });
	vm.runInContext(readFileSync(__dirname + "/../../" + file, "utf8"), context);
	return context;
};
const objects = { transport: jsObject("gigloom_transport_stub.js"), verify: jsObject("gigloom_verify_stub.js") };
module.exports = {
	POST_LEVELS: { ERROR: "error" },
	post: console.error,
	addHandler: (_, handler) => { answer = handler; },
	outlet: (subject, verb, ...values) => objects[subject][verb](...values),
};
`;

const project = temporaryFolder(afterAll);
let device: ChildProcess;
let bridge: M4LUdpBridge;
let adapter: ReturnType<typeof createM4LBridgeAdapter>;

/** By the request that they answer. */
const answers = new Map<string | null, RemoteMessage>();

beforeAll(async () => {
	const build = join(project, "GigLoom/.build");
	const core = join(build, "m4l/core");
	cpSync(join(applicationRoot, "maxforlive/core"), core, { recursive: true });
	mkdirSync(join(build, "plans"));
	writeFileSync(join(build, "plans/build-manifest.json"), '{ "projectId": "show", "buildId": "build-7" }');
	mkdirSync(join(core, "node_modules/max-api"), { recursive: true });
	writeFileSync(join(core, "node_modules/max-api/index.js"), maxWithLive);

	const [m4lListenPort, appListenPort] = [await freePort(), await freePort()];
	bridge = createM4LUdpBridge({ m4lListenPort, appListenPort });
	bridge.onMessage((event) => {
		if (event.ok && adapter.ingestIncomingMessage(event.message).ok) {
			answers.set(event.message.correlationId, event.message);
		}
	});
	adapter = createM4LBridgeAdapter({
		transportType: "udp_local",
		bridgeApi: {
			start: bridge.startBridge,
			stop: bridge.stopBridge,
			status: async () => bridge.getBridgeStatus(),
			send: ({ message }) => bridge.sendMessage(message),
			debug: async () => ({ status: bridge.getBridgeStatus(), log: bridge.getDebugLog() }),
		},
	});
	expect(await adapter.connect()).toEqual({ ok: true, status: "waiting", adapterType: "udp_local" });
	device = fork(join(core, "gigloom_core.js"), [m4lListenPort, appListenPort].map(String), { execArgv: [] });
	while (answers.size === 0) {
		await adapter.sendHeartbeat();
		await wait(50);
	}
});

afterAll(async () => {
	device.kill();
	await adapter.disconnect();
});

test("the device tells which project it belongs to", async () => {
	const answer = await answerTo(adapter.sendHandshake());
	expect(validateHandshakeResponse(answer, { projectId: "show", buildId: "build-7" })).toMatchObject({
		ok: true,
		response: { protocolVersion: "1.0.0", source: "m4l_core" },
	});
	expect(assertCapability(answer, "canControlTransportReal").ok).toBe(true);
	for (const [expected, code] of [
		[{ projectId: "other" }, "remote_project_mismatch"],
		[{ projectId: "show", buildId: "build-8" }, "remote_build_mismatch"],
	] as const) {
		expect(validateHandshakeResponse(answer, expected)).toMatchObject({ ok: false, errors: [{ code }] });
	}
	expect(await adapter.getStatus()).toMatchObject({
		status: "connected_local",
		protocolStatus: "compatible",
	});
});

test("the device moves, starts and stops Live, and tells how it stands afterwards", async () => {
	const command = (verb: string, payload = {}) => answerTo(adapter.sendTransportCommand(verb, payload));
	const jump = await command("jump_to_song_section", { locator: "Chorus" });
	expect(validateTransportState(jump)).toMatchObject({
		ok: true,
		state: {
			type: "gigloom.transport.state",
			payload: { playbackStatus: "stopped", beat: 64, tempo: 120, timeSignature: "4/4" },
		},
	});
	expect(await command("play")).toMatchObject({ payload: { playbackStatus: "playing" } });
	expect(await command("stop")).toMatchObject({ payload: { playbackStatus: "stopped" } });
});

test("the device names the tracks and locators that the open set lacks, however many they are", async () => {
	const tracks = ["CLICK", "Bass 1", ...Array.from({ length: 5000 }, (_, index) => `Track ${index}`)];
	const answer = await ask("gigloom.verify.request", { tracks, locators: ["Opener", "Encore"] });
	expect(JSON.stringify(answer).length).toBeGreaterThan(60_000);
	expect(validateVerifyResponse(answer)).toMatchObject({
		ok: true,
		response: { status: "warning", payload: { missingTracks: tracks.slice(1), missingLocators: ["Encore"] } },
	});
});

test("an answer that no datagram can hold is refused", async () => {
	const longest =
		65_507 - JSON.stringify(createRemoteMessage("gigloom.verify.request", { tracks: [""] })).length;
	const answer = await ask("gigloom.verify.request", { tracks: ["x".repeat(longest)] });
	expect(answer).toMatchObject({ type: "ableton.error", payload: { code: "remote_unknown_error" } });
});

test.each([
	["another project's set", "gigloom.transport.play", {}, { projectId: "other" }, "ableton.project.mismatch"],
	["a beat before the start", "gigloom.transport.seek_to_beat", { beat: -1 }, {}, "remote_invalid_locator"],
	["a malformed request", "gigloom.verify.request", { tracks: 5 }, {}, "remote_unknown_error"],
	["a newer protocol", "gigloom.heartbeat", {}, { protocolVersion: "2.0.0" }, "remote_protocol_mismatch"],
	["a stranger", "gigloom.heartbeat", {}, { source: "unknown" }, "remote_invalid_message"],
])("the device refuses %s", async (_, type, payload, members, refusal) => {
	const answer = await ask(type, payload, members);
	expect([answer.type, Object(answer.payload).code]).toContain(refusal);
	expect(await ask("gigloom.lom.transport.query")).toMatchObject({ payload: { playbackStatus: "stopped" } });
});

test("a request that the device does not know becomes an issue that says what helps", async () => {
	const { payload } = await answerTo(adapter.sendPatchPlan({ patchOperations: [] }));
	expect(validateRemoteError(payload).ok).toBe(true);
	expect(mapRemoteErrorToIssue(payload)).toMatchObject({
		code: "remote_missing_capability",
		severity: "blocker",
		suggestion: "Capability im Adapter/Core bereitstellen oder Workflow anpassen.",
		userFixable: false,
		details: { type: "gigloom.patch.plan" },
	});
});

/** For what the adapter has no verb for. */
function ask(type: string, payload = {}, members: RemoteMessageContext = {}): Promise<RemoteMessage> {
	const message = createRemoteMessage(type, payload, members);
	return answerTo(bridge.sendMessage(message).then(({ ok }) => ({ ok, message })));
}

async function answerTo(sending: Promise<{ ok: boolean; message?: RemoteMessage }>): Promise<RemoteMessage> {
	const { ok, message } = await sending;
	if (!ok || !message) throw new Error("The request was not sent.");
	return vi.waitFor(() => answers.get(message.id) ?? Promise.reject(new Error("No answer.")), 60_000);
}
