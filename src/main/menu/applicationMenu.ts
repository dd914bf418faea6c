/*
 * Turns the table of menus into entries in one language and hands them to the shell. Choosing an
 * entry can switch the language, push an action to a page, or both. A switch builds the whole menu
 * anew, since labels and ticks are fixed when it is built.
 */
import type { Language } from "../../core/language.ts";
import { fillText } from "../../core/text.ts";
import { getLanguage, setLanguage } from "../../services/language.ts";
import { type MenuChoice, pushes } from "../bridge.ts";
import type { Desktop, MenuEntry, MenuRole, Page } from "../desktop/desktop.ts";
import { pushToMainWindow } from "../mainWindow.ts";
import { MENUS, type Row } from "./menuTable.ts";

const MAC_ROLES: readonly MenuRole[] = ["services", "hide", "hideOthers", "unhide"];

const FILE_MANAGERS: Partial<Record<NodeJS.Platform, string>> = { darwin: "Finder", win32: "Explorer" };

type MenuDesktop = Pick<Desktop, "setMenu" | "pushToAll">;

export function buildAppMenu(desktop: MenuDesktop, language = getLanguage()): void {
	// Linux has no name in the table, so a German menu says "Ordner" there.
	const files = FILE_MANAGERS[process.platform] ?? { en: "Folder", de: "Ordner" }[language];
	const isMac = process.platform === "darwin";
	const describe = (row: Row): (MenuEntry | null)[] => {
		if (row === "line") return [null];
		const { keys = null, role = null, action, language: other } = row;
		// An empty list drops the row from the menu, whereas [null] above keeps a separator.
		if (role && !isMac && MAC_ROLES.includes(role)) return [];
		const choose: MenuEntry["choose"] = (byKey, page) => {
			if (other) switchLanguage(desktop, other);
			if (action) emitMenuAction({ action, byKey }, page);
		};
		// With "de" in use, a row for "de" gets true, one for "en" false, and a row without a
		// language null.
		const isTicked = other ? other === language : null;
		return [{ label: fillText(row[language], { files }), keys, role, isTicked, choose }];
	};
	desktop.setMenu(MENUS.map((menu) => ({ label: menu[language], entries: menu.rows.flatMap(describe) })));
}

/** Without a page of its own, the menu is the main window's. */
function emitMenuAction(choice: MenuChoice, page: Pick<Page, "push"> | null): void {
	if (page) page.push(pushes.onMenuAction, choice);
	else pushToMainWindow(pushes.onMenuAction, choice);
}

/** The one way to another language: for the menu, the page and the next start. */
export function switchLanguage(desktop: MenuDesktop, chosen: Language): Language {
	// What `setLanguage` returns, not `chosen`, goes to the menu, the page and the caller.
	const language = setLanguage(chosen);
	buildAppMenu(desktop, language);
	desktop.pushToAll(pushes.onMenuAction, { action: `set-language-${language}`, byKey: false });
	return language;
}
