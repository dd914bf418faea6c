import { html, type TemplateResult } from "lit-html";
import { createRef, ref } from "lit-html/directives/ref.js";
import type { HelpKey } from "../help/helpMode.ts";
import { state, update } from "../store.ts";
import { t } from "../texts/texts.ts";
import { afterClick } from "./clicks.ts";
import { leaveByKey } from "./controls.ts";
import { hasLeft } from "./entries.ts";

const title = createRef<HTMLButtonElement>();
const field = createRef<HTMLInputElement>();

/** The name of what the pane shows. A click makes a field of it; an empty entry keeps the old name. */
export function renamableTitle(name: string, rename: (name: string) => void, help: HelpKey): TemplateResult {
	return html`<h1 data-help=${help}>${state.isRenaming ? nameField(name, rename) : nameButton(name)}</h1>`;
}

export function startRenaming(): void {
	update({ isRenaming: true });
	field.value?.select();
}

function nameButton(name: string): TemplateResult {
	return html`
		<button class="title" title=${t("detail.rename")} ${ref(title)} @click=${startRenaming}>${name}</button>
	`;
}

function nameField(name: string, rename: (name: string) => void): TemplateResult {
	const store = ({ currentTarget }: Event) => {
		const entry = currentTarget instanceof HTMLInputElement && currentTarget.value.trim();
		if (entry && entry !== name) rename(entry);
	};
	return html`
		<input
			class="title"
			style="field-sizing: content"
			aria-label=${t("detail.rename")}
			value=${name}
			${ref(field)}
			@change=${store}
			@blur=${close}
			@keydown=${closeByKey}
		>
	`;
}

function close({ currentTarget }: Event): void {
	// The name can have more lines than its field.
	if (currentTarget && hasLeft(currentTarget)) afterClick(() => update({ isRenaming: false }));
}

function closeByKey(event: KeyboardEvent): void {
	leaveByKey(event);
	if (!state.isRenaming) title.value?.focus();
}
