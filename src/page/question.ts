import { html, nothing, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import { focusWhenShown } from "./helpers/controls.ts";
import { type PageState, state, update } from "./store.ts";
import { t } from "./texts/texts.ts";

/** Asks before something is lost. Gives whether the user wants it all the same. */
export function ask(title: string, text: string, action: string): Promise<boolean> {
	return new Promise((answer) => update({ question: { title, text, action, answer } }));
}

export function answerQuestion(isWanted: boolean): void {
	const { question } = state;
	update({ question: null });
	question?.answer(isWanted);
}

export function questionDialog({ question }: PageState): TemplateResult | typeof nothing {
	if (!question) return nothing;
	const { title, text, action } = question;
	return html`
		<div class="dialog" role="alertdialog" aria-label=${title}>
			<h1 class="title">${title}</h1>
			<p>${text}</p>
			<footer class="group">
				<span class="what"></span>
				<button class="button" ${ref(focusWhenShown)} @click=${() => answerQuestion(false)}>
					${t("question.cancel")}
				</button>
				<button class="button" style="color: var(--bad)" @click=${() => answerQuestion(true)}>${action}</button>
			</footer>
		</div>
	`;
}
