import { readFileSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../core/isRecord.ts";
import { DEFAULT_LANGUAGE, type Language, SUPPORTED_LANGUAGES } from "../core/language.ts";
import { getAppConfig } from "./applicationPaths.ts";
import { writeFileSafely } from "./safeFiles.ts";

let current: Language | null = null;

/** The language of menu and page; the file is read once. */
export function getLanguage(): Language {
	current ??= readLanguage();
	return current;
}

/** Returns the language that now applies: a choice that cannot be stored still holds until the end. */
export function setLanguage(language: unknown): Language {
	current = supported(language);
	try {
		writeFileSafely(languageFile(), JSON.stringify({ language: current }, null, 2));
	} catch {
		// The next start asks the old file.
	}
	return current;
}

function readLanguage(): Language {
	try {
		const stored: unknown = JSON.parse(readFileSync(languageFile(), "utf8"));
		return supported(isRecord(stored) ? stored.language : null);
	} catch {
		return DEFAULT_LANGUAGE;
	}
}

function supported(language: unknown): Language {
	return SUPPORTED_LANGUAGES.find((known) => known === language) ?? DEFAULT_LANGUAGE;
}

function languageFile(): string {
	return join(getAppConfig().userDataPath, "gigloom-language.json");
}
