import type { MenuAction, MenuChoice } from "../../main/bridge.ts";
import { openCuePointsExport } from "../export/cuePointsExport.ts";
import { startExport } from "../export/exportFlow.ts";
import { openLightshowExportWizard } from "../export/lightshowWizard.ts";
import { isTyping, storeEntry } from "../helpers/entries.ts";
import { applyLanguage, toggleTheme } from "../helpers/preferences.ts";
import { startRenaming } from "../helpers/renamableTitle.ts";
import { showNotice } from "../notices.ts";
import { isRefusedForNow, openProjectViaDialog, saveByHand } from "../project/projectFile.ts";
import { showProjectFolder } from "../project/shownPlaces.ts";
import { openNewProjectModal, saveProjectAs } from "../project/startDialog.ts";
import { ask } from "../question.ts";
import { addEmptySlot, moveSongBy, removeSong } from "../setlist/setlistCommands.ts";
import { chooseAnalyse } from "../setlist/songAnalysis.ts";
import { importZipArchive, openFiles, openFolder } from "../setlist/stemImport.ts";
import { openSettingsModal } from "../settings/settingsDialog.ts";
import { activeSong } from "../song/songCommands.ts";
import { state, topmostDialog, update } from "../store.ts";
import { t } from "../texts/texts.ts";
import { checkForUpdates } from "../updates/updates.ts";
import { devGenerateDiagnosticBundle, devReadManifest, devWriteManifest } from "./projectFiles.ts";
import {
	openExistingAlsInAbleton,
	rerunCueClickOnCurrentAls,
	showLatestSet,
	showTimecodeMap,
} from "./projectSet.ts";

interface Command {
	run: () => unknown;
	/** The first one that is missing is told instead. */
	needs: Need[];
	/** It changes the project or starts work, which nothing does while other work runs. */
	waitsForWork?: true;
	/** A text field has its own meaning for the keys. */
	editsText?: true;
}

type Need = keyof typeof MISSING;

/** What to tell the user while something is missing; null when it is there. */
const MISSING = {
	/** Whoever still reads the legal texts or takes the tour has not begun to work. */
	noIntroduction: () => (state.consent || state.tour ? t("busy.dialog") : null),
	/** Behind a dialog the project stays as it is, and no work starts. */
	noDialog: () => (topmostDialog(state) ? t("busy.dialog") : null),
	/** The settings open over every other dialog. */
	noQuestion: () => (state.question ? t("busy.dialog") : null),
	/** The start dialog leads to another project itself. */
	noOtherDialog: () => (isStartDialog() ? null : MISSING.noDialog()),
	folder: () => (state.project.path ? null : t("menu.needs.folder")),
	songs: () => (state.songs.length > 0 ? null : t("status.addSongs")),
	/** Until the user has chosen how to begin, the setlist is locked. */
	openSetlist: () => {
		if (state.phase === "empty") return t("empty.sub");
		return state.phase === "imported" ? t("sidebar.lockHint") : null;
	},
	song: () => (activeSong() ? null : t("menu.needs.song")),
};

const always = (run: () => unknown): Command => ({ run, needs: [] });

const anytime = (run: () => unknown, ...needs: Need[]): Command => ({
	run,
	needs: ["noIntroduction", ...needs],
});

const whenFree = (run: () => unknown, ...needs: Need[]): Command => ({
	run,
	needs: ["noDialog", ...needs],
	waitsForWork: true,
});

const COMMANDS: Record<MenuAction, Command> = {
	"set-language-de": always(() => applyLanguage("de")),
	"set-language-en": always(() => applyLanguage("en")),
	"toggle-theme": always(toggleTheme),
	"check-for-updates": anytime(checkForUpdates),
	"open-settings": anytime(openSettingsModal, "noQuestion"),

	"new-project": { run: openNewProjectModal, needs: ["noOtherDialog"], waitsForWork: true },
	"open-project": { run: openProjectViaDialog, needs: ["noOtherDialog"], waitsForWork: true },
	"save-project": anytime(saveByHand, "folder"),
	"save-project-as": whenFree(saveProjectAs),
	"reveal-project-folder": anytime(() => showProjectFolder(state.project.path ?? ""), "folder"),

	"lightshow-export-wizard": whenFree(openLightshowExportWizard),
	"cuepoints-export-wizard": whenFree(openCuePointsExport),

	"import-folder": whenFree(openFolder),
	"import-stems": whenFree(openFiles),
	"import-zip": whenFree(importZipArchive, "folder"),

	"edit-project-name": whenFree(focusProjectNameField, "openSetlist"),
	"add-song": whenFree(addEmptySlot, "openSetlist"),
	"delete-selected-song": { ...whenFree(removeActiveSong, "openSetlist", "song"), editsText: true },
	"move-song-up": { ...whenFree(() => moveSongBy(-1), "openSetlist", "song"), editsText: true },
	"move-song-down": { ...whenFree(() => moveSongBy(1), "openSetlist", "song"), editsText: true },
	"analyze-map": whenFree(() => chooseAnalyse(false, { onlyUnanalyzed: true }), "songs"),
	"analyze-all-songs": whenFree(() => chooseAnalyse(false, { force: true }), "songs"),
	"clear-setlist": whenFree(clearSetlistWithConfirm, "songs"),

	"simple-create-als-and-open": whenFree(startExport),
	"create-ableton": whenFree(startExport),
	"open-existing-als-in-ableton": whenFree(openExistingAlsInAbleton, "folder"),
	"reveal-als-in-finder": anytime(showLatestSet, "folder"),
	"reveal-ltc-map": anytime(showTimecodeMap, "folder"),
	"rerun-cue-click": whenFree(rerunCueClickOnCurrentAls, "folder"),

	"write-manifest-file": whenFree(devWriteManifest, "folder"),
	"read-manifest-file": anytime(devReadManifest, "folder"),
	"generate-diagnostic-bundle": anytime(devGenerateDiagnosticBundle),
};

/** The one gate between the menu and the page's commands. */
export function handleMenuAction({ action, byKey }: MenuChoice): void {
	if (!Object.hasOwn(COMMANDS, action)) {
		console.warn("[GigLoom] Menü-Aktion (noch nicht verdrahtet):", action);
		return;
	}
	const { run, needs, waitsForWork, editsText } = COMMANDS[action];
	if ((byKey && editsText && isTyping()) || (waitsForWork && isRefusedForNow())) return;
	// The menu leaves the keyboard where it is, and an entry there belongs to the project, too.
	if (waitsForWork) storeEntry();
	const missing = needs.find((need) => MISSING[need]() !== null);
	if (!missing) run();
	else {
		const holds = () => MISSING[missing]() !== null;
		showNotice("info", t("busy.title"), MISSING[missing]() ?? "", { holds });
	}
}

function isStartDialog(): boolean {
	return topmostDialog(state) === "start" && !state.newProject.savesAs;
}

function focusProjectNameField(): void {
	update({ activeSongId: null });
	startRenaming();
}

function removeActiveSong(): void {
	const song = activeSong();
	if (song) removeSong(song);
}

async function clearSetlistWithConfirm(): Promise<void> {
	const title = t("menu.clearSetlist");
	if (await ask(title, t("setlist.clearConfirm", { n: state.songs.length }), title)) {
		update({ songs: [], activeSongId: null, phase: "empty" });
	}
}
