import type { Language } from "../../core/language.ts";
import { LEGAL_KINDS, type LegalKind } from "../../core/legalKinds.ts";
import type { ConsentStatus } from "../../main/bridge.ts";
import { gigLoom } from "../bridge.ts";
import { state, update } from "../store.ts";
import { getLang } from "../texts/texts.ts";

/** What the user is asked before anything else, with what has been answered so far. */
export interface Consent {
	/** "failed": it could not be stored. */
	step: "loading" | "open" | "saving" | "failed";
	/** Null while the main process has not told it. */
	status: ConsentStatus | null;
	language: Language;
	/** Null until they were asked for; then those that could be read. */
	texts: Partial<Record<LegalKind, string>> | null;
	acknowledged: boolean;
	dataProcessing: boolean;
}

const UNASKED: Omit<Consent, "language"> = {
	step: "loading",
	status: null,
	texts: null,
	acknowledged: false,
	dataProcessing: false,
};

let finish: () => void = () => {};

/** Done when everything is accepted, mostly long ago. Until then, the page does nothing else. */
export async function initConsentOverlay(): Promise<void> {
	// A page that is opened without the application keeps nothing and sends nothing.
	if (!gigLoom.consent) return;
	const accepted = new Promise<void>((resolve) => {
		finish = resolve;
	});
	await loadTexts();
	await accepted;
}

/** Also asks again whether there is anything to accept. */
export async function loadTexts(): Promise<void> {
	const language = getLang();
	if (state.consent) change({ step: "loading", language });
	const status = (await gigLoom.consent?.getStatus().catch(() => null)) ?? null;
	if (status?.valid) return close();
	if (!state.consent) change({ status, language });
	const texts = status ? await readTexts(status, language) : {};
	// Otherwise those of another language are on their way.
	if (language === getLang()) change({ step: "open", status, language, texts });
}

async function readTexts({ currentVersions }: ConsentStatus, locale: Language) {
	const texts: Partial<Record<LegalKind, string>> = {};
	for (const kind of LEGAL_KINDS) {
		const request = { kind, locale, version: currentVersions[kind] };
		const answer = await gigLoom.consent?.readText(request).catch(() => null);
		if (answer?.ok) texts[kind] = answer.markdown;
	}
	return texts;
}

/** To be called after every change of the page. */
export function followLanguage(): void {
	if (state.consent && state.consent.language !== getLang()) loadTexts();
}

/** Nobody can accept what is not there to be read. */
export function computeConsentGate({ step, texts, acknowledged, dataProcessing }: Consent) {
	const failedKinds = texts ? LEGAL_KINDS.filter((kind) => texts[kind] === undefined) : [];
	const isReady = texts !== null && (step === "open" || step === "failed");
	return { failedKinds, canAccept: isReady && failedKinds.length === 0 && acknowledged && dataProcessing };
}

export async function accept(): Promise<void> {
	if (!state.consent) return;
	const { language: locale, dataProcessing: processingConsent } = state.consent;
	change({ step: "saving" });
	const answer = await gigLoom.consent?.accept({ locale, processingConsent }).catch(() => null);
	if (answer?.ok) close();
	else change({ step: "failed" });
}

export function decline(): void {
	gigLoom.app?.quit();
}

export function change(patch: Partial<Consent>): void {
	update({ consent: { ...UNASKED, language: getLang(), ...state.consent, ...patch } });
}

function close(): void {
	update({ consent: null });
	finish();
}
