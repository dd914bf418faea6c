import type { ImportResult } from "../../import/importPipeline.ts";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { showNotice } from "../notices.ts";
import { type TextKey, t } from "../texts/texts.ts";

/** What leads the band is a click, timecode or, by any other role, a cue. */
const KINDS = new Map<string, TextKey>([
	["Click", "import.click"],
	["LTC", "import.timecode"],
]);

/** Names the files that an import left out or muted. */
export function tellWhatIsSilent({ stems }: ImportResult, songs: readonly SetlistSong[]): void {
	const leftOut = stems.filter(({ stemCategory }) => stemCategory === "technical");
	const kinds = leftOut.map(({ detectedRole }) => t(KINDS.get(detectedRole) ?? "import.cues"));
	const muted = songs.flatMap((song) => song.stems).filter((stem) => stem.muted);
	const files = [...leftOut.map(({ filePath }) => filePath), ...muted.map(({ path }) => path)];
	if (files.length === 0) return;
	const sentences = [
		...(leftOut.length > 0 ? [t("import.leftOut", { kinds: [...new Set(kinds)].join(", ") })] : []),
		...(muted.length > 0 ? [t("import.muted")] : []),
	];
	showNotice("info", t("import.silent"), sentences.join(" "), { detail: files.join("\n") });
}
