import { html, nothing, type TemplateResult } from "lit-html";
import { clamp } from "../../core/clamp.ts";
import { errorMessage } from "../../core/errorMessage.ts";
import type { UpdateState } from "../../main/bridge.ts";
import { gigLoom } from "../bridge.ts";
import { icon } from "../helpers/controls.ts";
import { type NoticeLevel, showNotice } from "../notices.ts";
import { leaveProject } from "../project/projectFile.ts";
import { type PageState, update } from "../store.ts";
import { t } from "../texts/texts.ts";

/** Also what a strip told that has been closed. */
let lastStatus: UpdateState | null = null;

/** New versions come by themselves; a strip above the window tells of them. */
export async function initUpdateBanner(): Promise<void> {
	// For support, in the page's console.
	Object.assign(globalThis, { __gigLoomUpdaterLast: () => lastStatus });
	gigLoom.updater?.onStatusChange(applyState);
	const status = await gigLoom.updater?.getStatus().catch(() => null);
	if (status) applyState(status);
}

function applyState(updates: UpdateState): void {
	lastStatus = updates;
	update({ updates });
}

export function updateStrip({ updates }: PageState): TemplateResult | typeof nothing {
	const ver = updates?.version ? `v${updates.version}` : "";
	switch (updates?.status) {
		case "available":
		case "downloading": {
			const percent = clamp(Math.round(updates.downloadPercent), 0, 100);
			const work = t("upd.downloading", { ver });
			return html`
				<p
					class="update group"
					role="progressbar"
					aria-label=${work}
					aria-valuenow=${percent}
					style="--done: ${percent / 100}"
				>
					${icon("inbox")}<span>${work}</span><b>${percent} %</b>
				</p>
			`;
		}
		case "downloaded":
			return html`
				<p class="update group">
					${icon("check", { tone: "good" })}<span class="what">${t("upd.ready", { ver })}</span>
					<button class="button" @click=${restart}>${t("upd.restart")}</button>
					<button class="button quiet square" aria-label=${t("upd.hide")} @click=${hideStrip}>
						${icon("close")}
					</button>
				</p>
			`;
		default:
			return nothing;
	}
}

function hideStrip(): void {
	update({ updates: null });
}

/** The project first: the main process ends what it still does, and then this program. */
async function restart(): Promise<void> {
	if (await leaveProject()) await gigLoom.updater?.installNow();
}

/** Always says something, whatever comes of it. */
export async function checkForUpdates(): Promise<void> {
	const [level, message] = await findNews().catch((error) => failed(errorMessage(error)));
	showNotice(level, t("upd.title"), message);
}

async function findNews(): Promise<[NoticeLevel, string]> {
	const found = await gigLoom.updater?.checkNow();
	if (!found) return ["error", t("upd.unavailable")];
	if (!found.updatesItself) return ["info", t("upd.never")];
	if (found.status === "error") return failed(found.errorMessage);
	// The strip may have been closed.
	applyState(found);
	if (found.status === "downloaded") return ["info", t("upd.alreadyDownloaded")];
	return ["info", t(found.status === "not-available" ? "upd.upToDate" : "upd.found")];
}

function failed(reason: string | null): [NoticeLevel, string] {
	return ["error", t("upd.checkFailed", { msg: reason ?? t("upd.unknown") })];
}
