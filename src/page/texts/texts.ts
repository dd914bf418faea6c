import { DEFAULT_LANGUAGE, type Language, SUPPORTED_LANGUAGES } from "../../core/language.ts";
import { messageOfError, type OtherError, wordMessage } from "../../core/messages.ts";
import { fillText, type TextValues } from "../../core/text.ts";
import { recall } from "../helpers/storage.ts";
import english from "./english.json";
import german from "./german.json";
import { MORE_TEXTS } from "./moreTexts.ts";

type Texts = typeof english & (typeof MORE_TEXTS)["en"];
export type TextKey = keyof Texts;

export const LANGUAGE_KEY = "gigloom.lang";

const I18N: Record<Language, Texts> = {
	en: { ...english, ...MORE_TEXTS.en },
	de: { ...german, ...MORE_TEXTS.de },
};

let active = SUPPORTED_LANGUAGES.find((language) => language === recall(LANGUAGE_KEY)) ?? DEFAULT_LANGUAGE;

export function getLang(): Language {
	return active;
}

export function setLang(language: Language): void {
	active = language;
}

/** A text of the active language with its {placeholders} filled. */
export function t(key: TextKey, values: TextValues = {}): string {
	return fillText(I18N[active][key], values);
}

/** What an error of the system or the main process means for the user. */
export function errorText(error = "", otherwise?: OtherError): string {
	return wordMessage(messageOfError(error, otherwise), active);
}

/** For keys that end in a code from elsewhere, which may have no text. */
export function tExact(key: string, values?: TextValues): string | undefined {
	return isTextKey(key) ? t(key, values) : undefined;
}

function isTextKey(key: string): key is TextKey {
	return Object.hasOwn(I18N.en, key);
}
