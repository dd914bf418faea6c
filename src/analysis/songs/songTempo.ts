import { FALLBACK_BPM, type SongModel } from "../../core/project/songModel.ts";
import type { StemDeepRow } from "../stems/stemDeepAnalyzer.ts";
import type { SongAnalysisVerdict } from "./audioResultAggregator.ts";
import { countedAsNamed } from "./tempoFusion.ts";

export interface TempoDecision {
	bpm: number;
	bpmConfidence: number;
	bpmSource: string;
	bpmWarnings: string[];
}

const OCTAVES = [0.25, 0.5, 1, 2, 4];
const OCTAVE_TOLERANCE = 0.06;

/** What the user or the page set counts; then what was measured, what the file holds and what its name says. */
export function getBpm(
	song: Pick<SongModel, "bpm" | "userOverrides" | "bpmHint">,
	rows: readonly StemDeepRow[],
	heard: Pick<SongAnalysisVerdict, "bpm" | "bpmConfidence" | "bpmSource">,
): TempoDecision {
	if (song.userOverrides.bpm) return decide(song.userOverrides.bpm, 0.8, "userOverride");
	if (song.bpm) return decide(song.bpm, 0.8, "metadata");
	const measuredBpm = heard.bpm && countedAsNamed(heard.bpm, song.bpmHint);
	const embeddedBpm = rows.find(({ metadataBpm }) => metadataBpm)?.metadataBpm;
	const isClick = heard.bpmSource === "click_onset_regression";
	if (embeddedBpm && !isClick && (!measuredBpm || bpmWithinOctave(measuredBpm, embeddedBpm))) {
		const doubts = measuredBpm ? [] : ["bpm_from_embedded_metadata_unverified"];
		return decide(embeddedBpm, 0.9, "metadata:wav_acid", ...doubts);
	}
	if (measuredBpm) return decide(measuredBpm, heard.bpmConfidence, `audio_engine:${heard.bpmSource}`);

	const hint = song.bpmHint || rows.find(({ bpmHint }) => bpmHint)?.bpmHint;
	if (hint) return decide(hint, 0.5, "filename", "bpm_from_filename_hint");
	return decide(FALLBACK_BPM, 0.2, "fallback_default_120", "bpm_unknown_defaulted_to_120");
}

/** Whether two tempos are the same one, counted in halves, doubles or quarters. */
function bpmWithinOctave(reference: number, bpm: number): boolean {
	return OCTAVES.some((factor) => Math.abs(bpm * factor - reference) / reference <= OCTAVE_TOLERANCE);
}

function decide(bpm: number, bpmConfidence: number, bpmSource: string, ...bpmWarnings: string[]) {
	return { bpm, bpmConfidence, bpmSource, bpmWarnings };
}
