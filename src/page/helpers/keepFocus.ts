/**
 * The control that the keyboard stands on, by its name and which one of that name it is. Drawing the page anew
 * can take it away, for a while or for good, and the keyboard with it.
 */
let place: { control: HTMLElement; name: string; number: number } | null = null;
/** Drawing took the keyboard away, and it has not come back yet. */
let isLost = false;

export function watchFocus(): void {
	document.addEventListener("focusin", ({ target }) => {
		if (!(target instanceof HTMLElement) || isPassing(target)) return;
		const name = nameOf(target);
		place = { control: target, name, number: controlsCalled(name).indexOf(target) };
		isLost = false;
	});
	// Who goes on without it does not want it back, unless a dialog is in between.
	document.addEventListener("keydown", () => {
		if (document.activeElement === document.body && !place?.control.closest("[inert]")) place = null;
	});
}

/** What opened a dialog or popover is the place to come back to. */
function isPassing(target: Element): boolean {
	return target.closest(".overlay, .popover, .notice") !== null;
}

/**
 * Gives the keyboard back where drawing took it away, and only there: a field that is being left has the page
 * drawn, too, before the next one has the keyboard.
 */
export function drawKeepingFocus(draw: () => void): void {
	const { activeElement: holder, body } = document;
	if (holder === body && !isLost) place = null;
	draw();
	if (holder !== body && !(holder?.isConnected && !holder.closest("[inert]"))) isLost = true;
	if (!place || !isLost || document.activeElement !== body) return;
	const { control, name, number } = place;
	const namesakes = controlsCalled(name);
	(control.isConnected ? control : (namesakes[number] ?? namesakes.at(-1)))?.focus();
}

function controlsCalled(name: string): HTMLElement[] {
	const controls = [...document.querySelectorAll<HTMLElement>("button, input, select")];
	return name ? controls.filter((control) => nameOf(control) === name) : [];
}

function nameOf(control: HTMLElement): string {
	return control.title || control.ariaLabel || control.textContent.trim();
}
