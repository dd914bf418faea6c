import { nowIso } from "../../core/ids.ts";
import { isRecord } from "../../core/isRecord.ts";
import { recall, remember } from "../../page/helpers/storage.ts";

// Projects in this browser's own storage. Waits for a page that runs without the application, and so has no files.

/** A project, which has an id, and whatever the page keeps beside it. */
type Snapshot = Record<string, unknown>;

interface IndexRow {
	id: string;
	name: string | null;
	savedAt: string;
}

export interface SnapshotSaveResult {
	ok: boolean;
	reason: "no-storage" | "no-project-id" | "serialize" | "quota" | "io" | "unknown" | null;
	message: string | null;
	key?: string;
	savedAt?: string;
}

const PREFIX = "gigloom.project.v2.";
const INDEX_KEY = `${PREFIX}index`;
/** Holds the last saved project alone. */
const LEGACY_KEY = "gigloom.project";
const PINNED_FOLDERS_KEY = "gigloom.pinnedFolders";
const LONGEST_INDEX = 25;

export function saveProjectSnapshot(snapshot: Snapshot): SnapshotSaveResult {
	const storage = openStorage();
	if (!storage) return fail("no-storage", "localStorage nicht verfügbar.");
	const { project } = snapshot;
	const id = isRecord(project) && project.id ? String(project.id) : "";
	if (!isRecord(project) || !id) {
		return fail("no-project-id", "Snapshot ohne Projekt-ID kann nicht gespeichert werden.");
	}
	const savedAt = nowIso();
	const key = PREFIX + id;
	let text: string;
	try {
		text = JSON.stringify({ schemaVersion: 2, savedAt, snapshot });
	} catch (error) {
		const cause = (error instanceof Error && error.message) || "circular reference?";
		return fail("serialize", `Snapshot lässt sich nicht serialisieren: ${cause}`);
	}
	try {
		storage.setItem(key, text);
	} catch (error) {
		return { ...describeStorageError(error), key };
	}
	const name = typeof project.name === "string" ? project.name : null;
	const others = readProjectIndex().filter((row) => row.id !== id);
	remember(INDEX_KEY, JSON.stringify([{ id, name, savedAt }, ...others].slice(0, LONGEST_INDEX)));
	remember(LEGACY_KEY, JSON.stringify(project));
	return { ok: true, reason: null, message: null, key, savedAt };
}

function fail(reason: SnapshotSaveResult["reason"], message: string): SnapshotSaveResult {
	return { ok: false, reason, message };
}

export function describeStorageError(error: unknown): SnapshotSaveResult {
	if (!isRecord(error)) return fail("unknown", "Unbekannter Speicherfehler.");
	const { name, code, message } = error;
	const isFull =
		name === "QuotaExceededError" || name === "NS_ERROR_DOM_QUOTA_REACHED" || code === 22 || code === 1014;
	return isFull
		? fail("quota", "localStorage-Kontingent überschritten. Snapshot ist zu groß für den Browser-Speicher.")
		: fail("io", `Speicherfehler: ${message || name}`);
}

/** Without an id, or where its entry cannot be read: the project that was saved last, if that is the one. */
export function loadProjectSnapshot(projectId?: string): Snapshot | null {
	const stored = projectId ? readJson(PREFIX + projectId) : undefined;
	if (stored !== undefined) {
		const snapshot = isRecord(stored) ? (stored.snapshot ?? stored) : null;
		return isRecord(snapshot) ? snapshot : null;
	}
	const project = readJson(LEGACY_KEY);
	const isOther = projectId && isRecord(project) && project.id && project.id !== projectId;
	return project && !isOther ? { project } : null;
}

export function loadMostRecentSnapshot(): Snapshot | null {
	const time = ({ savedAt }: IndexRow) => Date.parse(savedAt) || Number.NEGATIVE_INFINITY;
	// Two unreadable times are equal.
	const newestFirst = (a: IndexRow, b: IndexRow) => (time(a) === time(b) ? 0 : time(b) - time(a));
	for (const { id } of readProjectIndex().sort(newestFirst)) {
		const snapshot = id ? loadProjectSnapshot(id) : null;
		if (snapshot) return snapshot;
	}
	return loadProjectSnapshot();
}

export function readProjectIndex(): IndexRow[] {
	const rows = readJson(INDEX_KEY);
	return Array.isArray(rows) ? rows.filter(isRecord).map(readRow) : [];
}

function readRow({ id, name, savedAt }: Record<string, unknown>): IndexRow {
	return { id: String(id ?? ""), name: typeof name === "string" ? name : null, savedAt: String(savedAt) };
}

export function deleteProjectSnapshot(projectId: string): boolean {
	if (!projectId || !removeEntry(PREFIX + projectId)) return false;
	remember(INDEX_KEY, JSON.stringify(readProjectIndex().filter(({ id }) => id !== projectId)));
	return true;
}

/** Gives how many entries are gone. */
export function clearAllSnapshots(): number {
	const storage = openStorage();
	if (!storage) return 0;
	const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? "");
	const snapshots = keys.filter((key) => key.startsWith(PREFIX));
	return [...new Set([...snapshots, LEGACY_KEY, INDEX_KEY])].filter(removeEntry).length;
}

/** Takes a snapshot or a project alone. */
export function saveProjectLocal(project: unknown): boolean {
	return isRecord(project) && saveProjectSnapshot(project.project ? project : { project }).ok;
}

export function loadProjectLocal(): unknown {
	return loadMostRecentSnapshot()?.project ?? null;
}

export function savePinnedFoldersLocal(folders: readonly string[] = []): boolean {
	try {
		localStorage.setItem(PINNED_FOLDERS_KEY, JSON.stringify(folders));
		return true;
	} catch {
		return false;
	}
}

export function loadPinnedFoldersLocal(): unknown[] {
	const folders = readJson(PINNED_FOLDERS_KEY);
	return Array.isArray(folders) ? folders : [];
}

/** A browser can refuse it. */
function openStorage(): Storage | null {
	try {
		return globalThis.localStorage ?? null;
	} catch {
		return null;
	}
}

function removeEntry(key: string): boolean {
	try {
		localStorage.removeItem(key);
		return true;
	} catch {
		return false;
	}
}

/** Undefined where nothing can be read. */
function readJson(key: string): unknown {
	try {
		return JSON.parse(recall(key) ?? "");
	} catch {
		return undefined;
	}
}
