import type { Language } from "../../core/language.ts";
import type { MenuAction } from "../bridge.ts";
import type { MenuRole } from "../desktop/desktop.ts";

export type Row = typeof LINE | (Record<Language, string> & Partial<Target>);

interface Target {
	/** As Electron writes them. Two rows may share one when they do the same. */
	keys: string;
	/** Something that the page does. */
	action: MenuAction;
	/** Something that the desktop does. */
	role: MenuRole;
	/** Switches to it, and is ticked while it is the menu's own. */
	language: Language;
}

/** Between two groups. */
const LINE = "line";

/** "{files}" is the system's own name for the program that shows folders. */
export const MENUS: readonly (Record<Language, string> & { rows: readonly Row[] })[] = [
	{
		en: "GigLoom",
		de: "GigLoom",
		rows: [
			{ en: "About GigLoom", de: "Über GigLoom", role: "about" },
			{ en: "Check for Updates…", de: "Auf Updates prüfen…", action: "check-for-updates" },
			LINE,
			{ en: "Settings…", de: "Einstellungen…", keys: "CmdOrCtrl+,", action: "open-settings" },
			LINE,
			{ en: "Services", de: "Dienste", role: "services" },
			LINE,
			{ en: "Hide GigLoom", de: "GigLoom ausblenden", role: "hide" },
			{ en: "Hide Others", de: "Andere ausblenden", role: "hideOthers" },
			{ en: "Show All", de: "Alle einblenden", role: "unhide" },
			LINE,
			{ en: "Quit GigLoom", de: "GigLoom beenden", keys: "CmdOrCtrl+Q", role: "quit" },
		],
	},
	{
		en: "File",
		de: "Datei",
		rows: [
			{ en: "New Project", de: "Neues Projekt", keys: "CmdOrCtrl+N", action: "new-project" },
			{ en: "Open Project…", de: "Projekt öffnen…", keys: "CmdOrCtrl+O", action: "open-project" },
			LINE,
			{ en: "Save", de: "Speichern", keys: "CmdOrCtrl+S", action: "save-project" },
			{ en: "Save As…", de: "Speichern unter…", keys: "Shift+CmdOrCtrl+S", action: "save-project-as" },
			LINE,
			{ en: "Import Song Folder…", de: "Song-Ordner importieren…", action: "import-folder" },
			{ en: "Import Individual Stems…", de: "Einzelne Stems importieren…", action: "import-stems" },
			{ en: "Import ZIP Archive…", de: "ZIP-Archiv importieren…", action: "import-zip" },
			LINE,
			{
				en: "Create & Open Project .als",
				de: "Projekt-.als erstellen & öffnen",
				keys: "CmdOrCtrl+B",
				action: "simple-create-als-and-open",
			},
			LINE,
			{ en: "Reveal Project Folder", de: "Projektordner anzeigen", action: "reveal-project-folder" },
			LINE,
			{ en: "Export Lightshow…", de: "Lightshow exportieren…", action: "lightshow-export-wizard" },
			{ en: "Export to CuePoints…", de: "CuePoints exportieren…", action: "cuepoints-export-wizard" },
		],
	},
	{
		en: "Edit",
		de: "Bearbeiten",
		rows: [
			{ en: "Undo", de: "Rückgängig", keys: "CmdOrCtrl+Z", role: "undo" },
			{ en: "Redo", de: "Wiederholen", keys: "Shift+CmdOrCtrl+Z", role: "redo" },
			LINE,
			{ en: "Cut", de: "Ausschneiden", keys: "CmdOrCtrl+X", role: "cut" },
			{ en: "Copy", de: "Kopieren", keys: "CmdOrCtrl+C", role: "copy" },
			{ en: "Paste", de: "Einfügen", keys: "CmdOrCtrl+V", role: "paste" },
			{ en: "Select All", de: "Alles auswählen", keys: "CmdOrCtrl+A", role: "selectAll" },
		],
	},
	{
		en: "Setlist",
		de: "Setlist",
		rows: [
			{ en: "Edit Project Name…", de: "Projektname bearbeiten…", action: "edit-project-name" },
			LINE,
			{ en: "Add Song", de: "Song hinzufügen", action: "add-song" },
			{ en: "Delete Song", de: "Song löschen", keys: "CmdOrCtrl+Backspace", action: "delete-selected-song" },
			{ en: "Move Song Up", de: "Song nach oben", keys: "CmdOrCtrl+Up", action: "move-song-up" },
			{ en: "Move Song Down", de: "Song nach unten", keys: "CmdOrCtrl+Down", action: "move-song-down" },
			LINE,
			{ en: "Analyze New Songs", de: "Neue Songs analysieren", action: "analyze-map" },
			{ en: "Re-analyze All Songs", de: "Alle Songs neu analysieren", action: "analyze-all-songs" },
			LINE,
			{ en: "Clear Setlist…", de: "Setlist leeren…", action: "clear-setlist" },
		],
	},
	{
		en: "Ableton",
		de: "Ableton",
		rows: [
			{
				en: "Build & Open in Ableton",
				de: "Build & in Ableton öffnen",
				keys: "CmdOrCtrl+B",
				action: "simple-create-als-and-open",
			},
			{
				en: "Open Latest .als in Ableton",
				de: "Letztes .als in Ableton öffnen",
				action: "open-existing-als-in-ableton",
			},
			LINE,
			{
				en: "Show Current .als in {files}",
				de: "Aktuelles .als im {files} zeigen",
				action: "reveal-als-in-finder",
			},
			{ en: "Show LTC Song Map (CSV)", de: "LTC-Song-Map (CSV) anzeigen", action: "reveal-ltc-map" },
			LINE,
			{ en: "Re-embed Click & Cues", de: "Click & Cues neu einbauen", action: "rerun-cue-click" },
		],
	},
	{
		en: "View",
		de: "Ansicht",
		rows: [
			{ en: "Toggle Theme", de: "Theme wechseln", keys: "CmdOrCtrl+T", action: "toggle-theme" },
			LINE,
			{ en: "Fullscreen", de: "Vollbild", role: "togglefullscreen" },
			{ en: "Zoom In", de: "Vergrößern", role: "zoomIn" },
			{ en: "Zoom Out", de: "Verkleinern", role: "zoomOut" },
			{ en: "Actual Size", de: "Tatsächliche Größe", role: "resetZoom" },
		],
	},
	{
		en: "Language",
		de: "Sprache",
		rows: [
			{ en: "Deutsch", de: "Deutsch", language: "de" },
			{ en: "English", de: "English", language: "en" },
		],
	},
	{
		en: "Developer",
		de: "Entwickler",
		rows: [
			{ en: "Reload", de: "Neu laden", keys: "CmdOrCtrl+R", role: "reload" },
			{ en: "Force Reload", de: "Erzwungen neu laden", keys: "Shift+CmdOrCtrl+R", role: "forceReload" },
			{ en: "Developer Tools", de: "Entwickler-Tools", keys: "Alt+CmdOrCtrl+I", role: "toggleDevTools" },
			LINE,
			{ en: "Write Manifest", de: "Manifest schreiben", action: "write-manifest-file" },
			{ en: "Read Manifest", de: "Manifest lesen", action: "read-manifest-file" },
			{
				en: "Generate Diagnostic Bundle",
				de: "Diagnose-Bundle erzeugen",
				action: "generate-diagnostic-bundle",
			},
		],
	},
];
