import type { SetlistSong, SetlistStem } from "../../planning/setlist/setlistSong.ts";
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
	return channels === 1 ? "mono" : "stereo";
}

export function dbLabel({ volumeDb = 0, muted }: Pick<SetlistStem, "volumeDb" | "muted">): string {
	if (muted) return "MUTE";
	return volumeDb <= -60 ? "−∞" : `${volumeDb > 0 ? "+" : ""}${volumeDb.toFixed(1)} dB`;
}

/** What a gap means for the end of the song before. */
export function placementHint(gapBars: number): string {
	const bars = Math.abs(gapBars);
	const length = `${bars} ${bars === 1 ? t("place.bars.one") : t("place.bars.many")}`;
	if (gapBars === 0) return t("place.hint.seamless");
	return gapBars > 0 ? t("place.hint.gap", { t: length }) : t("place.hint.overlap", { t: length });
}
