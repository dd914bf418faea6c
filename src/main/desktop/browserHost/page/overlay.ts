import { html, render, type TemplateResult } from "lit-html";

/** A dialog in place of a system's window, so above all of the page, and drawn with the page's own styles. */
export interface Overlay {
	draw(dialog: TemplateResult): void;
	/** Moves the keyboard there. */
	focus(selector: string): void;
	close(): void;
}

export function openOverlay(onKey: (event: KeyboardEvent) => void): Overlay {
	const before = document.activeElement;
	const covered = [...document.body.children].filter((element) => !element.hasAttribute("inert"));
	for (const element of covered) element.setAttribute("inert", "");
	const place = document.createElement("div");
	document.body.append(place);
	// The page has keys of its own, and gets none while it is covered, wherever the keyboard is.
	const handleKey = (event: KeyboardEvent) => {
		if (place.inert) return;
		event.stopPropagation();
		onKey(event);
	};
	document.addEventListener("keydown", handleKey, true);
	return {
		draw: (dialog) => render(html`<div class="overlay" style="z-index: 3">${dialog}</div>`, place),
		focus: (selector) => place.querySelector<HTMLElement>(selector)?.focus(),
		close() {
			place.remove();
			document.removeEventListener("keydown", handleKey, true);
			for (const element of covered) element.removeAttribute("inert");
			if (before instanceof HTMLElement) before.focus();
		},
	};
}
