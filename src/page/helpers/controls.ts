import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { HelpKey } from "../help/helpMode.ts";

/** A symbol of index.html. The tone is a colour with a meaning: "warn", "drums". */
export function icon(name: string, { tone = "", large = false } = {}): TemplateResult {
	return html`<svg
		class=${large ? "icon large" : "icon"}
		style=${tone ? `--tone: var(--${tone})` : nothing}
		aria-hidden="true"
	><use href="#i-${name}"></use></svg>`;
}

/** For a control's `ref`: the keyboard's place in a dialog that opens. A proposed name gives way to the first key. */
export function focusWhenShown(control?: Element): void {
	// It is not in the page yet.
	queueMicrotask(() => {
		if (control instanceof HTMLElement) control.focus();
		if (control instanceof HTMLInputElement) control.select();
	});
}

/** One option in a card: its name, what it does, and its control. The whole row is the control's target. */
export function optionRow(
	name: string,
	description: string,
	control: TemplateResult,
	help?: HelpKey,
): TemplateResult {
	return html`
		<label class="row" data-help=${help ?? nothing}>
			<span class="what"><b>${name}</b><small>${description}</small></span>${control}
		</label>
	`;
}

/** A click on the row's label switches it too. */
export function switchButton(isOn: boolean, toggle: () => void, isDisabled = false): TemplateResult {
	return html`
		<button class="switch" role="switch" aria-checked=${isOn} ?disabled=${isDisabled} @click=${toggle}></button>
	`;
}

export function picker<Option extends string>({
	options,
	value,
	choose,
	format = (option) => option,
	label,
	help,
}: {
	options: readonly Option[];
	value: string;
	choose: (option: Option) => void;
	format?: (option: Option) => string;
	/** Where no label stands around it. */
	label?: string;
	help?: HelpKey;
}): TemplateResult {
	const onChange = ({ currentTarget }: Event) => {
		const index = currentTarget instanceof HTMLSelectElement ? currentTarget.selectedIndex : -1;
		const chosen = options[index];
		if (chosen !== undefined) choose(chosen);
	};
	return html`
		<select class="picker" aria-label=${label ?? nothing} data-help=${help ?? nothing} @change=${onChange}>
			${options.map((option) => html`<option .selected=${live(option === value)}>${format(option)}</option>`)}
		</select>
	`;
}

/**
 * For a field's `@change`: stores a new entry and writes back what is stored now, which may be another value
 * ("400" becomes 300) or the old one.
 */
export function onEntry(store: (entry: string) => void, stored: Stored) {
	return ({ currentTarget }: Event): void => {
		if (!(currentTarget instanceof HTMLInputElement)) return;
		if (currentTarget.value !== shown(stored)) store(currentTarget.value);
		currentTarget.value = shown(stored);
	};
}

type Stored = () => string | number | null;

const shown = (stored: Stored) => String(stored() ?? "");

/**
 * A number that is typed with a point or a comma, or changed by one with the arrow keys. The browser's own
 * number fields know one of the two signs, and change when the page is scrolled over them.
 */
export function numberField(
	store: (entry: string) => void,
	stored: Stored,
	{ label, placeholder, style }: { label?: string; placeholder?: string; style?: string } = {},
): TemplateResult {
	// Whoever only deletes the bars between two songs does not mean 0. What may be missing has a placeholder.
	const storeNumber = (entry: string) => {
		if (entry.trim() || placeholder) store(entry);
	};
	return html`
		<input
			inputmode="decimal"
			autocomplete="off"
			aria-label=${label ?? nothing}
			placeholder=${placeholder ?? nothing}
			style=${style ?? nothing}
			.value=${shown(stored)}
			@change=${onEntry(storeNumber, stored)}
			@keydown=${stepByKey}
		>
	`;
}

function stepByKey(event: KeyboardEvent): void {
	const { key, currentTarget } = event;
	const step = key === "ArrowUp" ? 1 : key === "ArrowDown" ? -1 : 0;
	const isShortcut = event.ctrlKey || event.metaKey || event.altKey;
	if (step === 0 || isShortcut || !(currentTarget instanceof HTMLInputElement)) return;
	event.preventDefault();
	currentTarget.value = String(Number(currentTarget.value.replace(",", ".")) + step);
	currentTarget.dispatchEvent(new Event("change", { bubbles: true }));
}

/** For the `@keydown` of a field with its old entry in `value`: Enter keeps the new one, Escape does not. */
export function leaveByKey(event: KeyboardEvent): void {
	const { key, currentTarget } = event;
	if (!(currentTarget instanceof HTMLInputElement) || (key !== "Escape" && key !== "Enter")) return;
	if (key === "Escape") currentTarget.value = currentTarget.defaultValue;
	currentTarget.blur();
	// It has done its work, and must not press what gets the focus now.
	event.preventDefault();
	event.stopPropagation();
}

/** How much of the work is done, from 0 to 1. */
export function progressBar(done: number, work: string): TemplateResult {
	return html`
		<div
			class="progress"
			role="progressbar"
			aria-label=${work}
			aria-valuenow=${Math.round(done * 100)}
			style="--done: ${done}"
		></div>
	`;
}

/** An empty page: one sign, one sentence. */
export function blankPage(sign: string, title: string, text: string): TemplateResult {
	return html`
		<div class="blank">
			${icon(sign, { large: true })}
			<h1 class="title">${title}</h1>
			<p class="soft">${text}</p>
		</div>
	`;
}
