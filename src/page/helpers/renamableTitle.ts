import { html, type TemplateResult } from "lit-html";
import { createRef, ref } from "lit-html/directives/ref.js";
import type { HelpKey } from "../help/helpMode.ts";
import { state, update } from "../store.ts";
import { t } from "../texts/texts.ts";
import { leaveByKey } from "./controls.ts";

const field = createRef<HTMLInputElement>();

/** The name of what the pane shows. A click makes a field of it; an empty entry keeps the old name. */
export function renamableTitle(name: string, rename: (name: string) => void, help: HelpKey): TemplateResult {
	const title = html`<button class="title" title=${t("detail.rename")} @click=${startRenaming}>${name}</button>`;
	return html`<h1 data-help=${help}>${state.isRenaming ? nameField(name, rename) : title}</h1>`;
}

export function startRenaming(): void {
	update({ isRenaming: true });
	field.value?.select();
}

function nameField(name: string, rename: (name: string) => void): TemplateResult {
	const leave = ({ currentTarget }: Event) => {
		const entry = currentTarget instanceof HTMLInputElement && currentTarget.value.trim();
		if (entry && entry !== name) rename(entry);
		update({ isRenaming: false });
	};
	return html`
		<input
			class="title"
			style="max-width: 100%; field-sizing: content"
			aria-label=${t("detail.rename")}
			value=${name}
			${ref(field)}
			@keydown=${leaveByKey}
			@blur=${leave}
		>
	`;
}
