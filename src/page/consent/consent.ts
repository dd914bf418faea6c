import type { Language } from "../../core/language.ts";
import { LEGAL_KINDS, type LegalKind } from "../../core/legalKinds.ts";
import type { ConsentStatus } from "../../main/bridge.ts";
import { gigLoom } from "../bridge.ts";
import { state, update } from "../store.ts";
import { getLang } from "../texts/texts.ts";

/** What decides whether the user may accept. */
export interface ConsentGateInput {
	acknowledged?: boolean;
	dataProcessing?: boolean;
	/** The texts that could not be loaded. */
	loadFailed?: { readonly [Kind in LegalKind]?: boolean };
}

/** What the user is asked before anything else, with what has been answered so far. */
export interface Consent extends Required<ConsentGateInput> {
	/** "failed": it could not be stored. */
	step: "loading" | "open" | "saving" | "failed";
	/** Null while the main process has not told it. */
	status: ConsentStatus | null;
	language: Language;
	/** Those that have been loaded. */
	texts: Partial<Record<LegalKind, string>>;
}

const UNASKED: Omit<Consent, "language"> = {
	step: "loading",
	status: null,
	texts: {},
	loadFailed: {},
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
	const loaded = await readTexts(status, language);
	// Otherwise those of another language are on their way.
	if (language === getLang()) change({ step: "open", status, language, ...loaded });
}

async function readTexts(status: ConsentStatus | null, locale: Language) {
	const texts: Consent["texts"] = {};
	const loadFailed: Partial<Record<LegalKind, boolean>> = {};
	for (const kind of LEGAL_KINDS) {
		const request = status && { kind, locale, version: status.currentVersions[kind] };
		const answer = request && (await gigLoom.consent?.readText(request).catch(() => null));
		if (answer?.ok) texts[kind] = answer.markdown;
		else loadFailed[kind] = true;
	}
	return { texts, loadFailed };
}

/** To be called after every change of the page. */
export function followLanguage(): void {
	if (state.consent && state.consent.language !== getLang()) loadTexts();
}

export function failedConsentKinds(loadFailed: ConsentGateInput["loadFailed"]): LegalKind[] {
	return LEGAL_KINDS.filter((kind) => loadFailed?.[kind] === true);
}

/** Nobody can accept what is not there to be read. */
export function computeConsentGate({ acknowledged, dataProcessing, loadFailed }: ConsentGateInput) {
	const failedKinds = failedConsentKinds(loadFailed);
	const blockedByTexts = failedKinds.length > 0;
	const canAccept = acknowledged === true && dataProcessing === true && !blockedByTexts;
	return { canAccept, blockedByTexts, failedKinds };
}

/** Not while the texts change, nor twice. */
export function canAcceptNow(consent: Consent): boolean {
	const isAsked = consent.step === "open" || consent.step === "failed";
	return isAsked && computeConsentGate(consent).canAccept;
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
