import { html, type TemplateResult } from "lit-html";
import type { SectionRecord } from "../../core/sections/sectionEditing.ts";
import { fmtDuration } from "../helpers/durations.ts";
import { t } from "../texts/texts.ts";
import { sectionColor } from "./sectionColor.ts";

/** A section of the song with what can be set for it. */
export function sectionRow({ name, startSeconds }: SectionRecord, controls: TemplateResult): TemplateResult {
	return html`
		<div class="row">
			<i class="chip" style="--tone: ${sectionColor(name)}"></i>
			<p class="what">
				<b>${name}</b><small>${t("click.section.from", { t: fmtDuration(startSeconds) })}</small>
			</p>
			${controls}
		</div>
	`;
}
