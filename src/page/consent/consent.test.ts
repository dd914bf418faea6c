import { beforeEach, expect, test } from "vitest";
import { LEGAL_KINDS, type LegalKind } from "../../core/legalKinds.ts";
import type { ConsentStatus } from "../../main/bridge.ts";
import { gigLoom } from "../bridge.ts";
import { state, subscribe, update } from "../store.ts";
import { setLang } from "../texts/texts.ts";
import {
	accept,
	canAcceptNow,
	change,
	computeConsentGate,
	followLanguage,
	initConsentOverlay,
	loadTexts,
} from "./consent.ts";

let status: ConsentStatus | null;
let lost: LegalKind | null;
const canAccept = () => state.consent && canAcceptNow(state.consent);

beforeEach(() => {
	const currentVersions = { agb: "2", eula: "1", datenschutz: "1", widerruf: "1" };
	status = { valid: false, currentVersions } as ConsentStatus;
	lost = null;
	gigLoom.consent = {
		async getStatus() {
			if (!status) throw new Error("EIO");
			return status;
		},
		readText: async ({ kind, locale, version }) =>
			kind === lost ? { ok: false, error: "ENOENT" } : { ok: true, markdown: `${kind} ${version} ${locale}` },
		accept: async () => ({ ok: true }),
		clear: async () => ({ ok: true }),
	};
	update({ consent: null });
	setLang("en");
});

test("nobody accepts what cannot be read, in the page's language", async () => {
	lost = "eula";
	const accepted = initConsentOverlay();
	await expect.poll(() => state.consent?.step).toBe("open");
	change({ acknowledged: true, dataProcessing: true });
	expect(canAccept()).toBe(false);
	lost = null;
	await loadTexts();
	expect(canAccept()).toBe(true);

	const stop = subscribe(followLanguage);
	setLang("de");
	update({});
	expect(canAccept()).toBe(false);
	await expect.poll(canAccept).toBe(true);
	expect(Object.values(state.consent?.texts ?? {})).toEqual([
		"agb 2 de",
		"eula 1 de",
		"datenschutz 1 de",
		"widerruf 1 de",
	]);
	stop();
	change({ dataProcessing: false });
	expect(canAccept()).toBe(false);
	await accept();
	await accepted;
	expect(state.consent).toBeNull();
});

test("a consent that cannot be looked up is no consent", async () => {
	status = null;
	const accepted = initConsentOverlay();
	await expect.poll(() => state.consent?.step).toBe("open");
	expect(state.consent && computeConsentGate(state.consent).failedKinds).toEqual(LEGAL_KINDS);
	status = { valid: true } as ConsentStatus;
	await loadTexts();
	await accepted;
	expect(state.consent).toBeNull();
});
