import { html } from "lit-html";
import type { Message } from "../../desktop.ts";
import { dialogTexts } from "./dialogTexts.ts";
import { openOverlay } from "./overlay.ts";

export function showMessage({ kind, title, message, detail }: Message): Promise<void> {
	return new Promise((resolve) => {
		const close = () => {
			overlay.close();
			resolve();
		};
		const overlay = openOverlay(({ key }) => {
			if (key === "Escape") close();
		});
		overlay.draw(html`
			<div class="dialog" role=${kind === "error" ? "alertdialog" : "dialog"}>
				<h1 class="title">${title}</h1>
				<p>${message}</p>
				${detail && html`<p class="soft">${detail}</p>`}
				<footer class="group">
					<span class="what"></span>
					<button class="button primary" @click=${close}>${dialogTexts().ok}</button>
				</footer>
			</div>
		`);
		overlay.focus(".primary");
	});
}
