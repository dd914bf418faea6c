/** What the first of several quick clicks has hit. */
let first: Element | null = null;
let isStray = false;
/** What waits until the pointer is released; null while nothing is pressed. */
let waiting: (() => void)[] | null = null;

/**
 * Quick clicks are for the control that the first of them has hit. When it has gone, or a dialog has come over it,
 * the others would hit what lies there now.
 */
export function watchClicks(): void {
	addEventListener("mousedown", dropStrayClick, true);
	addEventListener("click", dropStrayClick, true);
	document.addEventListener("keydown", pressOnce);
	addEventListener("pointerdown", notePress, true);
	addEventListener("pointerup", letGo, true);
	addEventListener("pointercancel", letGo, true);
}

/** For what moves the page under the pointer: a press on one control and its release on another are no click. */
export function afterClick(act: () => void): void {
	if (waiting) waiting.push(act);
	else act();
}

function notePress(): void {
	waiting = [];
}

function letGo(): void {
	const acts = waiting ?? [];
	waiting = null;
	// The click itself comes right after this event.
	setTimeout(() => {
		for (const act of acts) act();
	});
}

/** To be asked by what follows the pointer itself, at its release. */
export function isStrayClick(): boolean {
	return isStray;
}

function dropStrayClick(event: MouseEvent): void {
	const { target, detail } = event;
	const hit = target instanceof Element ? (target.closest("button, label") ?? target) : null;
	if (detail === 1) first = hit;
	isStray = detail > 1 && hit !== first;
	if (!isStray) return;
	event.preventDefault();
	event.stopPropagation();
}

/** A held key would press again and again, and then what has the keyboard after the control that has gone. */
function pressOnce(event: KeyboardEvent): void {
	const { key, repeat, target } = event;
	if (repeat && key === "Enter" && target instanceof HTMLButtonElement) event.preventDefault();
}

/** For the `@click` of what a double-click must not do twice: to go on, to add something, or to take it away. */
export function once(act: (event: MouseEvent) => unknown) {
	return (event: MouseEvent): void => {
		if (event.detail < 2) act(event);
	};
}
