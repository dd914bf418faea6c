import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { missingValues } from "../export/exportStatus.ts";
import { icon } from "../helpers/controls.ts";
import { fmtDuration, totalDuration, twoDigits } from "../helpers/durations.ts";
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
import { addEmptySlot, deleteSong, selectSong } from "./setlistCommands.ts";
import { openFiles, openFolder } from "./stemImport.ts";

export function sidebar(state: PageState): TemplateResult {
	return html`<aside class="sidebar">${state.phase === "empty" ? emptySetlist(state) : setlist(state)}</aside>`;
}

function emptySetlist({ filesOver }: PageState): TemplateResult {
	const [invitation, rest] = t("sidebar.dropFiles").split("\n");
	return html`
		<header class="group"><h2 class="heading">${t("sidebar.emptySetlist")}</h2></header>
		<button
			class="blank dashed"
			?data-over=${filesOver}
			@click=${openFiles}
			@dragover=${offerFiles}
			@dragleave=${leaveSetlist}
			@drop=${dropFiles}
		>
			${icon("up", { large: true })}
			<span><b>${invitation}</b><br>${rest}</span>
		</button>
		<footer class="group">
			<button class="button primary what" @click=${openFiles}>${icon("note")}${t("btn.openFiles")}</button>
			<button class="button what" @click=${openFolder}>${icon("folder")}${t("btn.openFolder")}</button>
		</footer>
	`;
}

function setlist(state: PageState): TemplateResult {
	const { songs, phase, filesOver } = state;
	const unit = songs.length === 1 ? t("unit.song.one") : t("unit.song.many");
	return html`
		<header class="group">
			<h2 class="heading what">${t("sidebar.setlist")}</h2>
			<span class="note">${songs.length} ${unit} · ${fmtDuration(totalDuration(songs))}</span>
		</header>
		<ol
			class="setlist"
			?inert=${phase !== "ready"}
			?data-over=${filesOver}
			@dragover=${offerFiles}
			@dragleave=${leaveSetlist}
			@drop=${dropFiles}
		>
			${repeat(
				songs,
				({ id }) => id,
				(song, index) => songRow(state, song, index),
			)}
		</ol>
		${foot(state)}
	`;
}

function foot({ phase }: PageState): TemplateResult | typeof nothing {
	if (phase === "imported") return html`<p class="row note">${icon("lock")}${t("sidebar.lockHint")}</p>`;
	if (phase === "analyzing") return nothing;
	return html`
		<footer class="group">
			<button class="button dashed what" @click=${addSlotInView}>${t("sidebar.addSlot")}</button>
		</footer>
	`;
}

/** A long setlist may be scrolled elsewhere. */
function addSlotInView(): void {
	addEmptySlot();
	document.querySelector(".song:last-child")?.scrollIntoView({ block: "nearest" });
}

function songRow(state: PageState, song: SetlistSong, index: number): TemplateResult {
	const { id, name } = song;
	return html`
		<li
			class="song"
			draggable="true"
			aria-current=${id === state.activeSongId}
			?data-held=${id === state.draggedSongId}
			?data-target=${id === state.targetSongId}
			@dragstart=${(event: DragEvent) => holdSong(event, id)}
			@dragover=${(event: DragEvent) => offerPlace(event, id)}
			@dragend=${releaseSong}
			@drop=${(event: DragEvent) => dropSong(event, id)}
		>
			<span class="song-number">${twoDigits(index + 1)}</span>
			<svg class="icon song-grip" aria-hidden="true"><use href="#i-grip"></use></svg>
			<button class="song-name cut" title=${name} @click=${() => selectSong(id)}>${name}</button>
			${openHintsForSong(song).length > 0 ? flag() : nothing}
			${songMeta(state, song)}
			<button class="button square song-remove" title=${t("song.remove")} @click=${() => deleteSong(id)}>
				${icon("close")}
			</button>
		</li>
	`;
}

function flag(): TemplateResult {
	return html`<svg class="icon" style="--tone: var(--warn)">
		<title>${t("grouphints.flag")}</title><use href="#i-warn"></use>
	</svg>`;
}

/** Reads "128 BPM · F# Min"; red while the song keeps the show from being exported. */
function songMeta({ phase }: PageState, song: SetlistSong): TemplateResult {
	const { bpm, durationSeconds } = song;
	const keyText = songKeyText(song);
	const isKnown = (bpm ?? keyText) !== null;
	const none = phase === "analyzing" && !isKnown ? html`<i class="badge">&emsp;&emsp;</i>` : "–";
	const isIncomplete = phase === "ready" && missingValues(song).length > 0;
	return html`
		<p class="song-meta note" style=${isIncomplete ? "--tone: var(--bad)" : nothing}>
			<span class="song-tempo">${bpm ?? none}</span> <span class="song-unit">BPM</span><span hidden> · </span>
			<span class="song-key">${keyText ?? none}${isKnown ? "" : ` · ${fmtDuration(durationSeconds)}`}</span>
		</p>
	`;
}
