import { html, render, type TemplateResult } from "lit-html";

/** A dialog above the page, drawn with the page's own styles. */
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
		draw: (dialog) => render(html`<div class="overlay" @keydown=${handleKey}>${dialog}</div>`, place),
		close() {
			place.remove();
			if (before instanceof HTMLElement) before.focus();
		},
	};
}
