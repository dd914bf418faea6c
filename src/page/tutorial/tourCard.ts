import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import type { PageState } from "../store.ts";
import { getLang, t } from "../texts/texts.ts";
import { stepTour, type Tour } from "./tutorial.ts";

export function tourCard({ tour }: PageState): TemplateResult | typeof nothing {
	if (!tour) return nothing;
	const { steps, index, place, end } = tour;
	const { title, body } = textsOf(tour);
	const isLast = index === steps.length - 1;
	return html`
		<div class="overlay">
			${place && html`<i class="light" style=${inPixels(place.light)}></i>`}
			<div
				class="popover"
				id="tour"
				role="dialog"
				aria-modal="true"
				aria-label=${title}
				data-side=${place?.card.side ?? nothing}
				style=${place ? inPixels(place.card) : nothing}
			>
				<p class="note">${t("tutorial.stepCounter", { i: index + 1, n: steps.length })}</p>
				${keyed(index, html`<h1 class="heading">${title}</h1><p class="soft" aria-live="polite">${body}</p>`)}
				<footer class="group">
					<button class="button quiet" @click=${end}>${t("tutorial.skip")}</button>
					<span class="what"></span>
					${index > 0 ? html`<button class="button" @click=${() => stepTour(-1)}>${t("tutorial.back")}</button>` : nothing}
					<button class="button primary" @click=${() => stepTour(1)}>
						${t(isLast ? "tutorial.finish" : "tutorial.next")}
					</button>
				</footer>
			</div>
		</div>
	`;
}

/** In the language of the page, also when that changes. */
function textsOf({ steps, index, texts }: Tour): { title: string; body: string } {
	const about = steps[index]?.about ?? "done";
	if (about === "welcome" || about === "done") {
		return { title: t(`tutorial.${about}.title`), body: t(`tutorial.${about}.body`) };
	}
	const { title, desc } = texts[getLang()][about];
	return { title, body: desc };
}

/** Numbers alone, as properties of the style sheet. */
function inPixels(sizes: object): string {
	return Object.entries(sizes)
		.filter(([, size]) => typeof size === "number")
		.map(([name, size]) => `--${name}: ${size}px`)
		.join("; ");
}
