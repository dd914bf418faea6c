import { html, nothing, render, type TemplateResult } from "lit-html";
import type { SetlistSong } from "../planning/setlist/setlistSong.ts";
import { consentDialog } from "./consent/consentDialog.ts";
import { cuePointsDialog } from "./export/deskExportDialog.ts";
import { exportDialog } from "./export/exportDialog.ts";
import { dismissExport } from "./export/exportFlow.ts";
import { lightshowDialog } from "./export/lightshowDialog.ts";
import { closeLightshowWizard } from "./export/lightshowWizard.ts";
import { statusBar, statusPopover } from "./export/statusBar.ts";
import { helpBox } from "./help/helpBox.ts";
import { endHelp, explain } from "./help/helpMode.ts";
import { once, watchClicks } from "./helpers/clicks.ts";
import { icon } from "./helpers/controls.ts";
import { isTyping, keepEntry, restoreEntry, watchEntries } from "./helpers/entries.ts";
import { drawKeepingFocus, watchFocus } from "./helpers/keepFocus.ts";
import { mainPane } from "./mainPane.ts";
import { hideNotice, undoLatest } from "./notices.ts";
import { closeStartDialog, startDialog } from "./project/startDialog.ts";
import { answerQuestion, questionDialog } from "./question.ts";
import { allOpenGroupHints, dismissGroupHints } from "./setlist/groupingHints.ts";
import { navigateSongList } from "./setlist/setlistCommands.ts";
import { sidebar } from "./setlist/sidebar.ts";
import { closeSettingsModal, settingsDialog } from "./settings/settingsDialog.ts";
import { followSectionsEditor } from "./song/sections/openEditor.ts";
import { togglePlay } from "./song/sections/player.ts";
import { addAtPlayhead, deleteSelected, undoEdit } from "./song/sections/sectionCommands.ts";
import { focusSectionName } from "./song/sections/tabSections.ts";
import { activeSong } from "./song/songCommands.ts";
import { type PageState, state, subscribe, topmostDialog, update } from "./store.ts";
import { t } from "./texts/texts.ts";
import { tourCard } from "./tutorial/tourCard.ts";
import { stepTour } from "./tutorial/tutorial.ts";
import { updateStrip } from "./updates/updates.ts";

/**
 * The whole page is this one template of the state, drawn again after every change. A view is a function
 * from the state to its part of the page, in a file of its own; its events call commands, and commands
 * change the state through the store. What a view or command has to decide is a function without a page.
 */
function page(state: PageState): TemplateResult {
	const dialog = topmostDialog(state);
	return html`
		${updateStrip(state)}
		<div class="window" ?data-helping=${state.help !== null}>
			<div style="display: contents" ?inert=${dialog !== null}>
				${titleBar(state)} ${sidebar(state)} ${mainPane(state)} ${state.help ? nothing : hintBar()}
				${statusBar(state)} ${statusPopover(state)}
			</div>
			${dialog === "tour" ? tourCard(state) : dialog && html`<div class="overlay">${DIALOGS[dialog](state)}</div>`}
			${helpBox(state)}
		</div>
	`;
}

const DIALOGS = {
	consent: consentDialog,
	question: questionDialog,
	settings: settingsDialog,
	start: startDialog,
	lightshow: lightshowDialog,
	cuePoints: cuePointsDialog,
	export: exportDialog,
};

const SAVE_TEXTS = {
	saving: "save.status.saving",
	saved: "save.status.saved",
	error: "save.status.error",
} as const;

function titleBar({ project, saveStatus, appVersion }: PageState): TemplateResult {
	// Only there do the window's buttons lie on the page.
	const isMacWindow = /Macintosh.*Electron/.test(navigator.userAgent);
	return html`
		<header
			class="titlebar soft"
			style=${isMacWindow ? nothing : "padding-left: calc(20px + var(--menubar, 0px))"}
			title=${appVersion ? `GigLoom ${appVersion}` : nothing}
		>
			<span class="program">GigLoom — </span><b class="cut" title=${project.name}>${project.name}</b>
			${
				saveStatus &&
				html`<span style=${saveStatus === "error" ? "color: var(--bad)" : nothing}>${t(SAVE_TEXTS[saveStatus])}</span>`
			}
		</header>
	`;
}

function hintBar(): TemplateResult | typeof nothing {
	const hints = allOpenGroupHints();
	if (hints.length === 0) return nothing;
	return html`
		<div class="popover start">
			<header class="group">
				${icon("warn", { tone: "warn" })}<b class="what">${t("grouphints.title")}</b>
				<button class="button" @click=${() => dismissGroupHints(hints)}>${t("grouphints.allSeen")}</button>
			</header>
			<div style="max-height: 30vh; overflow: auto">
				${hints.map(
					(hint) => html`
						<div class="row">
							<p class="what">${hint.text}<small>${hint.files.join(" · ")}</small></p>
							<button class="button" @click=${once(() => dismissGroupHints([hint]))}>${t("grouphints.seen")}</button>
						</div>
					`,
				)}
			</div>
		</div>
	`;
}

let isDrawing = false;
let isOutdated = false;

/** A field that disappears while it is drawn stores its entry, which would start the next drawing inside. */
export function renderAll(): void {
	isOutdated = true;
	if (isDrawing) return;
	isDrawing = true;
	try {
		while (isOutdated) {
			isOutdated = false;
			keepEntry(() => drawKeepingFocus(() => render(page(state), document.body)));
		}
	} finally {
		isDrawing = false;
	}
}

/** The song whose sections are on screen: no dialog lies over them. */
function songInSectionsEditor(state: PageState): SetlistSong | null {
	const isOpen = state.phase === "ready" && state.activeTab === "sections" && topmostDialog(state) === null;
	return isOpen ? activeSong() : null;
}

export function bindPage(): void {
	watchFocus();
	watchEntries();
	watchClicks();
	subscribe((state) => followSectionsEditor(songInSectionsEditor(state)));
	document.addEventListener("pointerover", explain);
	document.addEventListener("focusin", explain);
	document.addEventListener("focusin", noteRing);
	document.addEventListener("keydown", editSections);
	document.addEventListener("keydown", undoByKey);
	document.addEventListener("keydown", moveThroughSetlist);
	document.addEventListener("keydown", ({ key }) => {
		if (key === "Escape") closeTopmost(state);
		else if (key === "ArrowRight") stepTour(1);
		else if (key === "ArrowLeft") stepTour(-1);
	});
	document.addEventListener("click", (event) => {
		// The button that was clicked may have gone with its hint.
		const isInside = event
			.composedPath()
			.some((place) => place instanceof Element && place.matches(".status, #export-status"));
		if (state.statusOpen && !isInside) update({ statusOpen: false });
	});
	addEventListener("keydown", keepFader);
	// A file that misses the setlist must not replace the page, and the pointer says so.
	addEventListener("drop", (event) => event.preventDefault());
	addEventListener("dragover", (event) => {
		if (event.defaultPrevented) return;
		event.preventDefault();
		if (event.dataTransfer) event.dataTransfer.dropEffect = "none";
	});
}

/** The browser moves a fader by every arrow key, also by those of the menu, which has had its turn before. */
function keepFader(event: KeyboardEvent): void {
	const isShortcut = event.ctrlKey || event.metaKey || event.altKey;
	if (isShortcut && event.target instanceof HTMLInputElement && event.target.type === "range") {
		event.preventDefault();
	}
}

function closeTopmost(shown: PageState): void {
	const {
		tour,
		question,
		settingsTab,
		newProject,
		lightshowWizard,
		export: { status },
		statusOpen,
		help,
	} = shown;
	if (restoreEntry() || hideNotice()) return;
	if (tour) tour.end();
	else if (question) answerQuestion(false);
	else if (settingsTab) closeSettingsModal();
	else if (newProject.open) closeStartDialog();
	else if (lightshowWizard) closeLightshowWizard();
	else if (status === "done" || status === "error") dismissExport();
	else if (statusOpen) update({ statusOpen: false });
	else if (help) endHelp();
}

/** The arrow keys belong to whatever has the focus; without any, to the setlist. */
function moveThroughSetlist(event: KeyboardEvent): void {
	const delta = event.key === "ArrowDown" ? 1 : event.key === "ArrowUp" ? -1 : 0;
	const isFree = state.phase === "ready" && state.songs.length > 0 && topmostDialog(state) === null;
	const focused = document.activeElement;
	const row = focused?.closest(".song");
	const isForMenu = event.ctrlKey || event.metaKey;
	if (delta === 0 || isForMenu || !isFree || !(row || focused === document.body)) return;
	event.preventDefault();
	const rows = [...document.querySelectorAll(".song")];
	navigateSongList(delta, row ? rows.indexOf(row) : -1);
	showActiveSong();
}

function showActiveSong(): void {
	const row = document.querySelector('.song[aria-current="true"]');
	row?.scrollIntoView({ block: "nearest" });
	// The keyboard's place in the list moves along.
	if (document.activeElement?.closest(".setlist")) row?.querySelector("button")?.focus();
}

const SECTION_KEYS: ReadonlyMap<string, () => void> = new Map([
	["Backspace", deleteSelected],
	["n", addAtPlayhead],
	["N", addAtPlayhead],
	[" ", togglePlay],
]);
/** With Ctrl or Cmd, also while a name is typed. */
const SECTION_SHORTCUTS: ReadonlyMap<string, () => unknown> = new Map([
	["r", focusSectionName],
	["R", focusSectionName],
	// A half-typed name is the last thing that was done.
	["z", () => restoreEntry() || undoLatest() || undoEdit()],
]);

function editSections(event: KeyboardEvent): void {
	if (!songInSectionsEditor(state)) return;
	const { key, target, ctrlKey, metaKey, altKey, repeat } = event;
	const isShortcut = ctrlKey || metaKey;
	const isTaken = target === ringed && (key === " " || isTypingTarget(target));
	if (!isShortcut && (altKey || isTaken)) return;
	const command = isShortcut ? SECTION_SHORTCUTS.get(letterOf(event)) : SECTION_KEYS.get(key);
	if (!command) return;
	event.preventDefault();
	// Otherwise the ring would come to where the last click was.
	if (target instanceof HTMLElement && target !== ringed) target.blur();
	if (!repeat) command();
}

/** Text fields and the sections have an undo of their own. */
function undoByKey(event: KeyboardEvent): void {
	const isUndo = (event.ctrlKey || event.metaKey) && letterOf(event) === "z";
	if (isUndo && !event.defaultPrevented && !isTyping() && undoLatest()) event.preventDefault();
}

/** A capital one with Shift, also where a Mac names the small one for Cmd, or Caps Lock swaps them. */
function letterOf({ key, shiftKey }: KeyboardEvent): string {
	return shiftKey ? key.toUpperCase() : key.toLowerCase();
}

/** The control that shows the keyboard's ring. A click gives it to text fields alone, but the focus to all. */
let ringed: EventTarget | null = null;

function noteRing({ target }: FocusEvent): void {
	ringed = target instanceof Element && target.matches(":focus-visible") ? target : null;
}

/** Letters belong to it while it has the focus. */
function isTypingTarget(target: EventTarget | null): boolean {
	return (
		target instanceof HTMLElement && (target.matches("input, textarea, select") || target.isContentEditable)
	);
}
