import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../helpers/controls.ts";
import type { PageState } from "../store.ts";
import { getLang, t } from "../texts/texts.ts";
import { toggleHelp } from "./helpMode.ts";

export function helpButton({ help }: PageState): TemplateResult {
	return html`
		<button
			class="button quiet square"
			title=${t("help.title")}
			aria-pressed=${help !== null}
			data-help="help"
			@click=${toggleHelp}
		>
			${icon("info")}
		</button>
	`;
}

export function helpBox({ help }: PageState): TemplateResult | typeof nothing {
	if (!help) return nothing;
	const { title, desc } = help.key
		? help.texts[getLang()][help.key]
		: { title: t("help.title"), desc: t("help.howTo") };
	return html`
		<div class="popover" id="help" role="status">
			<p class="note">${t("help.heading")}</p>
			<b class="heading">${title}</b>
			<p class="soft">${desc}</p>
		</div>
	`;
}
