/*
 * Drives the consent handlers through a request desk, as a page would, and calls the legal text
 * functions directly. Both ways use one temporary folder, which must be set before the first
 * request because the handlers look for consent.json there. The first test rewrites that file
 * between status requests, so it relies on the status being read from disk anew each time.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { createRequestDesk } from "../../../test/requestDesk.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { SUPPORTED_LANGUAGES } from "../../core/language.ts";
import { LEGAL_KINDS } from "../../core/legalKinds.ts";
import { setApplicationFolders } from "../../services/applicationPaths.ts";
import { consentRequests, type LegalTextRequest } from "../bridge.ts";
import { registerConsentIpc } from "./consentRequests.ts";
import { completeLegalText, readLegalText } from "./legalTexts.ts";

const folder = temporaryFolder(afterAll);
setApplicationFolders({ userData: folder, documents: folder });
const desk = createRequestDesk();
registerConsentIpc(desk);

const status = () => desk.ask(consentRequests.getStatus, undefined);

test("a consent counts for the texts that it was given for", async () => {
	expect(await status()).toMatchObject({ valid: false, missing: LEGAL_KINDS, acceptedAt: null });
	const answer = await desk.ask(consentRequests.accept, { locale: "de", processingConsent: true });
	expect(answer).toEqual({ ok: true });
	expect(await status()).toMatchObject({ valid: true, locale: "de", processingConsent: true });

	const file = join(folder, "consent.json");
	const stored = JSON.parse(readFileSync(file, "utf8"));
	const replace = (versions: object) => writeFileSync(file, JSON.stringify({ ...stored, versions }));
	// "0" is a non-empty string that differs from the current "1", so the text counts as accepted
	// once and now outdated, not as missing.
	replace({ ...stored.versions, eula: "0" });
	expect(await status()).toMatchObject({ valid: false, outdated: ["eula"], missing: [] });
	// JSON.stringify leaves out a key whose value is undefined, so the file has no agb at all,
	// while eula is back at its stored version.
	replace({ ...stored.versions, agb: undefined });
	expect(await status()).toMatchObject({ valid: false, outdated: [], missing: ["agb"] });
	// Half a JSON object makes the parse throw, which must read as no consent instead of failing
	// the request.
	writeFileSync(file, "{");
	expect(await status()).toMatchObject({ valid: false });
});

test("every text is there in both languages, and says everything that the provider has told", () => {
	const details = { name: "Ada", postalAddress: "Weg 1", email: "a@b.example", webPage: "b.example" };
	// In a plain replacement string "$&" would stand for the matched mark. The price comes through
	// unchanged only because the replacement is made by a function.
	const provider = { ...details, licence: "MIT", price: "$& 5", updateFeed: "b.example/new" };
	for (const locale of SUPPORTED_LANGUAGES) {
		const texts = LEGAL_KINDS.map((kind) => {
			const text = readLegalText({ kind, locale, version: "1" });
			return text.ok ? text.markdown : text.error;
		});
		expect(texts.join("")).toContain("[");
		const open = completeLegalText(texts.join(""), provider).match(/\[.+?\]/g);
		// The law's own words, which are no detail.
		expect(open).toEqual([expect.stringMatching(/withdrawal|Widerruf/)]);
	}
	expect(completeLegalText("[Wer es herausgibt, ergänzt hier: Preis]", provider)).toBe("$& 5");
});

test.each([
	[{ kind: "AGB" }, "invalid_kind"],
	[{ locale: "fr" }, "invalid_locale"],
	[{ version: "../1" }, "invalid_version"],
	[{ version: "1\n" }, "invalid_version"],
])("no other file is read for %o", (part, error) => {
	// Each row spoils one field of a valid request. The cast lets through values that the type
	// forbids, since a page can send them at run time.
	const request = { kind: "agb", locale: "de", version: "1", ...part } as LegalTextRequest;
	expect(readLegalText(request)).toEqual({ ok: false, error });
});
