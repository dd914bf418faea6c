import type { Choice, Page } from "../desktop/desktop.ts";

/** Null when the dialog was cancelled. */
export async function chooseFolder(
	page: Page,
	subject: Choice["subject"],
	words: Choice["words"] = null,
): Promise<string | null> {
	const choice = { subject, words, files: false, folders: true, multiple: false, filters: [] };
	const [folder = null] = await page.choose(choice);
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
	const [file = null] = await page.choose(choice);
	return file;
}
