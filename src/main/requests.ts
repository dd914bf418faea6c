import { AUDIO_FILE_EXTENSIONS } from "../core/text.ts";
import { getLanguage } from "../services/language.ts";
import { writeMainLog } from "../services/log.ts";
import { appRequests, requests } from "./bridge.ts";
import type { Desktop } from "./desktop/desktop.ts";

/** Time for the answer to reach the page. */
const QUIT_DELAY_MS = 100;

export function registerIpcHandlers(desktop: Desktop): void {
	desktop.answer(appRequests.quit, () => {
		setTimeout(desktop.quit, QUIT_DELAY_MS);
		return { ok: true };
	});

	desktop.answer(requests.selectFiles, (_, page) =>
		page.choose({
			files: true,
			folders: false,
			multiple: true,
			filters: [
				{ name: "Audio", extensions: [...AUDIO_FILE_EXTENSIONS] },
				{ name: "Alle Dateien", extensions: ["*"] },
			],
		}),
	);
	for (const request of [requests.selectFolder, requests.selectProjectFolder]) {
		desktop.answer(request, async (_, page) => {
			const [folder = null] = await page.choose({
				files: false,
				folders: true,
				multiple: false,
				filters: [],
			});
			return folder;
		});
	}

	desktop.answer(requests.getLanguage, getLanguage);
	desktop.answer(requests.getAppVersion, () => desktop.version);
	desktop.answer(requests.writeLog, ({ level = "info", message = "", data = null }) =>
		writeMainLog(level, message, data),
	);
}
