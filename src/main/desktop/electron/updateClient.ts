import type { AppUpdater, UpdateInfo } from "electron-updater";
import { PROVIDER_FILE } from "../../provider.ts";
import type { UpdateClient, UpdateNews } from "../desktop.ts";

/** Downloads whatever it finds, and refuses a file that is not the one that the feed describes. */
export function connectUpdater(
	updater: AppUpdater,
	feed: string,
	tell: (news: UpdateNews) => void,
): UpdateClient {
	updater.logger = null;
	// Its own configuration, which could only say where downloads wait: by default, under the program's name.
	updater.updateConfigPath = PROVIDER_FILE;
	updater.setFeedURL({ provider: "generic", url: feed });
	// In place of a number that would tell this copy from all others.
	updater.requestHeaders = { "x-user-staging-id": "" };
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
