import type { ImportResult } from "../../import/importPipeline.ts";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { silentStems } from "../../planning/setlist/songMix.ts";
import { showNotice } from "../notices.ts";
import { type TextKey, t } from "../texts/texts.ts";

/** What leads the band is a click, timecode or, by any other role, a cue. */
const KINDS = new Map<string, TextKey>([
	["Click", "import.click"],
	["LTC", "import.timecode"],
]);

/** Names the files that an import left out or muted, after those that it could not unpack. */
export function tellWhatIsSilent(
	{ stems }: ImportResult,
	songs: readonly SetlistSong[],
	notUnpacked: readonly string[],
): void {
	const leftOut = stems.filter(({ stemCategory }) => stemCategory === "technical");
	const kinds = leftOut.map(({ detectedRole }) => t(KINDS.get(detectedRole) ?? "import.cues"));
	const muted = songs.flatMap((song) => [...silentStems(song)]);
	const files = [
		...notUnpacked,
		...leftOut.map(({ filePath }) => filePath),
		...muted.map(({ path }) => path),
	];
	if (files.length === 0) return;
	const sentences = [
		...(notUnpacked.length > 0 ? [t("import.notUnpacked", { n: notUnpacked.length })] : []),
		...(leftOut.length > 0 ? [t("import.leftOut", { kinds: [...new Set(kinds)].join(", ") })] : []),
		...(muted.length > 0 ? [t("import.muted")] : []),
	];
	showNotice("info", t("import.silent"), sentences.join(" "), { detail: files.join("\n") });
}
