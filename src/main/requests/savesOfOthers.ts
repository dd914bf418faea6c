import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { isRecord } from "../../core/isRecord.ts";
import { findFreePath } from "../../services/freePath.ts";
import { writeFileSafely } from "../../services/safeFiles.ts";
import type { Page } from "../desktop/desktop.ts";

/** The file of a project that a page has opened. In a synced folder or another tab, somebody else can save it, too. */
interface OpenedFile {
	/** Of what the page has read or written last. */
	savedAt: unknown;
	/** Where the work of others is kept, as soon as there is some. */
	othersWorkAt: string | null;
}

const openedFiles = new Map<string, OpenedFile>();

const keyOf = (page: Page, file: string) => `${page.id} ${file}`;

export function followProjectFile(page: Page, file: string, content: unknown): void {
	openedFiles.set(keyOf(page, file), { savedAt: savedAtOf(content), othersWorkAt: null });
}

/**
 * Before a project is saved, what others have saved since is put beside it. Their next version takes the place of that
 * one: two people at work would fill the disk otherwise.
 */
export function keepWorkOfOthers(page: Page, file: string, stored: unknown): void {
	const { savedAt, othersWorkAt } = openedFiles.get(keyOf(page, file)) ?? {};
	if (savedAtOf(stored) === savedAt) return;
	const path = othersWorkAt ?? findFreePath(join(dirname(file), "project.saved-elsewhere.json"));
	// Not by copying, which would follow a link that came with the project.
	writeFileSafely(path, readFileSync(file));
	openedFiles.set(keyOf(page, file), { savedAt: savedAtOf(stored), othersWorkAt: path });
}

/** Gives where the work of others is, if there was any since the project was opened. */
export function noteSave(page: Page, file: string, content: unknown): string | null {
	const { othersWorkAt = null } = openedFiles.get(keyOf(page, file)) ?? {};
	openedFiles.set(keyOf(page, file), { savedAt: savedAtOf(content), othersWorkAt });
	return othersWorkAt;
}

function savedAtOf(content: unknown): unknown {
	return isRecord(content) ? (content.savedAt ?? null) : null;
}
