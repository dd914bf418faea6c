import { type ChildProcess, fork } from "node:child_process";
import { createSocket, type Socket } from "node:dgram";
import { once } from "node:events";
import { cpSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { applicationRoot } from "../src/services/applicationRoot.ts";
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
const application: Socket = createSocket("udp4");
let device: ChildProcess;
let devicePort: number;

beforeAll(async () => {
	const build = join(project, "GigLoom/.build");
	const core = join(build, "m4l/core");
	cpSync(join(applicationRoot, "maxforlive/core"), core, { recursive: true });
	mkdirSync(join(build, "plans"));
	writeFileSync(join(build, "plans/build-manifest.json"), '{ "projectId": "show", "buildId": "build-7" }');
	mkdirSync(join(core, "node_modules/max-api"), { recursive: true });
	writeFileSync(join(core, "node_modules/max-api/index.js"), maxWithLive);

	application.bind(0, "127.0.0.1");
	await once(application, "listening");
	devicePort = await freePort();
	const ports = [devicePort, application.address().port].map(String);
	device = fork(join(core, "gigloom_core.js"), ports, { execArgv: [] });
	while (!(await ask("gigloom.heartbeat", {}, {}, 100)));
});

afterAll(() => {
	device.kill();
	application.close();
});

test("the device tells which project it belongs to", async () => {
	const answer = await ask("gigloom.handshake.request");
	expect(answer).toMatchObject({
		type: "ableton.handshake.response",
		protocolVersion: "1.0.0",
		projectId: "show",
		buildId: "build-7",
		source: "m4l_core",
		payload: { capabilities: { canControlTransportReal: true } },
	});
});

test("the device moves, starts and stops Live, and tells how it stands afterwards", async () => {
	const jump = await ask("gigloom.transport.jump_to_song_section", { locator: "Chorus" });
	expect(jump).toMatchObject({
		type: "gigloom.transport.state",
		payload: { playbackStatus: "stopped", beat: 64, tempo: 120, timeSignature: "4/4" },
	});
	expect(await ask("gigloom.transport.play")).toMatchObject({ payload: { playbackStatus: "playing" } });
	expect(await ask("gigloom.transport.stop")).toMatchObject({ payload: { playbackStatus: "stopped" } });
});

test("the device names the tracks and locators that the open set lacks", async () => {
	const expected = { tracks: ["CLICK", "Bass 1"], locators: ["Opener", "Encore"] };
	expect(await ask("gigloom.verify.request", expected)).toMatchObject({
		type: "ableton.verify.response",
		status: "warning",
		payload: { missingTracks: ["Bass 1"], missingLocators: ["Encore"] },
	});
});

test.each([
	["another project's set", "gigloom.transport.play", {}, { projectId: "other" }, "ableton.project.mismatch"],
	["a beat before the start", "gigloom.transport.seek_to_beat", { beat: -1 }, {}, "remote_invalid_locator"],
	["a patch plan", "gigloom.patch.plan", {}, {}, "remote_missing_capability"],
	["a malformed request", "gigloom.verify.request", { tracks: 5 }, {}, "remote_unknown_error"],
	["a newer protocol", "gigloom.heartbeat", {}, { protocolVersion: "2.0.0" }, "remote_protocol_mismatch"],
	["a stranger", "gigloom.heartbeat", {}, { source: "unknown" }, "remote_invalid_message"],
])("the device refuses %s", async (_, type, payload, members, refusal) => {
	const answer = await ask(type, payload, members);
	expect([answer?.type, answer?.payload.code]).toContain(refusal);
	expect(await ask("gigloom.lom.transport.query")).toMatchObject({ payload: { playbackStatus: "stopped" } });
});

interface Message {
	type: string;
	payload: Record<string, unknown>;
	correlationId: string | null;
}

let lastId = 0;

function ask(type: string, payload = {}, members = {}, withinMs = 5000): Promise<Message | undefined> {
	const id = `request-${++lastId}`;
	const timestamp = new Date().toISOString();
	const request = {
		id,
		type,
		protocolVersion: "1.0.0",
		timestamp,
		payload,
		source: "gigloom_app",
		...members,
	};
	return new Promise((resolve) => {
		const finish = (answer?: Message) => {
			clearTimeout(timer);
			application.off("message", listen);
			resolve(answer);
		};
		const listen = (datagram: Buffer) => {
			const message: Message = JSON.parse(datagram.toString());
			if (message.correlationId === id) finish(message);
		};
		const timer = setTimeout(finish, withinMs);
		application.on("message", listen);
		application.send(JSON.stringify(request), devicePort, "127.0.0.1");
	});
}

async function freePort(): Promise<number> {
	const socket = createSocket("udp4").bind(0, "127.0.0.1");
	await once(socket, "listening");
	const { port } = socket.address();
	socket.close();
	return port;
}
