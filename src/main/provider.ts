import { readFileSync } from "node:fs";
import { join } from "node:path";
import { applicationRoot } from "../services/applicationRoot.ts";
import type { About } from "./desktop/desktop.ts";

/** Who ships this copy of the program, and on what terms. Whatever is not known is "". */
export interface Provider {
	name: string;
	postalAddress: string;
	email: string;
	webPage: string;
	licence: string;
	price: string;
	/** The address below which new versions lie. */
	updateFeed: string;
}

export const LEGAL_FOLDER = join(applicationRoot, "assets", "legal");

/** Beside the texts that speak of it. */
export const PROVIDER_FILE = join(LEGAL_FOLDER, "provider.json");

export const PROVIDER: Readonly<Provider> = JSON.parse(readFileSync(PROVIDER_FILE, "utf8"));

/** For the panel "About GigLoom". */
export const ABOUT: Omit<About, "version"> = {
	name: "GIG LOOM",
	credits: "Turns the audio stems of a setlist into the finished Ableton Live set of a show",
	website: PROVIDER.webPage,
	copyright: PROVIDER.licence,
	authors: [PROVIDER.name].filter(Boolean),
};
