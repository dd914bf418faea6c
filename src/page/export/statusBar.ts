import { html, nothing, type TemplateResult } from "lit-html";
import { helpButton } from "../help/helpBox.ts";
import { once } from "../helpers/clicks.ts";
import { icon } from "../helpers/controls.ts";
import { mutateSongs } from "../song/songCommands.ts";
import { type PageState, update } from "../store.ts";
import { t } from "../texts/texts.ts";
import { startExport } from "./exportFlow.ts";
import { computeStatus, type Doubt } from "./exportStatus.ts";

const TONES = { red: "bad", yellow: "warn" };

export function statusBar(state: PageState): TemplateResult {
	const { level, label, items } = computeStatus(state);
	return html`
		<footer class="group statusbar">
			<button
				class="status"
				data-help="status"
				style="--tone: var(--${TONES[level]})"
				title=${t("status.title")}
				aria-expanded=${state.statusOpen}
				@click=${once(() => update({ statusOpen: !state.statusOpen }))}
			>
				<i class="dot"></i>
				<span><b>${label}</b> · ${t("status.openCount", { n: items.length })}</span>
			</button>
			${helpButton(state)}
		</footer>
	`;
}

export function statusPopover(state: PageState): TemplateResult | typeof nothing {
	if (!state.statusOpen) return nothing;
	const { level, label, items } = computeStatus(state);
	const tone = `--tone: var(--${TONES[level]})`;
	const tag = level === "red" ? t("status.critical") : t("status.optional");
	return html`
		<div class=${state.help ? "popover start" : "popover"} id="export-status">
			<header class="group">
				<i class="dot" style=${tone}></i>
				<b class="what">${label} · ${t("status.openCount", { n: items.length })}</b>
				<button class="button quiet square" aria-label=${t("common.close")} @click=${closeStatusPopover}>
					${icon("close")}
				</button>
			</header>
			<p class="note">${t("status.toDo")}</p>
			<div style="max-height: 50vh; overflow: auto">
				${items.map(
					({ text, doubt }) => html`
						<p class="row slim"><span class="what">${text}</span>${doubt ? confirmButton(doubt) : nothing}<span class="badge" style=${tone}>${tag}</span></p>
					`,
				)}
			</div>
			<button class="button primary" data-help="export" ?disabled=${level === "red"} @click=${startExport}>
				${t("status.export")}
			</button>
			<p class="note">
				<i class="dot" style="--tone: var(--bad)"></i> ${t("status.critical")} ·
				<i class="dot" style="--tone: var(--warn)"></i> ${t("status.optional")}
			</p>
		</div>
	`;
}

function confirmButton({ affected, confirm }: Doubt): TemplateResult {
	const confirmAll = () => mutateSongs(affected, confirm);
	return html`<button class="button" @click=${once(confirmAll)}>${t("grouphints.seen")}</button>`;
}

function closeStatusPopover(): void {
	update({ statusOpen: false });
}
