/*
 * Keeps the user's consent in one JSON file in the user data folder and judges it against the
 * current versions of the legal texts. Nothing is cached: each check loads the file again, and a
 * failed read or parse gives the same result as no consent.
 */
import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { nowIso } from "../../core/ids.ts";
import { isRecord } from "../../core/isRecord.ts";
import { LEGAL_KINDS, type LegalKind } from "../../core/legalKinds.ts";
import { getAppConfig } from "../../services/applicationPaths.ts";
import { writeMainLog } from "../../services/log.ts";
import { writeFileSafely } from "../../services/safeFiles.ts";
import type { ConsentValidity } from "../bridge.ts";
import { CURRENT_VERSIONS } from "./legalTexts.ts";

export interface Consent {
	acceptedAt: string;
	/** Of the texts that were read. */
	locale: string;
	/** To the use of personal data that the privacy policy describes. */
	processingConsent: boolean;
	versions: Record<LegalKind, string>;
}

export function hasValidConsent(): ConsentValidity {
	const accepted = loadConsent()?.versions;
	// A kind lands in at most one of the two lists. With current versions of "1", a stored { agb:
	// "1", eula: "0" } gives outdated eula and missing datenschutz and widerruf. Without a consent
	// all kinds are missing and none is outdated.
	const missing = LEGAL_KINDS.filter((kind) => !accepted?.[kind]);
	const outdated = LEGAL_KINDS.filter(
		(kind) => accepted?.[kind] && accepted[kind] !== CURRENT_VERSIONS[kind],
	);
	return { valid: missing.length + outdated.length === 0, outdated, missing };
}

/** What cannot be read was never said. */
export function loadConsent(): Consent | null {
	try {
		const stored: unknown = JSON.parse(readFileSync(consentFile(), "utf8"));
		return isConsent(stored) ? stored : null;
	} catch {
		return null;
	}
}

function isConsent(stored: unknown): stored is Consent {
	return isRecord(stored) && isRecord(stored.versions);
}

/** Gives whether it is stored. */
export function saveConsent(given: Pick<Consent, "locale" | "processingConsent">): boolean {
	// The versions come from this program and not from the caller, so a page cannot claim consent
	// to another version.
	const consent: Consent = { acceptedAt: nowIso(), ...given, versions: CURRENT_VERSIONS };
	try {
		writeFileSafely(consentFile(), JSON.stringify(consent, null, 2));
		return true;
	} catch (error) {
		writeMainLog("error", `[consent] not stored: ${errorMessage(error)}`);
		return false;
	}
}

export function clearConsent(): void {
	// With force, a file that is not there is no error; other failures still throw.
	rmSync(consentFile(), { force: true });
}

function consentFile(): string {
	return join(getAppConfig().userDataPath, "consent.json");
}
