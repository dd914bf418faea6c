/**
 * A field hands over its text with the event "change". The browser sends it when the user leaves the field or
 * presses Enter; this file sees to it that nothing typed is missed, and that nothing else is taken for typing.
 */

/** What the field held before something was typed into it that it has not handed over yet, else null. */
let before: string | null = null;

export function watchEntries(): void {
	document.addEventListener("beforeinput", (event) => {
		const { target, inputType } = event;
		// The browser takes back what was typed last, in whichever field, also when the user has long left it.
		if (inputType.startsWith("history") && target !== document.activeElement) event.preventDefault();
		else if (target instanceof HTMLInputElement) before ??= target.value;
	});
	document.addEventListener("change", () => {
		before = null;
	});
	document.addEventListener("blur", handOverRest, true);
	document.addEventListener("mousedown", takeWholeValue);
}

/** Whoever clicks on "98" and types "120" means that, not "91208". Text fields have no input mode. */
function takeWholeValue(event: MouseEvent): void {
	const { target } = event;
	const field = target instanceof Element ? (target.closest("label")?.control ?? target) : null;
	if (!(field instanceof HTMLInputElement && field.inputMode)) return;
	event.preventDefault();
	field.select();
}

/** The browser is silent when a text is back where it began, though another one was stored in between. */
function handOverRest({ target }: FocusEvent): void {
	if (before !== null && target && hasLeft(target)) handOver(target);
}

/** While another window is in front, the keyboard's place in this one stays. */
export function hasLeft(field: EventTarget): boolean {
	return field !== document.activeElement;
}

function handOver(field: EventTarget): void {
	field.dispatchEvent(new Event("change", { bubbles: true }));
}

/** Faders and ticks have a type. */
export function isTyping(): boolean {
	return document.activeElement?.matches("input:not([type])") ?? false;
}

/** Takes back what was typed into a field and not stored yet. Gives whether there was anything. */
export function restoreEntry(): boolean {
	const field = document.activeElement;
	if (before === null || !(field instanceof HTMLInputElement) || field.value === before) return false;
	field.value = before;
	before = null;
	// For fields that store every key.
	field.dispatchEvent(new Event("input"));
	return true;
}

/**
 * Before the page goes on to something else, which may have a field in the same place, or goes away. A number
 * that still waits for a digit ("", "-", "3:") is not stored.
 */
export function storeEntry(): void {
	const field = document.activeElement;
	if (before === null || !(field instanceof HTMLInputElement)) return;
	if (field.inputMode && !/\d\s*$/.test(field.value)) restoreEntry();
	else handOver(field);
}

/** The user goes on typing. */
export function storeHalfEntry(): void {
	keepEntry(storeEntry);
}

/** What is half typed stays in its field, whatever is stored and shown meanwhile. */
export function keepEntry(act: () => void): void {
	const field = document.activeElement;
	if (before === null || !(field instanceof HTMLInputElement)) {
		act();
		return;
	}
	const { value, selectionStart, selectionEnd } = field;
	act();
	if (field.value === value || hasLeft(field)) return;
	before = field.value;
	field.value = value;
	field.setSelectionRange(selectionStart, selectionEnd);
}
