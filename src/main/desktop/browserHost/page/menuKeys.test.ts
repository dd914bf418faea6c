/*
 * Checks which menu shortcuts a press with Ctrl matches on several keyboard layouts: a Latin
 * letter counts by its sign, another script's by the key's place.
 */
import { expect, test, vi } from "vitest";

// Stubbed before the import, because menuKeys.ts reads the user agent once, while it loads.
vi.stubGlobal("navigator", { userAgent: "Linux" });
const { isPressed } = await import("./menuKeys.ts");

test.each([
	["French", "a", "KeyQ", ["CmdOrCtrl+A"]],
	["French", "q", "KeyA", ["CmdOrCtrl+Q"]],
	["Russian", "й", "KeyQ", ["CmdOrCtrl+Q"]],
	["Greek", ";", "KeyQ", ["CmdOrCtrl+Q"]],
	["any", ",", "Comma", ["CmdOrCtrl+,"]],
	["any", "ArrowUp", "ArrowUp", ["CmdOrCtrl+Up"]],
])("on a %s keyboard, Ctrl and “%s” at %s are %j", (_, key, code, pressed) => {
	const event = { key, code, ctrlKey: true, metaKey: false, shiftKey: false, altKey: false };
	const all = ["CmdOrCtrl+A", "CmdOrCtrl+Q", "CmdOrCtrl+,", "CmdOrCtrl+Up"];
	expect(all.filter((keys) => isPressed(keys, event as KeyboardEvent))).toEqual(pressed);
});
