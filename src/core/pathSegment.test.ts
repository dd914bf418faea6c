import { expect, test } from "vitest";
import { safePathSegment } from "./pathSegment.ts";

test.each([
	["AC/DC", "AC_DC"],
	["..", "Untitled"],
	["", "Untitled"],
	["../../etc/passwd", "_.._etc_passwd"],
	["CON", "_CON"],
	["nul.wav", "_nul.wav"],
	["Conga", "Conga"],
	["...Baby One More Time. . ", "Baby One More Time"],
	["a\u0000b\nc\ud800", "a_b_c_"],
	["Für Élise – Чайка 強 (Live) & 100%", "Für Élise – Чайка 強 (Live) & 100%"],
])("%j becomes %s", (text, expected) => {
	expect(safePathSegment(text)).toBe(expected);
	expect(safePathSegment(expected)).toBe(expected);
});

test("an over-long name is cut between characters and keeps its extension", () => {
	const name = safePathSegment(`${"🎸é".repeat(100)}.wav`);
	expect(name).toMatch(/^(🎸é)+🎸?\.wav$/u);
	expect(Buffer.byteLength(name)).toBeGreaterThan(190);
	expect(Buffer.byteLength(name)).toBeLessThanOrEqual(200);
});
