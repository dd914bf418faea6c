/*
 * Connects the desktop's update client to the page. The client reports news, each item is turned
 * into a patch of one state, and every change is pushed to the windows; the page can also ask for
 * the state, a check or the install. Checks run on a timer too, but only with the setting on and
 * valid consent. A desktop without a client keeps the initial state, and its requests are still
 * answered.
 */
import { errorMessage } from "../../core/errorMessage.ts";
import { writeMainLog } from "../../services/log.ts";
import { loadSettings } from "../../services/settings.ts";
import { type UpdateState, updaterPushes, updaterRequests } from "../bridge.ts";
import { hasValidConsent } from "../consent/consentStore.ts";
import type { Desktop, UpdateClient, UpdateNews } from "../desktop/desktop.ts";
import { PROVIDER } from "../provider.ts";
import { unfinishedWork } from "../unfinishedWork.ts";

const FIRST_CHECK_MS = 30_000;
const CHECK_EVERY_MS = 6 * 3_600_000;

const INITIAL_STATE: UpdateState = {
	status: "idle",
	version: null,
	releaseDate: null,
	downloadPercent: 0,
	bytesPerSecond: 0,
	total: 0,
	transferred: 0,
	errorMessage: null,
	updatesItself: false,
};

/**
 * Keeps an installed program up to date: a new version is downloaded in the background, and starts when the
 * user wants it or with the next start.
 */
export function registerUpdaterIpc(
	desktop: Pick<Desktop, "answer" | "pushToAll" | "followUpdates">,
	feed = PROVIDER.updateFeed,
): void {
	// Replaced by a new object on each change, so INITIAL_STATE and states already pushed stay as
	// they were.
	let state = INITIAL_STATE;
	let lastPercent = 0;
	// A failure becomes null here, so the handlers can await the client without catching anything.
	const client = desktop.followUpdates(feed, hear).catch((error) => {
		log("error", `not available: ${errorMessage(error)}`);
		return null;
	});
	// Attached before any handler can wait for the client, so updatesItself is already true when
	// the first getStatus continues. Attached later, an early question could be told false.
	client.then(startSchedule);

	desktop.answer(updaterRequests.getStatus, async () => {
		await client;
		return state;
	});
	desktop.answer(updaterRequests.checkNow, checkNow);
	desktop.answer(updaterRequests.installNow, quitAndInstall);

	function startSchedule(found: UpdateClient | null): void {
		if (!found) return;
		change({ updatesItself: true });
		const check = () => {
			// Read anew at each tick, so a changed setting or a new consent takes effect without a
			// restart.
			if (loadSettings().autoCheckUpdates && hasValidConsent().valid) checkNow();
		};
		// Unref keeps the timers from holding the program open.
		setTimeout(check, FIRST_CHECK_MS).unref();
		setInterval(check, CHECK_EVERY_MS).unref();
	}

	async function checkNow(): Promise<UpdateState> {
		const found = await client;
		// What is downloaded already would be found again, and downloaded again.
		if (!found || state.status === "downloading" || state.status === "downloaded") return state;
		change({ status: "checking", errorMessage: null });
		// A failure is told as news.
		await found.check().catch(() => {});
		return state;
	}

	/** The new program replaces this one, so everything that this one still does comes first. */
	async function quitAndInstall(): Promise<{ ok: true }> {
		if (state.status === "downloaded") {
			// Work that begins during the wait is waited for too, because unfinishedWork loops
			// until nothing is left.
			await unfinishedWork();
			log("info", `installing v${state.version}`);
			(await client)?.install();
		} else log("warn", `nothing to install: ${state.status}`);
		return { ok: true };
	}

	function hear(news: UpdateNews): void {
		const percent = news.event === "progress" ? Math.round(news.percent) : 0;
		// Logs about one line per ten percent: 9.6 rounds to 10 and is written, 10.2 is again 10
		// and is not, 13 is passed over.
		const isWorthALine = news.event !== "progress" || (percent % 10 === 0 && percent !== lastPercent);
		if (isWorthALine) log(news.event === "error" ? "error" : "info", describe(news));
		lastPercent = percent;
		change(stateAfter(news));
	}

	function change(patch: Partial<UpdateState>): void {
		state = { ...state, ...patch };
		desktop.pushToAll(updaterPushes.onStatusChange, state);
	}
}

function stateAfter(news: UpdateNews): Partial<UpdateState> {
	switch (news.event) {
		case "checking":
			return { status: "checking" };
		case "none":
			return { status: "not-available", errorMessage: null };
		case "available":
		case "downloaded": {
			// Both event names are also status names, so the event is used as the status directly.
			const { event: status, version, releaseDate } = news;
			const downloadPercent = status === "downloaded" ? 100 : 0;
			return { status, version, releaseDate, downloadPercent, errorMessage: null };
		}
		case "progress": {
			// The event is taken out so that it does not end up in the state. The percentage stays
			// unrounded here; rounding is for the log.
			const { event: _, percent: downloadPercent, ...numbers } = news;
			return { status: "downloading", downloadPercent, ...numbers };
		}
		case "error":
			// Version and progress stay as they were. An error does not block checkNow, so the
			// next check can try again.
			return { status: "error", errorMessage: news.error.message };
	}
}

function describe(news: UpdateNews): string {
	switch (news.event) {
		case "error":
			return news.error.stack ?? news.error.message;
		case "progress":
			return `${Math.round(news.percent)} %`;
		default:
			// "downloaded" with version 1.1.0 and no date reads "downloaded: v1.1.0 (?)"; news
			// without a version is just its name.
			return "version" in news ? `${news.event}: v${news.version} (${news.releaseDate ?? "?"})` : news.event;
	}
}

function log(level: string, message: string): void {
	writeMainLog(level, `[updater] ${message}`);
}
