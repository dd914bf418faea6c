/*
 * Shows a message or the question about a loss as an overlay, and resolves with the label of the
 * pressed button. Both exported functions only supply texts and labels; one shared function draws,
 * listens for Escape and closes.
 */
import { html, nothing } from "lit-html";
import type { Message } from "../../desktop.ts";
import { LOSS_QUESTION } from "../../lossQuestion.ts";
import { dialogTexts } from "./dialogTexts.ts";
import { openOverlay } from "./overlay.ts";

export async function showMessage(message: Message): Promise<void> {
	await ask(message, [dialogTexts().ok]);
}

export async function isLossAccepted(): Promise<boolean> {
	const { stay, leave, ...question } = LOSS_QUESTION[document.documentElement.lang === "de" ? "de" : "en"];
	// Escape yields the first label, stay, so it counts as a no.
	return (await ask({ kind: "error", detail: "", ...question }, [stay, leave])) === leave;
}

/** Gives the button that was pressed. Escape presses the first one; a second one gives something up. */
function ask(
	{ kind, title, message, detail }: Message,
	buttons: readonly string[],
): Promise<string | undefined> {
	return new Promise((resolve) => {
		// Uses overlay before its declaration, which works because it runs only on a later key or
		// click.
		const close = (pressed = buttons[0]) => {
			overlay.close();
			resolve(pressed);
		};
		const overlay = openOverlay(({ key }) => {
			if (key === "Escape") close();
		});
		overlay.draw(html`
			<div class="dialog" role=${kind === "error" ? "alertdialog" : "dialog"} aria-label=${title}>
				<h1 class="title">${title}</h1>
				<p>${message}</p>
				${detail && html`<p class="soft">${detail}</p>`}
				<footer class="group">
					<span class="what"></span>
					${buttons.map(
						(button, index) => html`
							<button
								class=${buttons.length === 1 ? "button primary" : "button"}
								style=${index > 0 ? "color: var(--bad)" : nothing}
								@click=${() => close(button)}
							>
								${button}
							</button>
						`,
					)}
				</footer>
			</div>
		`);
		// Must follow draw, which creates the buttons; the first one gets the keyboard.
		overlay.focus("footer .button");
	});
}
