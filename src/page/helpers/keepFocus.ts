/**
 * The control that the keyboard stands on, by its name and which one of that name it is. Drawing the page anew
 * can take it away, for a while or for good, and the keyboard with it.
 */
let place: { name: string; number: number } | null = null;
let isDrawing = false;

export function watchFocus(): void {
	document.addEventListener("focusin", ({ target }) => {
		if (!(target instanceof HTMLElement) || isPassing(target)) return;
		const name = nameOf(target);
		place = { name, number: controlsCalled(name).indexOf(target) };
	});
	document.addEventListener("focusout", ({ target, relatedTarget }) => {
		const isTakenAway = isDrawing || (target instanceof Element && target.closest("[inert]"));
		if (!isTakenAway && !isPassing(target) && !isPassing(relatedTarget)) place = null;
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
	const controls = controlsCalled(place.name);
	(controls[place.number] ?? controls.at(-1))?.focus();
}

function controlsCalled(name: string): HTMLElement[] {
	const controls = [...document.querySelectorAll<HTMLElement>("button, input, select")];
	return name ? controls.filter((control) => nameOf(control) === name) : [];
}

function nameOf(control: HTMLElement): string {
	return control.title || control.ariaLabel || control.textContent.trim();
}
