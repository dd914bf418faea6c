const de = {
	desktop: "Schreibtisch",
	documents: "Dokumente",
	music: "Musik",
	downloads: "Downloads",
	devices: "Geräte",
	up: "Übergeordneter Ordner",
	path: "Pfad",
	name: "Name",
	size: "Größe",
	changed: "Geändert",
	oneChosen: "1 Datei ausgewählt",
	manyChosen: "{count} Dateien ausgewählt",
	deadEnd: "Dort ist kein Ordner, oder er lässt sich nicht öffnen.",
	cancel: "Abbrechen",
	open: "Öffnen",
	openFolder: "Ordner öffnen",
	makeFolder: "Ordner anlegen",
	ok: "OK",
	ctrl: "Strg",
	shift: "Umschalt",
	backspace: "Rücktaste",
};

const en: typeof de = {
	desktop: "Desktop",
	documents: "Documents",
	music: "Music",
	downloads: "Downloads",
	devices: "Devices",
	up: "Enclosing folder",
	path: "Path",
	name: "Name",
	size: "Size",
	changed: "Changed",
	oneChosen: "1 file selected",
	manyChosen: "{count} files selected",
	deadEnd: "There is no folder there, or it cannot be opened.",
	cancel: "Cancel",
	open: "Open",
	openFolder: "Open Folder",
	makeFolder: "Make Folder",
	ok: "OK",
	ctrl: "Ctrl",
	shift: "Shift",
	backspace: "Backspace",
};

/** In the language that the page has set for its document. */
export function dialogTexts(): typeof de {
	return document.documentElement.lang === "de" ? de : en;
}
