import type { Choice, Page } from "../desktop/desktop.ts";

/** Pages whose user is choosing. */
const choosing = new Set<Page["id"]>();

/** None when the dialog was cancelled. A second click on what opens it must not open another one behind. */
export async function choosePaths(page: Page, choice: Choice): Promise<string[]> {
	if (choosing.has(page.id)) return [];
	choosing.add(page.id);
	return page.choose(choice).finally(() => choosing.delete(page.id));
}

/** Null when the dialog was cancelled. */
export async function chooseFolder(
	page: Page,
	subject: Choice["subject"],
	words: Choice["words"] = null,
): Promise<string | null> {
	const choice = { subject, words, files: false, folders: true, multiple: false, filters: [] };
	const [folder = null] = await choosePaths(page, choice);
	return folder;
}

/** Null when the dialog was cancelled. */
export async function chooseFile(
	page: Page,
	subject: Choice["subject"],
	kind: string,
	extension: string,
): Promise<string | null> {
	const filters = [{ name: kind, extensions: [extension] }];
	const choice = { subject, words: null, files: true, folders: false, multiple: false, filters };
	const [file = null] = await choosePaths(page, choice);
	return file;
}
