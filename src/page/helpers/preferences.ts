import type { Language } from "../../core/language.ts";
import { gigLoom } from "../bridge.ts";
import { emit } from "../store.ts";
import { getLang, LANGUAGE_KEY, setLang } from "../texts/texts.ts";
import { recall, remember } from "./storage.ts";

export type Theme = "dark" | "light";

const THEME_KEY = "gigloom.theme";

export function applyLanguage(language: Language): void {
	remember(LANGUAGE_KEY, language);
	document.documentElement.lang = language;
	setLang(language);
	emit();
}

/** The main process knows the language; what the browser remembers serves until it has answered. */
export async function initLanguage(): Promise<void> {
	applyLanguage((await gigLoom.getLanguage?.().catch(() => null)) ?? getLang());
}

export function applyTheme(theme: Theme): void {
	document.documentElement.dataset.theme = theme;
}

export function applyStoredTheme(): void {
	applyTheme(recall(THEME_KEY) === "light" ? "light" : "dark");
}

export function toggleTheme(): void {
	const theme = document.documentElement.dataset.theme === "light" ? "dark" : "light";
	applyTheme(theme);
	remember(THEME_KEY, theme);
}
