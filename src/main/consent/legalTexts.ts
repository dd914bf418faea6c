import { readFileSync } from "node:fs";
import { join } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { SUPPORTED_LANGUAGES } from "../../core/language.ts";
import { LEGAL_KINDS, type LegalKind } from "../../core/legalKinds.ts";
import type { LegalText, LegalTextRequest } from "../bridge.ts";
import { LEGAL_FOLDER, PROVIDER, type Provider } from "../provider.ts";

/** Raise one, and name its files after it, and everybody is asked again. */
export const CURRENT_VERSIONS: Readonly<Record<LegalKind, string>> = {
	agb: "1",
	eula: "1",
	datenschutz: "1",
	widerruf: "1",
};

/** The page names the text that it wants, and can name nothing else of the disk. */
export function readLegalText({ kind, locale, version }: LegalTextRequest): LegalText {
	if (!LEGAL_KINDS.includes(kind)) return { ok: false, error: "invalid_kind" };
	if (!SUPPORTED_LANGUAGES.includes(locale)) return { ok: false, error: "invalid_locale" };
	if (!/^\d{1,4}$/.test(version)) return { ok: false, error: "invalid_version" };
	try {
		const text = readFileSync(join(LEGAL_FOLDER, `${kind}-v${version}.${locale}.md`), "utf8");
		return { ok: true, markdown: completeLegalText(text, PROVIDER) };
	} catch (error) {
		return { ok: false, error: errorMessage(error) };
	}
}

/**
 * Puts what is known of the provider in place of the marks that ask for it: "[To be completed by whoever ships
 * this program: postal address]". The other marks stay.
 */
export function completeLegalText(text: string, provider: Provider): string {
	const { name, postalAddress, email, webPage, licence, price, updateFeed } = provider;
	const details = new Map([
		["name", name],
		["Name", name],
		["postal address", postalAddress],
		["Postanschrift", postalAddress],
		["e-mail address", email],
		["E-Mail-Adresse", email],
		["web page", webPage],
		["Webseite", webPage],
		["licence", licence],
		["Lizenz", licence],
		["price", price],
		["Preis", price],
		["address of the updates", updateFeed],
		["Adresse der Updates", updateFeed],
	]);
	return text.replace(/\[[^\]:]+: ([^\]]+)\]/g, (mark, detail) => details.get(detail) || mark);
}
