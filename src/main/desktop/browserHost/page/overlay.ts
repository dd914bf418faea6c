import { html, render, type TemplateResult } from "lit-html";

/** A dialog in place of a system's window, so above all of the page, and drawn with the page's own styles. */
export interface Overlay {
	draw(dialog: TemplateResult): void;
	close(): void;
}

export function openOverlay(onKey: (event: KeyboardEvent) => void): Overlay {
	const before = document.activeElement;
	const place = document.createElement("div");
	document.body.append(place);
	const handleKey = (event: KeyboardEvent) => {
		// The page has keys of its own.
		event.stopPropagation();
		onKey(event);
	};
	return {
		draw: (dialog) =>
			render(html`<div class="overlay" style="z-index: 3" @keydown=${handleKey}>${dialog}</div>`, place),
		close() {
			place.remove();
			if (before instanceof HTMLElement) before.focus();
		},
	};
}
