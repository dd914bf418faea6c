import type { Language } from "../../core/language.ts";
import english from "./english.json";
import german from "./german.json";

export interface HelpEntry {
	/** What the user sees the control called. */
	title: string;
	desc: string;
}

export const HELP_TEXTS: Record<Language, Record<keyof typeof english, HelpEntry>> = {
	en: english,
	de: german,
};
