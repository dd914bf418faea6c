import { html, nothing, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import { LEGAL_KINDS, type LegalKind } from "../../core/legalKinds.ts";
import { focusWhenShown, icon } from "../helpers/controls.ts";
import type { PageState } from "../store.ts";
import { type TextKey, t } from "../texts/texts.ts";
import {
	accept,
	type Consent,
	canAcceptNow,
	change,
	computeConsentGate,
	decline,
	loadTexts,
} from "./consent.ts";
import { inline, markdown } from "./markdown.ts";

export function consentDialog({ consent }: PageState): TemplateResult | typeof nothing {
	if (!consent) return nothing;
	const { step, status, texts, acknowledged, dataProcessing } = consent;
	return html`
		<div class="dialog consent" role="dialog" aria-label=${t("consent.title")}>
			<h1 class="title">${t("consent.title")}</h1>
			<p class="soft">${t("consent.sub")} ${status && html`<b>${status.textsAt}</b>`}</p>
			<div class="card">${LEGAL_KINDS.map((kind) => legalText(kind, texts[kind]))}</div>
			${computeConsentGate(consent).blockedByTexts ? loadError(consent) : nothing}
			${checkbox("consent.read", acknowledged, () => change({ acknowledged: !acknowledged }))}
			${checkbox("consent.data", dataProcessing, () => change({ dataProcessing: !dataProcessing }))}
			<footer class="group">
				<button class="button" @click=${decline}>${t("consent.decline")}</button>
				<span class="what" role="status">${step === "failed" ? t("consent.saveFailed") : nothing}</span>
				<button class="button primary" ?disabled=${!canAcceptNow(consent)} @click=${accept}>
					${t(step === "saving" ? "consent.saving" : "consent.accept")}
				</button>
			</footer>
		</div>
	`;
}

/** One at a time is open. The row says the title. */
function legalText(kind: LegalKind, text = ""): TemplateResult {
	return html`
		<details name="legal" @toggle=${showBeginning}>
			<summary class="row slim" ${ref(kind === LEGAL_KINDS[0] ? focusWhenShown : undefined)}>
				<b class="what">${t(`consent.sec.${kind}`)}</b>${icon("down")}
			</summary>
			<div class="text">${markdown(text.replace(/^# .+/, ""))}</div>
		</details>
	`;
}

/** What was open before it has closed, and the list may be scrolled to its end. */
function showBeginning({ currentTarget }: Event): void {
	if (currentTarget instanceof HTMLDetailsElement && currentTarget.open) currentTarget.scrollIntoView();
}

function loadError({ step }: Consent): TemplateResult {
	const isLoading = step === "loading";
	return html`
		<div class="group" role="alert">
			${icon("warn", { tone: "bad" })}<span class="what">${t("consent.loadErr")}</span>
			<button class="button" ?disabled=${isLoading} @click=${loadTexts}>
				${t(isLoading ? "consent.retrying" : "consent.retry")}
			</button>
		</div>
	`;
}

function checkbox(text: TextKey, isTicked: boolean, toggle: () => void): TemplateResult {
	return html`
		<label class="group">
			<input type="checkbox" .checked=${isTicked} @change=${toggle}><span class="what">${inline(t(text))}</span>
		</label>
	`;
}
