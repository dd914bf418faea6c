import type { LightshowSongResult } from "../../exports/lightshow/lightshowRecords.ts";
import { showNotice } from "../notices.ts";
import { state } from "../store.ts";
import { errorText, t } from "../texts/texts.ts";

/** Whether no export for the lighting desk can begin. The user is told. */
export function isDeskExportRefused(title: string): boolean {
	const reasons = [
		[() => state.songs.length === 0, "cue.export.noSongs"],
		[() => state.cuePointsSong !== null, "busy.export"],
	] as const;
	const [holds, reason] = reasons.find(([holds]) => holds()) ?? [];
	if (reason) showNotice("info", title, t(reason), { holds });
	return reason !== undefined;
}

/** Why there is no export. */
export function failureOf({ message, error }: { message?: string; error: string | null }): string {
	return errorText(message ?? error ?? undefined);
}

/** Why a song has no audio in an export for the lighting desk; null when it has. */
export function explainSong({ skipReason, status, error }: LightshowSongResult): string | null {
	if (skipReason) return t(`light.skipped.${skipReason}`);
	return status === "failed" ? errorText(error ?? undefined) : null;
}
