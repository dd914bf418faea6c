import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { routingRows } from "../project/routing.ts";
import type { PageState } from "../store.ts";
import { t } from "../texts/texts.ts";

/** "red": an export is impossible. There is no green: the settings are always worth a look. */
export interface ExportStatus {
	level: "red" | "yellow";
	label: string;
	items: string[];
}

type StatusFields = Pick<PageState, "songs" | "analysisMode" | "routingConfig">;

export function computeStatus({ songs, analysisMode, routingConfig }: StatusFields): ExportStatus {
	if (songs.length === 0) return impossible(t("status.addSongs"));
	if (!analysisMode) return impossible(t("status.chooseMode"));
	if (routingConfig && routingRows(routingConfig).length < 2) return impossible(t("status.minRoutings"));
	const incomplete = songs.filter((song) => missingValues(song).length > 0);
	if (incomplete.length > 0) {
		return impossible(
			...incomplete.map((song) =>
				t("status.songMissing", { name: song.name, missing: missingValues(song).join(" & ") }),
			),
		);
	}
	return { level: "yellow", label: t("status.exportWithHints"), items: [t("status.checkSettings")] };
}

/** What a song needs before it can have its place in the show, by name. */
function missingValues({ bpm, durationSeconds }: SetlistSong): string[] {
	return [
		...((bpm ?? 0) > 0 ? [] : [t("status.missing.bpm")]),
		...(durationSeconds > 0 ? [] : [t("status.missing.dur")]),
	];
}

function impossible(...items: string[]): ExportStatus {
	return { level: "red", label: t("status.exportImpossible"), items };
}
