/*
 * Connects the page's consent requests to the consent store and the legal texts. The handlers keep
 * no state of their own: a status is put together from the stored file at each request, so it
 * shows an accept or a clear at once.
 */
import { writeMainLog } from "../../services/log.ts";
import { consentRequests } from "../bridge.ts";
import type { Desktop } from "../desktop/desktop.ts";
import { LEGAL_FOLDER, PROVIDER } from "../provider.ts";
import { clearConsent, hasValidConsent, loadConsent, saveConsent } from "./consentStore.ts";
import { CURRENT_VERSIONS, readLegalText } from "./legalTexts.ts";

export function registerConsentIpc(desktop: Pick<Desktop, "answer">): void {
	desktop.answer(consentRequests.getStatus, () => {
		// Without a stored consent the defaults apply, so the page gets null and false here
		// instead of absent fields.
		const { acceptedAt = null, locale = null, processingConsent = false } = loadConsent() ?? {};
		return {
			ok: true,
			...hasValidConsent(),
			currentVersions: CURRENT_VERSIONS,
			acceptedAt,
			locale,
			processingConsent,
			textsAt: PROVIDER.webPage || LEGAL_FOLDER,
		};
	});
	desktop.answer(consentRequests.readText, readLegalText);
	desktop.answer(consentRequests.accept, ({ locale, processingConsent }) => {
		const ok = saveConsent({ locale, processingConsent });
		writeMainLog("info", `[consent-ipc] accept locale=${locale} processing=${processingConsent} ok=${ok}`);
		return { ok };
	});
	desktop.answer(consentRequests.clear, () => {
		clearConsent();
		writeMainLog("info", "[consent-ipc] cleared");
		return { ok: true };
	});
}
