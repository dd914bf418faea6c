import { html, render, type TemplateResult } from "lit-html";

/** A dialog in place of a system's window, so above all of the page, and drawn with the page's own styles. */
export interface Overlay {
	draw(dialog: TemplateResult): void;
	/** Moves the keyboard to the first of these controls that is there. */
	focus(...selectors: string[]): void;
	close(): void;
}

export function openOverlay(onKey: (event: KeyboardEvent) => void): Overlay {
	const before = document.activeElement;
	const covered = [...document.body.children].filter((element) => !element.hasAttribute("inert"));
	for (const element of covered) element.setAttribute("inert", "");
	const place = document.createElement("div");
	document.body.append(place);
	const handleKey = (event: KeyboardEvent) => {
		// The page has keys of its own.
		event.stopPropagation();
		onKey(event);
	};
	return {
		// Its own index keeps the keyboard here when the user clicks beside the dialog.
		draw: (dialog) =>
			render(
				html`<div class="overlay" style="z-index: 3" tabindex="-1" @keydown=${handleKey}>${dialog}</div>`,
				place,
			),
		focus(...selectors) {
			const controls = selectors.map((selector) => place.querySelector<HTMLElement>(selector));
			controls.find((control) => control !== null)?.focus();
		},
		close() {
			place.remove();
			for (const element of covered) element.removeAttribute("inert");
			if (before instanceof HTMLElement) before.focus();
		},
	};
}
