import type { LightshowSongResult } from "../../exports/lightshow/lightshowRecords.ts";
import { showNotice } from "../notices.ts";
import { state } from "../store.ts";
import { errorText, t } from "../texts/texts.ts";

/** Whether there is nothing to export. The user is told. */
export function hasNoSongs(title: string): boolean {
	const isEmpty = () => state.songs.length === 0;
	if (isEmpty()) showNotice("info", title, t("cue.export.noSongs"), { holds: isEmpty });
	return isEmpty();
}

/** Why a song has no audio in an export for the lighting desk; null when it has. */
export function explainSong({ skipReason, status, error }: LightshowSongResult): string | null {
	if (skipReason) return t(`light.skipped.${skipReason}`);
	return status === "failed" ? errorText(error ?? undefined) : null;
}
