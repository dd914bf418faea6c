import { dirname, join } from "node:path";
import { isRecord } from "../../core/isRecord.ts";
import { findFreePath } from "../../services/freePath.ts";
import { copySafely } from "../../services/safeFiles.ts";

/** The file of a project that was opened. In a synced folder, somebody else can save it, too. */
interface OpenedFile {
	/** Of what was read or written here last. */
	savedAt: unknown;
	/** Where the work of others is kept, as soon as there is some. */
	othersWorkAt: string | null;
}

const openedFiles = new Map<string, OpenedFile>();

export function followProjectFile(file: string, content: unknown): void {
	openedFiles.set(file, { savedAt: savedAtOf(content), othersWorkAt: null });
}

/**
 * Before a project is saved, what others have saved since is put beside it. Their next version takes the place of that
 * one: two people at work would fill the disk otherwise.
 */
export function keepWorkOfOthers(file: string, stored: unknown): void {
	const { savedAt, othersWorkAt } = openedFiles.get(file) ?? {};
	if (savedAtOf(stored) === savedAt) return;
	const path = othersWorkAt ?? findFreePath(join(dirname(file), "project.saved-elsewhere.json"));
	copySafely(file, path);
	openedFiles.set(file, { savedAt: savedAtOf(stored), othersWorkAt: path });
}

/** Gives where the work of others is, if there was any since the project was opened. */
export function noteSave(file: string, content: unknown): string | null {
	const { othersWorkAt = null } = openedFiles.get(file) ?? {};
	openedFiles.set(file, { savedAt: savedAtOf(content), othersWorkAt });
	return othersWorkAt;
}

function savedAtOf(content: unknown): unknown {
	return isRecord(content) ? (content.savedAt ?? null) : null;
}
