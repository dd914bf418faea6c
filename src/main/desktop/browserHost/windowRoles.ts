import type { MenuRole } from "../desktop.ts";
import type { DebuggingPipe } from "./debuggingPipe.ts";

interface Key {
	key: string;
	/** As Windows numbers it. */
	number: number;
	shift?: boolean;
	/** What the browser's editor does for it. */
	command?: string;
	/** As macOS numbers it. Only keys with a system's number reach the browser itself, behind the page. */
	macNumber?: number;
}

const isMac = process.platform === "darwin";

/** The page may have another meaning for a key, and then it has the same for the menu's entry. */
const KEYS: Partial<Record<MenuRole, Key>> = {
	undo: { key: "z", number: 90, command: "undo" },
	redo: { key: "Z", number: 90, shift: true, command: "redo" },
	cut: { key: "x", number: 88, command: "cut" },
	copy: { key: "c", number: 67, command: "copy" },
	paste: { key: "v", number: 86, command: "paste" },
	selectAll: { key: "a", number: 65, command: "selectAll" },
	zoomIn: { key: "=", number: 187, macNumber: 24 },
	zoomOut: { key: "-", number: 189, macNumber: 27 },
	resetZoom: { key: "0", number: 48, macNumber: 29 },
};

const SHIFT = 8;
const COMMAND = isMac ? 4 : 2;

type Send = DebuggingPipe["send"];

export interface ShownPage {
	targetId: string;
	sessionId: string;
}

const OTHERS: Partial<Record<MenuRole, (send: Send, page: ShownPage) => Promise<unknown>>> = {
	reload: (send, { sessionId }) => send("Page.reload", {}, sessionId),
	forceReload: (send, { sessionId }) => send("Page.reload", { ignoreCache: true }, sessionId),
	toggleDevTools: (send, { targetId }) => send("Target.openDevTools", { targetId }),
	togglefullscreen: async (send, { targetId }) => {
		const { windowId, bounds } = await getWindow(send, targetId);
		const windowState = bounds.windowState === "fullscreen" ? "normal" : "fullscreen";
		await send("Browser.setWindowBounds", { windowId, bounds: { windowState } });
	},
};

export function isWindowRole(role: MenuRole): boolean {
	return role in KEYS || role in OTHERS;
}

/** Does what a desktop does for a menu's entry, by the means of the browser's debugging pipe. */
export async function performRole(role: MenuRole, send: Send, page: ShownPage): Promise<void> {
	const key = KEYS[role];
	if (key) await pressKey(key, send, page);
	await OTHERS[role]?.(send, page);
}

async function pressKey(pressed: Key, send: Send, page: ShownPage): Promise<void> {
	const { key, number, shift, command, macNumber } = pressed;
	const event = {
		key,
		windowsVirtualKeyCode: number,
		...(macNumber && { nativeVirtualKeyCode: isMac ? macNumber : number }),
		modifiers: shift ? COMMAND + SHIFT : COMMAND,
	};
	const commands = command ? [command] : [];
	await send("Input.dispatchKeyEvent", { type: "rawKeyDown", ...event, commands }, page.sessionId);
	await send("Input.dispatchKeyEvent", { type: "keyUp", ...event }, page.sessionId);
}

export function getWindow(send: Send, targetId: string) {
	return send<{ windowId: number; bounds: { windowState: string } }>("Browser.getWindowForTarget", {
		targetId,
	});
}
