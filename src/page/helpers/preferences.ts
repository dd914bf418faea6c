import type { Language } from "../../core/language.ts";
import { gigLoom } from "../bridge.ts";
import { emit } from "../store.ts";
import { getLang, LANGUAGE_KEY, setLang } from "../texts/texts.ts";
import { recall, remember } from "./storage.ts";

export const THEMES = ["dark", "light"] as const;
type Theme = (typeof THEMES)[number];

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

function applyTheme(theme: Theme): void {
	document.documentElement.dataset.theme = theme;
}

export function applyStoredTheme(): void {
	applyTheme(recall(THEME_KEY) === "light" ? "light" : "dark");
}

export function currentTheme(): Theme {
	return document.documentElement.dataset.theme === "light" ? "light" : "dark";
}

export function chooseTheme(theme: Theme): void {
	applyTheme(theme);
	remember(THEME_KEY, theme);
	emit();
}

export function toggleTheme(): void {
	chooseTheme(currentTheme() === "light" ? "dark" : "light");
}
