import { push, request } from "../../bridge.ts";
import type { Choice, MenuEntry, Message } from "../desktop.ts";

/** What the host and its own script in the page say to each other, beside the program's requests. */

export const hostRequests = {
	/** Gives the menu that the page draws for the application. */
	pageLoaded: request<void, ShownMenu[]>("host:page-loaded"),
	chooseMenuEntry: request<MenuPlace & { byKey: boolean }, void>("host:choose-menu-entry"),
	/** By its number in `DROPPED_FILES`. */
	pathOfDroppedFile: request<number, string>("host:path-of-dropped-file"),
	listPlaces: request<void, Place[]>("host:list-places"),
	listFolder: request<string, FolderListing>("host:list-folder"),
	makeFolder: request<string, FolderListing>("host:make-folder"),
	answerDialog: request<{ dialog: number; answer: string[] }, void>("host:answer-dialog"),
};

export const hostPushes = {
	onMenu: push<ShownMenu[]>("host:menu"),
	onChoose: push<{ dialog: number; choice: Choice }>("host:choose"),
	onMessage: push<{ dialog: number; message: Message }>("host:message"),
	/** The program wants to end, and a page that stays open could then save nothing any more. */
	onEnding: push<{ dialog: number }>("host:ending"),
};

export interface ShownMenu {
	label: string;
	entries: readonly (Omit<MenuEntry, "choose"> | null)[];
}

/** Which menu of the bar, and which of its entries. */
export interface MenuPlace {
	menu: number;
	entry: number;
}

/** One event of a page's stream. */
export type HostEvent =
	| { answerTo: number; value?: unknown }
	| { answerTo: number; error: string }
	| { channel: string; payload: unknown };

/** The global list in which the page keeps dropped files, where the browser can tell their paths. */
export const DROPPED_FILES = "gigLoomDroppedFiles";

export interface Place {
	kind: "home" | "desktop" | "documents" | "music" | "downloads" | "device";
	/** A folder's own name. */
	name: string;
	path: string;
}

export interface FolderListing {
	path: string;
	/** Null for a root. */
	parent: string | null;
	entries: ListedEntry[];
}

export interface ListedEntry {
	name: string;
	path: string;
	isFolder: boolean;
	sizeBytes: number;
	modifiedMs: number;
}
