import { html, nothing, type TemplateResult } from "lit-html";
import { progressBar } from "../helpers/controls.ts";
import type { PageState } from "../store.ts";
import { t } from "../texts/texts.ts";

/** While an export for the lighting desk mixes its songs. */
export function runningDeskExport(song: number, total: number): TemplateResult {
	return html`
		<h1 class="title">${t("light.running")}</h1>
		${progressBar((song - 1) / total, t("light.running"))}
		<p class="facts soft"><b>${song}</b> / ${total}</p>
	`;
}

export function cuePointsDialog({ cuePointsSong, songs }: PageState): TemplateResult | typeof nothing {
	if (!cuePointsSong) return nothing;
	return html`
		<div class="dialog" role="dialog" aria-label=${t("cue.export.title")}>
			${runningDeskExport(cuePointsSong, songs.length)}
		</div>
	`;
}
