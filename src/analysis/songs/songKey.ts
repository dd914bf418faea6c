import type { SongModel } from "../../core/project/songModel.ts";
import type { StemDeepRow } from "../stems/stemDeepAnalyzer.ts";

export interface KeyDecision {
	key: string;
	keyConfidence: number;
	keySource: string;
	keyWarnings: string[];
}

export function getKey(
	song: Pick<SongModel, "key" | "keySource">,
	rows: readonly StemDeepRow[],
): KeyDecision {
	if (song.keySource === "user" && isKey(song.key)) return decide(song.key, 1, "user");
	const [surest] = rows
		.flatMap(({ audioAnalysis }) =>
			audioAnalysis && isKey(audioAnalysis.keyEstimate) ? [audioAnalysis] : [],
		)
		.toSorted((a, b) => (b.keyConfidence ?? 0) - (a.keyConfidence ?? 0));
	if (surest) {
		const confidence = surest.keyConfidence ?? 0;
		const key = `${surest.keyEstimate} ${surest.keyMode ?? ""}`.trim();
		return decide(
			key,
			confidence,
			"audio_engine",
			...(confidence < 0.4 ? ["key_low_confidence_verify"] : []),
		);
	}
	if (isKey(song.key)) return decide(song.key, 0.5, "metadata");
	const hint = rows.find(({ keyHint }) => isKey(keyHint))?.keyHint;
	if (hint) return decide(hint, 0.4, "filename", "key_from_filename_hint");
	return decide("unknown", 0.1, "fallback_unknown", "key_unknown");
}

function isKey(key: string | null | undefined): boolean {
	return !["", "unknown"].includes((key ?? "").trim().toLowerCase());
}

function decide(
	key: string,
	keyConfidence: number,
	keySource: string,
	...keyWarnings: string[]
): KeyDecision {
	return { key, keyConfidence, keySource, keyWarnings };
}
