import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { twoDigits } from "../../core/text.ts";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { type AnalysisScope, songsToAnalyse } from "../../planning/setlist/songsToAnalyse.ts";
import { once } from "../helpers/clicks.ts";
import { icon } from "../helpers/controls.ts";
import { fmtDuration, totalDuration } from "../helpers/durations.ts";
import { songKeyText } from "../song/songTexts.ts";
import type { PageState } from "../store.ts";
import { t } from "../texts/texts.ts";
import {
	dropFiles,
	dropSong,
	holdSong,
	leaveSetlist,
	offerFiles,
	offerPlace,
	releaseSong,
} from "./dragging.ts";
import { openHintsForSong } from "./groupingHints.ts";
import { addEmptySlot, removeSong, selectSong } from "./setlistCommands.ts";
import { chooseAnalyse } from "./songAnalysis.ts";
import { openFiles, openFolder, showLastSong } from "./stemImport.ts";

const NEW_SONGS: AnalysisScope = { onlyUnanalyzed: true };

/** Songs can be dropped everywhere in it, unless an analysis is under way. */
export function sidebar(state: PageState): TemplateResult {
	const { songs, phase } = state;
	const isEmpty = songs.length === 0;
	return html`
		<aside class="sidebar" @dragenter=${offerFiles} @dragover=${offerFiles} @dragleave=${leaveSetlist} @drop=${dropFiles}>
			${heading(songs)}
			${isEmpty ? dropZone(state) : setlist(state)}
			${phase === "imported" ? html`<p class="row note">${icon("lock")}${t("sidebar.lockHint")}</p>` : nothing}
			${phase === "analyzing" ? nothing : importButtons(isEmpty)}
			${phase === "ready" ? [slotButton(), analyseButton(songs)] : nothing}
		</aside>
	`;
}

function heading(songs: readonly SetlistSong[]): TemplateResult {
	const unit = songs.length === 1 ? t("unit.song.one") : t("unit.song.many");
	return html`
		<header class="group">
			<h2 class="heading what">${songs.length === 0 ? t("sidebar.emptySetlist") : t("sidebar.setlist")}</h2>
			${
				songs.length === 0
					? nothing
					: html`<span class="note">${songs.length} ${unit} · ${fmtDuration(totalDuration(songs))}</span>`
			}
		</header>
	`;
}

function dropZone({ filesOver, runningImports }: PageState): TemplateResult {
	const [invitation, rest] = t("sidebar.dropFiles").split("\n");
	return html`
		<button class="blank dashed" data-help="dropzone" ?data-over=${filesOver || runningImports > 0} @click=${openFiles}>
			${icon("up", { large: true })}
			<span><b>${invitation}</b><br>${rest}</span>
		</button>
	`;
}

function setlist(state: PageState): TemplateResult {
	const { songs, phase, filesOver, runningImports } = state;
	return html`
		<ol class="setlist" ?inert=${phase !== "ready"} ?data-over=${filesOver || runningImports > 0}>
			${repeat(
				songs,
				({ id }) => id,
				(song, index) => songRow(state, song, index),
			)}
		</ol>
	`;
}

function importButtons(isFirstStep: boolean): TemplateResult {
	return html`
		<footer class="group">
			<button
				class=${isFirstStep ? "button primary what" : "button what"}
				data-help="open-files"
				@click=${openFiles}
			>
				${icon("note")}${t("btn.openFiles")}
			</button>
			<button class="button what" data-help="open-folder" @click=${openFolder}>
				${icon("folder")}${t("btn.openFolder")}
			</button>
		</footer>
	`;
}

function slotButton(): TemplateResult {
	return html`
		<footer class="group">
			<button class="button dashed what" data-help="add-slot" @click=${once(addSlotInView)}>
				${t("sidebar.addSlot")}
			</button>
		</footer>
	`;
}

/** Songs that came after the first analysis have no tempo yet, and without one there is no export. */
function analyseButton(songs: readonly SetlistSong[]): TemplateResult | typeof nothing {
	if (songsToAnalyse(songs, NEW_SONGS).length === 0) return nothing;
	return html`
		<footer class="group">
			<button class="button primary what" data-help="choice-analyse" @click=${() => chooseAnalyse(false, NEW_SONGS)}>
				${icon("spark")}${t("sidebar.analyzeNew")}
			</button>
		</footer>
	`;
}

/** A long setlist may be scrolled elsewhere. */
function addSlotInView(): void {
	addEmptySlot();
	showLastSong();
}

function songRow(state: PageState, song: SetlistSong, index: number): TemplateResult {
	const { id, name } = song;
	const isChosen = id === state.activeSongId;
	// One row takes part in Tab; the arrow keys lead to the others.
	const tabIndex = isChosen || (index === 0 && state.activeSongId === null) ? 0 : -1;
	return html`
		<li
			class="song"
			draggable="true"
			data-help="song-row"
			aria-current=${isChosen}
			?data-held=${id === state.draggedSongId}
			?data-target=${id === state.targetSongId}
			@dragstart=${(event: DragEvent) => holdSong(event, id)}
			@dragenter=${(event: DragEvent) => offerPlace(event, id)}
			@dragover=${(event: DragEvent) => offerPlace(event, id)}
			@dragend=${releaseSong}
			@drop=${(event: DragEvent) => dropSong(event, id)}
		>
			<span class="song-number">${twoDigits(index + 1)}</span>
			<svg class="icon song-grip" aria-hidden="true"><use href="#i-grip"></use></svg>
			<button class="song-name cut" title=${name} tabindex=${tabIndex} @click=${once((event) => choose(event, id))}>
				${name}
			</button>
			${openHintsForSong(song).length > 0 ? flag() : nothing}
			${songMeta(state, song)}
			<button
				class="button square song-remove"
				title=${t("song.remove")}
				aria-label="${t("song.remove")}: ${name}"
				tabindex=${tabIndex}
				@click=${() => removeInPlace(song, index)}
			>
				${icon("close")}
			</button>
		</li>
	`;
}

function choose({ target }: MouseEvent, id: string): void {
	selectSong(id);
	// Half of it may lie beyond the list's edge.
	if (target instanceof Element) target.closest(".song")?.scrollIntoView({ block: "nearest" });
}

/** The keyboard goes on with the next song. */
async function removeInPlace(song: SetlistSong, index: number): Promise<void> {
	if (!(await removeSong(song))) return;
	const names = document.querySelectorAll<HTMLElement>(".song-name");
	(names[index] ?? names[index - 1])?.focus();
}

function flag(): TemplateResult {
	return html`<svg class="icon" style="--tone: var(--warn)">
		<title>${t("grouphints.flag")}</title><use href="#i-warn"></use>
	</svg>`;
}

/** Reads "128 BPM · F# Min". What keeps the show from being exported is red. */
function songMeta({ phase }: PageState, song: SetlistSong): TemplateResult {
	const { bpm, durationSeconds } = song;
	const keyText = songKeyText(song);
	const isKnown = (bpm ?? keyText) !== null;
	const none = phase === "analyzing" && !isKnown ? html`<i class="badge">&emsp;&emsp;</i>` : "–";
	const markIf = (isMissing: boolean, mark: string) => (phase === "ready" && isMissing ? mark : nothing);
	const length = html`
		<span style=${markIf(!durationSeconds, "color: var(--bad)")}>${fmtDuration(durationSeconds)}</span>
	`;
	return html`
		<p class="song-meta note" style=${markIf(!bpm, "--tone: var(--bad)")}>
			<span class="song-tempo">${bpm ?? none}</span> <span class="song-unit">BPM</span><span hidden> · </span>
			<span class="song-key">${keyText ?? none}${isKnown && durationSeconds ? nothing : [" · ", length]}</span>
		</p>
	`;
}
