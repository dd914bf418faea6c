import { html, nothing, type TemplateResult } from "lit-html";
import { createRef, ref } from "lit-html/directives/ref.js";
import { blankPage, icon, progressBar } from "./helpers/controls.ts";
import { overview } from "./project/overview.ts";
import { chooseManual } from "./setlist/setlistCommands.ts";
import { chooseAnalyse } from "./setlist/songAnalysis.ts";
import { activeSong } from "./song/songCommands.ts";
import { songDetail } from "./song/songDetail.ts";
import type { AnalysisProgress, PageState } from "./store.ts";
import { t } from "./texts/texts.ts";

export function mainPane(state: PageState): TemplateResult {
	return html`<main class="pane">${pageOfPhase(state)}</main>`;
}

function pageOfPhase(state: PageState): TemplateResult | typeof nothing {
	switch (state.phase) {
		case "empty":
			return state.newProject.open ? nothing : blankPage("note", t("empty.title"), t("empty.sub"));
		case "imported":
			return choicePage();
		case "analyzing":
			return analysisPage(state.progress);
		case "ready": {
			const song = activeSong();
			return song ? songDetail(song, state) : overview(state);
		}
	}
}

const deepAnalysis = createRef<HTMLInputElement>();

function choicePage(): TemplateResult {
	const [question, rest] = t("choice.title").split("\n");
	return html`
		<div class="blank">
			<h1 class="title">${question}<br>${rest}</h1>
			<p class="soft">${t("choice.sub")}</p>
			<div class="panels">
				<button
					class="pad primary"
					data-help="choice-analyse"
					@click=${() => chooseAnalyse(deepAnalysis.value?.checked, { onlyUnheard: true })}
				>
					${icon("spark", { large: true })}
					<b>${t("choice.analyse.ttl")}</b><span>${t("choice.analyse.ds")}</span>
				</button>
				<button class="pad" data-help="choice-manual" @click=${chooseManual}>
					${icon("pencil", { large: true })}
					<b>${t("choice.manual.ttl")}</b><span>${t("choice.manual.ds")}</span>
				</button>
			</div>
			<label class="group">
				<input type="checkbox" ${ref(deepAnalysis)}><span>${t("choice.deep.label")}</span>
			</label>
		</div>
	`;
}

function analysisPage({ current, total, label, barPercent, dots }: AnalysisProgress): TemplateResult {
	const songs = total > 0 ? t("analyzing.songs", { n: total }) : t("analyzing.audio");
	return html`
		<div class="blank">
			<p class="facts soft">${t("analyzing.title")}</p>
			<h1 class="title">${label ? [label, waitingDots(dots)] : songs}</h1>
			${progressBar(barPercent / 100, t("analyzing.title"))}
			${total > 0 ? html`<p class="facts soft"><b>${Math.min(current + 1, total)}</b> / ${total}</p>` : nothing}
		</div>
	`;
}

/** The missing ones keep their place, so that the name before them stands still. */
function waitingDots(count: number): TemplateResult {
	return html`${".".repeat(count)}<span style="visibility: hidden">${".".repeat(3 - count)}</span>`;
}
