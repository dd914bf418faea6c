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
	/** Takes back what the notice tells. */
	undo?: () => void;
	/** What can be taken back after it. */
	earlier?: Notice | null;
	/** The number of the change that it tells of. */
	change?: number;
}

/** Where something failed, and what is known of it. */
type GlobalError =
	[source: "analysis", report: AnalysisErrorReport] | [source: "main" | "renderer", error: unknown];

const LEVELS = {
	error: { sign: "warn", tone: "bad" },
	success: { sign: "check", tone: "good" },
	info: { sign: "info", tone: "accent-text" },
};

let bar: HTMLElement | null = null;
let shown: Notice | null = null;
/** How many changes of the user's have not been taken back here. */
let changes = 0;

/**
 * One bar below everything, for what must not be missed. It stays until the user closes it, its reason is
 * gone or the next notice comes, and is drawn apart from the page, so that it still shows when the page cannot
 * be drawn.
 */
export function showNotice(
	level: NoticeLevel,
	title: string,
	message = "",
	{ detail = null, holds, undo }: Partial<Pick<Notice, "detail" | "holds" | "undo">> = {},
): void {
	const earlier = undo && shown?.undo ? shown : null;
	draw(level, { title, message, detail, holds, undo, earlier, change: changes });
}

/** The newest first, as long as nothing else is told. Gives whether there was anything to take back. */
export function undoNoticed(): boolean {
	const { undo, earlier } = shown ?? {};
	if (!undo) return false;
	const changesWithoutIt = changes - 1;
	hideNotice();
	undo();
	changes = changesWithoutIt;
	if (earlier) draw("info", earlier);
	hideOutdatedNotice();
	return true;
}

/** For the keyboard, which takes back what was done last. */
export function undoLatest(): boolean {
	return shown?.change === changes && undoNoticed();
}

/** To be called when the user changes something. */
export function noteChange(): void {
	changes += 1;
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
	showGlobalError("analysis", report);
}

/** Failures that nothing else caught, of the page and of the main process. */
export function showUncaughtErrors(): void {
	addEventListener("error", ({ error, message }) => showGlobalError("renderer", error ?? message));
	addEventListener("unhandledrejection", ({ reason }) => {
		showGlobalError("renderer", reason ?? "Unhandled promise rejection");
	});
	gigLoom.onMainProcessError?.((error) => showGlobalError("main", error));
}

function showGlobalError(...error: GlobalError): void {
	draw("error", formatErrorNotice(...error));
}

export function formatErrorNotice(...[source, error]: GlobalError): Notice {
	const title = t(`err.banner.${source}`);
	if (source === "analysis") {
		const { song, code, message, stderr } = error;
		const place = song ? `„${song}": ` : "";
		return {
			title,
			message: (place + message.trim()).trim() || title,
			detail: stderr ?? (code ? `code: ${code}` : null),
		};
	}
	const { message, stack } =
		error instanceof Error || isRecord(error) ? error : { message: error, stack: null };
	return {
		title,
		message: (typeof message === "string" && message.trim()) || "unknown error",
		detail: typeof stack === "string" ? stack : null,
	};
}

function draw(level: NoticeLevel, notice: Notice, detailOpen = false): void {
	const { title, message, detail, undo } = notice;
	const { sign, tone } = LEVELS[level];
	const toggleDetail = () => draw(level, notice, !detailOpen);
	bar ??= createBar();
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
				${undo ? html`<button class="button" @click=${undoNoticed}>${t("sec.undo")}</button>` : nothing}
				<button class="button quiet square" aria-label=${t("err.banner.dismiss")} @click=${hideNotice}>
					${icon("close")}
				</button>
				${detailOpen ? html`<pre class="all" style="max-height: 30vh; overflow: auto">${detail}</pre>` : nothing}
			</div>
		`,
		bar,
	);
	tellHeight();
}

function createBar(): HTMLElement {
	// In a narrower window, a notice has more lines.
	addEventListener("resize", tellHeight);
	return document.body.appendChild(document.createElement("div"));
}

/** For the style sheet: what the notice would cover gives way. */
function tellHeight(): void {
	document.body.style.setProperty("--notice", `${bar?.firstElementChild?.clientHeight ?? 0}px`);
}
