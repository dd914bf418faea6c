import { isSurround } from "../../core/text.ts";
import type { SetlistSong, SetlistStem } from "../../planning/setlist/setlistSong.ts";
import { LOWEST_DB } from "../../planning/setlist/songMix.ts";
import { t } from "../texts/texts.ts";

/** The tone of a stem's role. */
export function stemColor(role: string): "drums" | "bass" | "vocals" | "other" {
	const tones = [
		["drum", "drums"],
		["bass", "bass"],
		["voc", "vocals"],
	] as const;
	return tones.find(([word]) => role.toLowerCase().includes(word))?.[1] ?? "other";
}

/** Null while it is not known. */
export function songKeyText({ key }: Pick<SetlistSong, "key">): string | null {
	return key && key !== "unknown" ? key : null;
}

export function channelLabel(channels: number | null | undefined): string {
	if (isSurround({ channels })) return "surround";
	return channels === 1 ? "mono" : "stereo";
}

export function dbLabel({ volumeDb = 0, muted }: Pick<SetlistStem, "volumeDb" | "muted">): string {
	if (muted) return "MUTE";
	return volumeDb <= LOWEST_DB ? "−∞" : `${volumeDb > 0 ? "+" : ""}${volumeDb.toFixed(1)} dB`;
}

/** What a gap means for the end of the song before. */
export function placementHint(gapBars: number, countInBars: number, ableSet: boolean): string {
	if (gapBars > 0) return t(ableSet ? "place.hint.gapAbleSet" : "place.hint.gap", { t: barCount(gapBars) });
	const hint = gapBars === 0 ? t("place.hint.seamless") : t("place.hint.overlap", { t: barCount(-gapBars) });
	if (countInBars === 0) return hint;
	return `${hint} ${t("place.hint.countIn", { t: barCount(countInBars), tab: t("tab.click") })}`;
}

function barCount(bars: number): string {
	return `${bars} ${bars === 1 ? t("place.bars.one") : t("place.bars.many")}`;
}
