// Runs in a node.script object: answers GigLoom's messages. What concerns Live itself it asks of the two js
// objects beside it, gigloom_transport_stub.js and gigloom_verify_stub.js.
const { randomBytes } = require("node:crypto");
const { createSocket } = require("node:dgram");
const { readFileSync } = require("node:fs");
const { join } = require("node:path");
const Max = require("max-api");
const capabilities = require("./gigloom_capabilities.js");

const host = "127.0.0.1";
const [devicePort = 17391, applicationPort = 17390] = process.argv.slice(2).map(Number);
const protocolVersion = "1.0.0";
const liveAnswersWithinMs = 1000;

/** Live's transport shows a change only a moment after it was asked for. */
const transportSettlesAfterMs = 50;

/** The project and build that this copy of the device was exported with. */
const identity = readIdentity();

/** Each gives the type and the payload of its answer. */
const greetings = new Map([
	["gigloom.hello", () => ["ableton.hello", { capabilities }]],
	["gigloom.handshake.request", () => ["ableton.handshake.response", { ...identity, capabilities }]],
	["gigloom.heartbeat", () => ["ableton.heartbeat", {}]],
	["gigloom.capabilities.request", () => ["ableton.capabilities.response", { capabilities }]],
	["gigloom.project.identity", () => ["ableton.project.identity.response", identity]],
]);

/** These reach into the open set, so they have to mean its project. */
const setRequests = new Map([
	["gigloom.transport.play", () => changeTransport("play")],
	["gigloom.transport.stop", () => changeTransport("stop")],
	["gigloom.transport.seek_to_beat", ({ beat }) => seek(beat)],
	["gigloom.transport.jump_to_song_section", jumpToSection],
	["gigloom.lom.song.info.request", () => tellTransport("ableton.lom.song.info.response")],
	["gigloom.lom.transport.query", () => tellTransport("ableton.lom.transport.state")],
	["gigloom.lom.beat.query", () => tellTransport("ableton.lom.beat.response")],
	["gigloom.verify.request", verifySet],
	["gigloom.verify.template", verifySet],
	["gigloom.verify.locators", verifySet],
	["gigloom.verify.als_written_set", verifySet],
]);

const errorMessages = {
	remote_invalid_message: "Ungültige Remote-Nachricht.",
	remote_protocol_mismatch: "Remote Protocol Version ist inkompatibel.",
	remote_missing_capability: "Erforderliche Remote Capability fehlt.",
	remote_invalid_locator: "Ungültige Locator/Zeit-Position.",
	remote_transport_unavailable: "Remote Transport ist nicht verfügbar.",
};

class RemoteError extends Error {
	constructor(code, details) {
		super(errorMessages[code]);
		Object.assign(this, { code, details });
	}
}

const socket = createSocket("udp4");
socket.on("error", report);
socket.on("message", async (datagram) => {
	let request = null;
	try {
		request = parse(datagram);
		check(request);
		await send(request, ...(await answer(request)));
	} catch (error) {
		const { message, details = null } = error;
		const code = error instanceof RemoteError ? error.code : "remote_unknown_error";
		send(request, "ableton.error", { code, message, details }, "error").catch(report);
	}
});
// Room for the longest datagram: macOS sends no more than 9,216 bytes from a new socket.
socket.bind(devicePort, host, () => socket.setSendBufferSize(65_535));

function report(error) {
	Max.post(`GigLoom: ${error.message}`, Max.POST_LEVELS.ERROR);
}

function parse(datagram) {
	try {
		return JSON.parse(datagram.toString());
	} catch (error) {
		throw new RemoteError("remote_invalid_message", { parseError: error.message });
	}
}

function check(message) {
	const isRequest =
		["id", "type", "timestamp"].every((member) => message?.[member]) &&
		message.source === "gigloom_app" &&
		message.payload !== null &&
		typeof message.payload === "object";
	if (!isRequest) throw new RemoteError("remote_invalid_message");
	if (!/^1\.\d+\.\d+$/.test(message.protocolVersion)) throw new RemoteError("remote_protocol_mismatch");
}

function answer({ type, payload, projectId }) {
	const greeting = greetings.get(type);
	if (greeting) return greeting();
	const setRequest = setRequests.get(type);
	if (!setRequest) throw new RemoteError("remote_missing_capability", { type });
	if (projectId && identity.projectId && projectId !== identity.projectId) {
		return ["ableton.project.mismatch", { expected: projectId, actual: identity.projectId }];
	}
	return setRequest(payload);
}

function send(request, type, payload, status = "ok") {
	const message = {
		id: `remote_msg_${Date.now()}_${randomBytes(3).toString("hex")}`,
		type,
		protocolVersion,
		timestamp: new Date().toISOString(),
		...identity,
		correlationId: request?.id ?? null,
		payload,
		source: "m4l_core",
		status,
	};
	return new Promise((resolve, reject) => {
		// Fails when a show has more to tell than one datagram holds.
		socket.send(JSON.stringify(message), applicationPort, host, (error) => (error ? reject(error) : resolve()));
	});
}

async function changeTransport(verb, ...values) {
	await askLive("transport", verb, ...values);
	await new Promise((resolve) => setTimeout(resolve, transportSettlesAfterMs));
	return tellTransport("gigloom.transport.state");
}

function seek(beat) {
	if (!Number.isFinite(beat) || beat < 0) throw new RemoteError("remote_invalid_locator", { beat });
	return changeTransport("seek", beat);
}

/** A section is named by its locator, or given by its beat. */
async function jumpToSection({ locator, beat }) {
	if (locator === undefined) return seek(beat);
	const found = (await readLocators()).find(({ name }) => name === locator);
	if (!found) throw new RemoteError("remote_invalid_locator", { locator });
	return seek(found.beat);
}

async function tellTransport(type) {
	const [isPlaying, beat, tempo, numerator, denominator] = await askLive("transport", "state");
	const playbackStatus = isPlaying ? "playing" : "stopped";
	return [type, { playbackStatus, beat, tempo, timeSignature: `${numerator}/${denominator}` }];
}

/** Tells what the open set holds, and which of the expected tracks and locators (names) it lacks. */
async function verifySet({ tracks: expectedTracks = [], locators: expectedLocators = [] }) {
	const tracks = (await askLive("verify", "tracks")).map(String);
	const locators = await readLocators();
	const missingTracks = expectedTracks.filter((name) => !tracks.includes(name));
	const missingLocators = expectedLocators.filter(
		(name) => !locators.some((locator) => locator.name === name),
	);
	const status = missingTracks.length + missingLocators.length > 0 ? "warning" : "ok";
	return ["ableton.verify.response", { tracks, locators, missingTracks, missingLocators }, status];
}

async function readLocators() {
	const values = await askLive("verify", "locators");
	return values.flatMap((beat, index) =>
		index % 2 === 0 ? [{ beat, name: String(values[index + 1]) }] : [],
	);
}

const openQuestions = new Map();
let lastQuestion = 0;
Max.addHandler("answer", (question, ...values) => openQuestions.get(question)?.(values));

function askLive(subject, verb, ...values) {
	const question = ++lastQuestion;
	return new Promise((resolve, reject) => {
		const unanswered = () => reject(new RemoteError("remote_transport_unavailable", { subject, verb }));
		const timer = setTimeout(unanswered, liveAnswersWithinMs);
		openQuestions.set(question, (answered) => {
			clearTimeout(timer);
			resolve(answered);
		});
		Max.outlet(subject, verb, question, ...values);
	}).finally(() => openQuestions.delete(question));
}

function readIdentity() {
	try {
		const manifest = JSON.parse(readFileSync(join(__dirname, "../../plans/build-manifest.json"), "utf8"));
		return { projectId: manifest.projectId ?? null, buildId: manifest.buildId ?? null };
	} catch {
		Max.post("GigLoom: this device lies outside an exported project, so it can't tell whose set is open.");
		return { projectId: null, buildId: null };
	}
}
