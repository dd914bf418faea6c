import { html, type TemplateResult } from "lit-html";
import { t } from "../texts/texts.ts";

/** A folder that the user chooses in the system's dialog. */
export function placeField(path: string | null, choose: () => void): TemplateResult {
	return html`
		<div class="group">
			<b class="all">${t("np.location")}</b>
			<span class="field what">${path ? chosenPlace(path) : t("np.notChosen")}</span>
			<button type="button" class="button" @click=${choose}>${t("np.browse")}</button>
		</div>
	`;
}

function chosenPlace(path: string): TemplateResult {
	return html`<span class="cut" style="color: var(--text)" title=${path}>${path}</span>`;
}
