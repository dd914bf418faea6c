import { wordNotes } from "../../core/messages.ts";
import type { LightshowSongResult } from "../../exports/lightshow/lightshowRecords.ts";
import { showNotice } from "../notices.ts";
import { state } from "../store.ts";
import { errorText, getLang, t } from "../texts/texts.ts";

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
	if (error === "export_runs") return t("busy.export");
	return errorText(message ?? error ?? "", "desk_failed");
}

/** Null when an export found all files as the last one left them. */
export function tellOfBackups(...bundles: ({ backups: string[] } | null)[]): string | null {
	const n = bundles.flatMap((bundle) => bundle?.backups ?? []).length;
	return n > 0 ? t("desk.backups", { n }) : null;
}

/** Why a song has no audio in an export for the lighting desk, or which stems that lacks; null when it is whole. */
export function explainSong({ skipReason, faults }: LightshowSongResult): string | null {
	if (skipReason) return t(`light.skipped.${skipReason}`);
	return wordNotes(faults, getLang()).join(" · ") || null;
}
