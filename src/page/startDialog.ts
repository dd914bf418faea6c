import { html, type TemplateResult } from "lit-html";
import { type PageState, update } from "./store.ts";
import { t } from "./texts/texts.ts";

export function startDialog({ newProject }: PageState): TemplateResult {
	const start = () => update({ newProject: { ...newProject, open: false } });
	return html`
		<div class="dialog" role="dialog">
			<h1 class="title">${t("np.title")}</h1>
			<button class="button" @click=${start}>${t("np.emptySetlist")}</button>
		</div>
	`;
}
