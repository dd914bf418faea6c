import { readFileSync } from "node:fs";
import type { AppUpdater, UpdateInfo } from "electron-updater";
import type { UpdateClient, UpdateNews } from "../desktop.ts";

/** The file configures the client. Whoever ships the program writes the address of the feed into it. */
export function hasAddress(feedFile: string): boolean {
	const { url }: { url: string } = JSON.parse(readFileSync(feedFile, "utf8"));
	return url !== "";
}

/** Downloads whatever it finds, and refuses a file that is not the one that the feed describes. */
export function connectUpdater(
	updater: AppUpdater,
	feedFile: string,
	tell: (news: UpdateNews) => void,
): UpdateClient {
	updater.logger = null;
	updater.updateConfigPath = feedFile;
	const describe = ({ version, releaseDate }: UpdateInfo) => ({
		version,
		// Feeds may leave it out.
		releaseDate: releaseDate ?? null,
	});
	updater.on("checking-for-update", () => tell({ event: "checking" }));
	updater.on("update-not-available", () => tell({ event: "none" }));
	updater.on("update-available", (info) => tell({ event: "available", ...describe(info) }));
	updater.on("update-downloaded", (info) => tell({ event: "downloaded", ...describe(info) }));
	updater.on("download-progress", ({ percent, bytesPerSecond, total, transferred }) =>
		tell({ event: "progress", percent, bytesPerSecond, total, transferred }),
	);
	updater.on("error", (error) => tell({ event: "error", error }));
	return {
		async check() {
			const found = await updater.checkForUpdates();
			// A download that fails is told as news, too.
			found?.downloadPromise?.catch(() => {});
		},
		install: () => updater.quitAndInstall(true, true),
	};
}
