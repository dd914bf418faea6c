import { html, type TemplateResult } from "lit-html";
import type { PageState } from "./store.ts";
import { t } from "./texts/texts.ts";

export function overview({ project }: PageState): TemplateResult {
	return html`
		<header class="group head">
			<div class="what"><p class="note">${t("eyebrow.project")}</p><h1 class="title">${project.name}</h1></div>
		</header>
	`;
}
