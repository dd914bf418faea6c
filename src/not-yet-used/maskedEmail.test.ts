import { expect, test } from "vitest";
import { maskEmail } from "./maskedEmail.ts";

test.each([
	[null, "(none)"],
	["  ", "(none)"],
	["anna", "***"],
	["@example.com", "***"],
	[" anna@example.com ", "a***@example.com"],
])("%j is logged as %s", (email, masked) => {
	expect(maskEmail(email)).toBe(masked);
});
