/** What the field with the focus held before something was typed into it. */
let before = "";

export function watchEntries(): void {
	const remember = ({ target }: Event) => {
		if (target instanceof HTMLInputElement) before = target.value;
	};
	document.addEventListener("focusin", remember);
	document.addEventListener("change", remember);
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
