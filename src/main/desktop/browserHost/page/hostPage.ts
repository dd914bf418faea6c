import { createBridge, operations, subscriptions, type Wire } from "../../../bridge.ts";
import { DROPPED_FILES, type HostEvent, hostPushes, hostRequests } from "../hostProtocol.ts";
import { chooseFiles } from "./fileDialog.ts";
import { createMenuBar } from "./menuBar.ts";
import { isLossAccepted, showMessage } from "./messageDialog.ts";

/** Runs in the page before the page's own scripts and gives it the object `gigLoom`. */

const page = crypto.randomUUID();
const questions = new Map<number, { resolve: (value: never) => void; reject: (error: Error) => void }>();
const listeners = new Map<string, Set<(payload: never) => void>>();
const droppedFiles: File[] = [];
Object.assign(window, { [DROPPED_FILES]: droppedFiles });
let lastQuestion = 0;

const events = new EventSource(`events?page=${page}`);
const connected = new Promise((resolve) => {
	events.onopen = resolve;
});
/** Everything up to now has reached the host. */
let handedOver: Promise<unknown> = connected;
events.onmessage = ({ data }) => {
	// Only who listens or asked knows what it is given.
	const event: HostEvent & { payload: never; value: never } = JSON.parse(data);
	if ("channel" in event) {
		for (const listener of listeners.get(event.channel) ?? []) listener(event.payload);
		return;
	}
	const question = questions.get(event.answerTo);
	questions.delete(event.answerTo);
	if ("error" in event) question?.reject(new Error(event.error));
	else question?.resolve(event.value);
};

const wire: Wire = {
	mediaAddress: new URL("media?p=", location.href).href,
	ask: (channel, payload) =>
		new Promise((resolve, reject) => {
			lastQuestion += 1;
			questions.set(lastQuestion, { resolve, reject });
			const query = new URLSearchParams({ page, channel, number: String(lastQuestion) });
			const body = JSON.stringify(payload);
			// This only hands the question over; the answer comes as an event.
			const sending = connected.then(() => fetch(`request?${query}`, { method: "POST", body })).catch(reject);
			handedOver = Promise.all([handedOver, sending]);
		}),
	listen(channel, listener) {
		const all = listeners.get(channel) ?? new Set();
		// A function of its own, so that the same listener can listen twice and stop once.
		const own: typeof listener = (payload) => listener(payload);
		listeners.set(channel, all.add(own));
		return () => all.delete(own);
	},
	getPathForFile: (file) => host.pathOfDroppedFile(droppedFiles.push(file) - 1),
};

const host = { ...operations(hostRequests, wire), ...subscriptions(hostPushes, wire) };

window.gigLoom = createBridge(wire);
host.onChoose(async ({ dialog, choice }) => {
	host.answerDialog({ dialog, answer: await chooseFiles(choice, host) });
});
host.onMessage(async ({ dialog, message }) => {
	await showMessage(message);
	host.answerDialog({ dialog, answer: [] });
});
host.onEnding(async ({ dialog }) => {
	// A tab of the user's own browser stays, so that one asks nothing.
	const isSafe = dispatchEvent(new Event("beforeunload", { cancelable: true }));
	const answer = isSafe || (await isLossAccepted()) ? [] : ["stay"];
	await handedOver;
	host.answerDialog({ dialog, answer });
});
const menuBar = createMenuBar(host.chooseMenuEntry);
host.onMenu(menuBar.show);
window.addEventListener("load", async () => menuBar.show(await host.pageLoaded()));
