/** What the field with the focus held before something was typed into it. */
let before = "";

export function watchEntries(): void {
	const remember = ({ target }: Event) => {
		if (target instanceof HTMLInputElement) before = target.value;
	};
	document.addEventListener("focusin", remember);
	document.addEventListener("change", remember);
	// Otherwise a double-click selects "30" in "3:30", and "3" in "-3".
	document.addEventListener("dblclick", ({ target }) => {
		if (target instanceof HTMLInputElement && target.inputMode) target.select();
	});
	// Undo also reaches a field that was left, and nobody leaves it once more.
	document.addEventListener("input", ({ target }) => {
		if (target !== document.activeElement) target?.dispatchEvent(new Event("change", { bubbles: true }));
	});
}

/** Takes back what was typed into a field and not stored yet. Gives whether there was anything. */
export function restoreEntry(): boolean {
	const field = document.activeElement;
	if (!(field instanceof HTMLInputElement) || field.value === before) return false;
	field.value = before;
	// For fields that store every key.
	field.dispatchEvent(new Event("input"));
	return true;
}

/** A field hands over what was typed into it when it loses the focus. */
export function finishTyping(): void {
	const field = document.activeElement;
	if (field instanceof HTMLInputElement) field.blur();
}
