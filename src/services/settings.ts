import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import {
	type AppSettings,
	type CheckedSettings,
	checkSettings,
	DEFAULT_SETTINGS,
	defaultsWith,
	SETTINGS_FIELDS,
	type SettingsSchema,
} from "../core/appSettings.ts";
import { errorMessage } from "../core/errorMessage.ts";
import { isRecord } from "../core/isRecord.ts";
import { isValidGenreId } from "./genreProfiles.ts";
import { writeMainLog } from "./log.ts";
import { renameSafely, writeFileSafely } from "./safeFiles.ts";

let userDataDir = "";
let cached: AppSettings | null = null;

export function setUserDataDir(dir: string | null | undefined): void {
	userDataDir = dir ?? "";
	cached = null;
}

export function getUserDataDir(): string {
	return userDataDir;
}

export function loadSettings(): AppSettings {
	if (!cached) {
		const { settings, warnings } = readSettings(settingsFile());
		if (warnings.length > 0) writeMainLog("warn", "[settings] defaults replace stored values", { warnings });
		cached = settings;
	}
	return cached;
}

export function saveSettings(patch: unknown): CheckedSettings {
	const checked = validate({ ...loadSettings(), ...(isRecord(patch) ? patch : {}) });
	writeFileSafely(settingsFile(), JSON.stringify(checked.settings, null, 2));
	cached = checked.settings;
	return checked;
}

export function resetSettings(): CheckedSettings {
	return saveSettings(DEFAULT_SETTINGS);
}

function settingsFile(): string {
	if (!userDataDir) {
		throw new Error(
			"Der Ordner für Benutzerdaten ist nicht gesetzt. " +
				"Der Programmstart muss ihn vor dem ersten Laden oder Speichern der Einstellungen setzen.",
		);
	}
	return join(userDataDir, "settings.json");
}

/** Always gives settings: a file that cannot serve is set aside, and the application starts with defaults. */
function readSettings(file: string): CheckedSettings {
	if (!existsSync(file)) return defaultsWith();
	try {
		const stored: unknown = JSON.parse(readFileSync(file, "utf8"));
		if (isRecord(stored) && stored.schemaVersion === 1) return validate(stored);
		setAside(file, "bak");
		return defaultsWith("schema_mismatch_backed_up");
	} catch (error) {
		setAside(file, "corrupt");
		return defaultsWith(`load_failed:${errorMessage(error)}`);
	}
}

function setAside(file: string, reason: string): void {
	try {
		renameSafely(file, `${file}.${reason}.${Date.now()}`);
	} catch {
		// It stays where it is until the next save replaces it.
	}
}

export function validate(input: unknown): CheckedSettings {
	return checkSettings(input, isKnownGenre);
}

/** Broken genre data costs the choice of a genre, never the other settings. */
function isKnownGenre(id: unknown): id is string | null {
	try {
		return isValidGenreId(id);
	} catch {
		return false;
	}
}

export function getSettingsSchema(): SettingsSchema {
	return { schemaVersion: 1, defaults: { ...DEFAULT_SETTINGS }, fields: SETTINGS_FIELDS };
}
