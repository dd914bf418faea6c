import { html, nothing, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import { focusWhenShown, icon, progressBar } from "../helpers/controls.ts";
import { isMac } from "../helpers/system.ts";
import type { ExportState, PageState } from "../store.ts";
import { type TextKey, t, tExact } from "../texts/texts.ts";
import { isCuePointsExportStale, isLightshowExportStale } from "./deskExports.ts";
import { dismissExport, openExportInAbleton, revealExportFolder, startExport } from "./exportFlow.ts";

export function exportDialog({ export: shown, project }: PageState): TemplateResult {
	return html`<div class="dialog" role="dialog" aria-labelledby="export-title">${CONTENTS[shown.status](shown, project.name)}</div>`;
}

const CONTENTS = {
	idle: () => nothing,
	running: runningExport,
	done: finishedExport,
	error: failedExport,
};

/** An export cannot be stopped half-way. */
function runningExport({ stage, percent }: ExportState): TemplateResult {
	const title = tExact(`export.stage.${stage}.title`) ?? t("export.running.title");
	return html`
		<h1 class="title" id="export-title">${title}</h1>
		${progressBar(percent / 100, title)}
		<p class="facts soft group">
			<span class="what">${tExact(`export.stage.${stage}.label`)}</span><b>${Math.round(percent)}%</b>
		</p>
	`;
}

function finishedExport({ notes, missingStems }: ExportState, projectName: string): TemplateResult {
	const unit = notes.length === 1 ? t("export.note.one") : t("export.note.many");
	const sign =
		missingStems > 0
			? icon("warn", { tone: "warn", large: true })
			: icon("check", { tone: "good", large: true });
	return html`
		<header class="group">
			${sign}
			<h1 class="title what" id="export-title">${t("export.done.title")}</h1>
			<button class="button quiet square" aria-label=${t("common.close")} @click=${dismissExport}>
				${icon("close")}
			</button>
		</header>
		<p class="soft">${projectName}${notes.length > 0 ? ` · ${notes.length} ${unit}` : nothing}</p>
		${missingStems > 0 ? html`<p><b>${describeMissing(missingStems)}</b></p>` : nothing}
		${noteList(notes)}
		${isLightshowExportStale() ? deskNote("export.lightshowStale") : nothing}
		${isCuePointsExportStale() ? deskNote("export.cuePointsStale") : nothing}
		<footer class="group">
			<span class="what"></span>
			<button class="button" @click=${revealExportFolder}>${t(revealText())}</button>
			<button class="button primary" ${ref(focusWhenShown)} @click=${openExportInAbleton}>
				${t("export.openAbleton")}
			</button>
		</footer>
	`;
}

/** The system's own name for it. */
function revealText(): TextKey {
	if (isMac()) return "export.reveal";
	return navigator.userAgent.includes("Windows") ? "export.reveal.windows" : "export.reveal.other";
}

function describeMissing(n: number): string {
	return n === 1 ? t("export.missing.one") : t("export.missing.many", { n });
}

function deskNote(text: TextKey): TemplateResult {
	return html`<p class="row">${icon("warn", { tone: "warn" })}<span>${t(text)}</span></p>`;
}

function failedExport({ error, notes }: ExportState): TemplateResult {
	return html`
		<header class="group">
			${icon("warn", { tone: "bad", large: true })}
			<h1 class="title what" id="export-title">${t("export.error.title")}</h1>
		</header>
		<p>${error}</p>
		${noteList(notes)}
		<footer class="group">
			<span class="what"></span>
			<button class="button" @click=${dismissExport}>${t("common.close")}</button>
			<button class="button primary" ${ref(focusWhenShown)} @click=${startExport}>${t("export.retry")}</button>
		</footer>
	`;
}

function noteList(notes: readonly string[]): TemplateResult | typeof nothing {
	if (notes.length === 0) return nothing;
	return html`
		<ul class="card" style="max-height: 50vh; overflow: auto">
			${notes.map((note) => html`<li class="row">${note}</li>`)}
		</ul>
	`;
}
