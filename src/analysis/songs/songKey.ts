import type { SongModel } from "../../core/project/songModel.ts";
import type { StemDeepRow } from "../stems/stemDeepAnalyzer.ts";
import type { SongAnalysisVerdict } from "./audioResultAggregator.ts";

export interface KeyDecision {
	/** "A minor" */
	key: string;
	keyConfidence: number;
	keySource: string;
	keyWarnings: string[];
}

/** What the page shows counts; then what was measured and what the file names say. */
export function getKey(
	song: Pick<SongModel, "key" | "keySource" | "keyConfidence">,
	rows: readonly StemDeepRow[],
	heard: Pick<SongAnalysisVerdict, "key" | "keyMode" | "keyConfidence">,
): KeyDecision {
	if (isKey(song.key)) {
		const key = song.key.replace(/ Min$/, " minor").replace(/ Maj$/, " major");
		if (song.keySource === "user") return decide(key, 1, "user");
		if (song.keySource === "audio") return decideMeasured(key, song.keyConfidence ?? 0.5);
		return decide(key, 0.5, "metadata");
	}
	const { key: note, keyMode: mode, keyConfidence } = heard;
	if (isKey(note)) return decideMeasured([note, mode].filter(Boolean).join(" "), keyConfidence);
	const hint = rows.find(({ keyHint }) => isKey(keyHint))?.keyHint;
	if (hint) return decide(hint, 0.4, "filename", "key_from_filename_hint");
	return decide("unknown", 0.1, "fallback_unknown", "key_unknown");
}

function isKey(key: string | null | undefined): boolean {
	return !["", "unknown"].includes((key ?? "").trim().toLowerCase());
}

function decideMeasured(key: string, confidence: number): KeyDecision {
	const doubts = confidence < 0.4 ? ["key_low_confidence_verify"] : [];
	return decide(key, confidence, "audio_engine", ...doubts);
}

function decide(
	key: string,
	keyConfidence: number,
	keySource: string,
	...keyWarnings: string[]
): KeyDecision {
	return { key, keyConfidence, keySource, keyWarnings };
}
