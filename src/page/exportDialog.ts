import { html, type TemplateResult } from "lit-html";
import type { PageState } from "./store.ts";

export function exportDialog(_state: PageState): TemplateResult {
	return html`<div class="dialog" role="dialog"></div>`;
}
