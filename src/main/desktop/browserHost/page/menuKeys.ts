import { dialogTexts } from "./dialogTexts.ts";

/** Keys as the menu names them: "Shift+CmdOrCtrl+S". */

const isMac = navigator.userAgent.includes("Macintosh");

const BROWSER_NAMES = new Map([
	["Up", "ArrowUp"],
	["Down", "ArrowDown"],
]);

export function isPressed(keys: string, event: KeyboardEvent): boolean {
	const parts = keys.split("+");
	const name = parts.at(-1) ?? "";
	return (
		(letterOf(event) === name || event.key === (BROWSER_NAMES.get(name) ?? name)) &&
		event.ctrlKey === (parts.includes("CmdOrCtrl") && !isMac) &&
		event.metaKey === (parts.includes("CmdOrCtrl") && isMac) &&
		event.shiftKey === parts.includes("Shift") &&
		event.altKey === parts.includes("Alt")
	);
}

/** Greek and Cyrillic keys have other signs, as all have on a Mac with Alt. There, the key's place counts. */
function letterOf({ key, code }: KeyboardEvent): string {
	return /^[a-z]$/i.test(key) ? key.toUpperCase() : code.replace("Key", "");
}

const MAC_SIGNS = new Map([
	["CmdOrCtrl", "⌘"],
	["Shift", "⇧"],
	["Alt", "⌥"],
	["Backspace", "⌫"],
	["Up", "↑"],
	["Down", "↓"],
]);

export function keysText(keys: string): string {
	const { ctrl, shift, backspace } = dialogTexts();
	const names = new Map([
		...MAC_SIGNS,
		["CmdOrCtrl", ctrl],
		["Shift", shift],
		["Alt", "Alt"],
		["Backspace", backspace],
	]);
	const parts = keys.split("+");
	return isMac
		? parts.map((part) => MAC_SIGNS.get(part) ?? part).join("")
		: parts.map((part) => names.get(part) ?? part).join("+");
}
