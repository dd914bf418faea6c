import type { Page } from "../desktop/desktop.ts";

/** Null when the dialog was cancelled. */
export async function chooseFolder(page: Page): Promise<string | null> {
	const [folder = null] = await page.choose({ files: false, folders: true, multiple: false, filters: [] });
	return folder;
}

/** Null when the dialog was cancelled. */
export async function chooseFile(page: Page, kind: string, extension: string): Promise<string | null> {
	const filters = [{ name: kind, extensions: [extension] }];
	const [file = null] = await page.choose({ files: true, folders: false, multiple: false, filters });
	return file;
}
