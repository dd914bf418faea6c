/**
 * The control that the keyboard stands on, by its name and which one of that name it is. Drawing the page anew
 * can take it away, for a while or for good, and the keyboard with it.
 */
let place: { control: HTMLElement; name: string; number: number; isLost: boolean } | null = null;
let isDrawing = false;

export function watchFocus(): void {
	document.addEventListener("focusin", ({ target }) => {
		if (!(target instanceof HTMLElement) || isPassing(target)) return;
		const name = nameOf(target);
		place = { control: target, name, number: controlsCalled(name).indexOf(target), isLost: false };
	});
	// The title closes its field when that is left, which draws the page before "focusout".
	const noteDestination = ({ relatedTarget }: FocusEvent) => {
		if (relatedTarget && !isDrawing && !isPassing(relatedTarget)) place = null;
	};
	document.addEventListener("blur", noteDestination, true);
	document.addEventListener("focusout", ({ target, relatedTarget }) => {
		const isTakenAway = isDrawing || (target instanceof Element && target.closest("[inert]"));
		if (!isTakenAway && !isPassing(target) && !isPassing(relatedTarget)) place = null;
		else if (place) place.isLost = true;
	});
}

/** What opened a dialog or popover is the place to come back to. */
function isPassing(target: EventTarget | null): boolean {
	return target instanceof Element && target.closest(".overlay, .popover, .notice") !== null;
}

export function drawKeepingFocus(draw: () => void): void {
	isDrawing = true;
	try {
		draw();
	} finally {
		isDrawing = false;
	}
	if (!place || document.activeElement !== document.body) return;
	// The user is on the way to another control: a field's "change" comes before its "focusout".
	if (place.control.isConnected && !place.isLost) return;
	const { control, name, number } = place;
	const controls = control.isConnected ? [control] : controlsCalled(name);
	(controls[number] ?? controls.at(-1))?.focus();
}

function controlsCalled(name: string): HTMLElement[] {
	const controls = [...document.querySelectorAll<HTMLElement>("button, input, select")];
	return name ? controls.filter((control) => nameOf(control) === name) : [];
}

function nameOf(control: HTMLElement): string {
	return control.title || control.ariaLabel || control.textContent.trim();
}
