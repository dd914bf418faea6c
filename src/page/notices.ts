import { html, nothing, render } from "lit-html";
import { isRecord } from "../core/isRecord.ts";
import { gigLoom } from "./bridge.ts";
import { icon } from "./helpers/controls.ts";
import { drawKeepingFocus } from "./helpers/keepFocus.ts";
import { type AnalysisErrorReport, update } from "./store.ts";
import { t } from "./texts/texts.ts";

export type NoticeLevel = "error" | "success" | "info";

export interface Notice {
	title: string;
	message: string;
	/** Shown on demand. */
	detail: string | null;
	/** The notice goes by itself when this no longer holds. */
	holds?: () => boolean;
}

const LEVELS = {
	error: { sign: "warn", tone: "bad" },
	success: { sign: "check", tone: "good" },
	info: { sign: "info", tone: "accent-text" },
};

let bar: HTMLElement | null = null;
let shown: Notice | null = null;

/**
 * One bar below everything, for what must not be missed. It stays until the user closes it, its reason is
 * gone or the next notice comes, and is drawn apart from the page, so that it still shows when the page cannot
 * be drawn.
 */
export function showNotice(
	level: NoticeLevel,
	title: string,
	message = "",
	{ detail = null, holds }: Partial<Pick<Notice, "detail" | "holds">> = {},
): void {
	draw(level, { title, message, detail, holds });
}

/** Gives whether there was one. */
export function hideNotice(): boolean {
	const place = bar;
	if (!place || !shown) return false;
	shown = null;
	drawKeepingFocus(() => render(nothing, place));
	return true;
}

/** To be called after every change of the page. */
export function hideOutdatedNotice(): void {
	if (shown?.holds?.() === false) hideNotice();
}

export function reportAnalysisError(report: AnalysisErrorReport): void {
	update({ analysisError: report });
	draw("error", analysisErrorNotice(report));
}

/** Failures that nothing else caught, of the page and of the main process. */
export function showUncaughtErrors(): void {
	const show = (title: string, error: unknown) => draw("error", uncaughtErrorNotice(title, error));
	addEventListener("error", ({ error, message }) => show(t("err.banner.renderer"), error ?? message));
	addEventListener("unhandledrejection", ({ reason }) => {
		show(t("err.banner.renderer"), reason ?? "Unhandled promise rejection");
	});
	gigLoom.onMainProcessError?.((error) => show(t("err.banner.main"), error));
}

export function analysisErrorNotice({ song, code, message, stderr }: AnalysisErrorReport): Notice {
	const title = t("err.banner.analysis");
	const place = song ? `„${song}": ` : "";
	return {
		title,
		message: (place + message.trim()).trim() || title,
		detail: stderr ?? (code ? `code: ${code}` : null),
	};
}

export function uncaughtErrorNotice(title: string, error: unknown): Notice {
	const { message, stack } =
		error instanceof Error || isRecord(error) ? error : { message: error, stack: null };
	return {
		title,
		message: (typeof message === "string" && message.trim()) || "unknown error",
		detail: typeof stack === "string" ? stack : null,
	};
}

function draw(level: NoticeLevel, notice: Notice, detailOpen = false): void {
	const { title, message, detail } = notice;
	const { sign, tone } = LEVELS[level];
	const toggleDetail = () => draw(level, notice, !detailOpen);
	bar ??= document.body.appendChild(document.createElement("div"));
	shown = notice;
	render(
		html`
			<div class="notice group" role="alert" style="--tone: var(--${tone})">
				${icon(sign)}
				<p class="what"><b>${title}</b>${message && ` — ${message}`}</p>
				${
					detail
						? html`<button class="button" aria-expanded=${detailOpen} @click=${toggleDetail}>
							${t("err.banner.details")}
						</button>`
						: nothing
				}
				<button class="button quiet square" aria-label=${t("err.banner.dismiss")} @click=${hideNotice}>
					${icon("close")}
				</button>
				${detailOpen ? html`<pre class="all" style="max-height: 30vh; overflow: auto">${detail}</pre>` : nothing}
			</div>
		`,
		bar,
	);
}
