/**
 * The control that the keyboard stands on, by its name and which one of that name it is. Drawing the page anew
 * can take it away, for a while or for good, and the keyboard with it.
 */
let place: { control: HTMLElement; name: string; number: number; isAway: boolean } | null = null;

export function watchFocus(): void {
	document.addEventListener("focusin", ({ target: control }) => {
		if (!(control instanceof HTMLElement) || isPassing(control)) return;
		const name = nameOf(control);
		place = { control, name, number: controlsCalled(name).indexOf(control), isAway: false };
	});
	// A click beside all controls gives the place up.
	document.addEventListener("pointerdown", ({ target }) => {
		if (!isPassing(target)) place = null;
	});
}

/** What opened a dialog or popover is the place to come back to. */
function isPassing(target: EventTarget | null): boolean {
	return target instanceof Element && target.closest(".overlay, .popover, .notice") !== null;
}

/** To be called after every drawing. */
export function keepFocus(): void {
	if (!place) return;
	place.isAway ||= !place.control.isConnected || place.control.closest("[inert]") !== null;
	if (!place.isAway || document.activeElement !== document.body) return;
	const controls = controlsCalled(place.name);
	(controls[place.number] ?? controls.at(-1))?.focus();
}

function controlsCalled(name: string): HTMLElement[] {
	const controls = [...document.querySelectorAll<HTMLElement>("button, input, select")];
	return name ? controls.filter((control) => nameOf(control) === name) : [];
}

function nameOf(control: HTMLElement): string {
	return control.ariaLabel || control.title || control.textContent.trim();
}
