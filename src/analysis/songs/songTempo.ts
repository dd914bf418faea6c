import type { SongModel } from "../../core/project/songModel.ts";
import type { StemDeepRow } from "../stems/stemDeepAnalyzer.ts";
import { isReferenceRole } from "../stems/stemTempoOrder.ts";
import { wholeTempo } from "./tempoFusion.ts";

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
	song: Pick<SongModel, "bpm" | "userOverrides">,
	rows: readonly StemDeepRow[],
): TempoDecision {
	if (song.userOverrides.bpm) return decide(song.userOverrides.bpm, 0.8, "userOverride");
	if (song.bpm) return decide(song.bpm, 0.8, "metadata");
	const click = measuredClick(rows);
	if (click) return click;

	const music = measuredMusic(rows);
	const embeddedBpm = rows.find(({ metadataBpm }) => metadataBpm)?.metadataBpm;
	if (embeddedBpm && (!music || bpmWithinOctave(music.bpm, embeddedBpm))) {
		const doubts = music ? [] : ["bpm_from_embedded_metadata_unverified"];
		return decide(embeddedBpm, 0.9, "metadata:wav_acid", ...doubts);
	}
	if (music) return music;

	const hint = rows.find(({ bpmHint }) => bpmHint)?.bpmHint;
	if (hint) return decide(hint, 0.5, "filename", "bpm_from_filename_hint");
	return decide(120, 0.2, "fallback_default_120", "bpm_unknown_defaulted_to_120");
}

function measuredClick(rows: readonly StemDeepRow[]): TempoDecision | null {
	for (const { role, audioAnalysis } of rows) {
		const { tempoBpm, tempoConfidence, tempoSource } = audioAnalysis ?? {};
		if (role === "click" && tempoBpm && tempoSource === "click_onset_regression") {
			return decide(tempoBpm, tempoConfidence ?? 0.95, "audio_engine:click_onset");
		}
	}
	return null;
}

/** The drums know the tempo best; without any, the stem with the most rhythm in it. */
function measuredMusic(rows: readonly StemDeepRow[]): TempoDecision | null {
	const measured = rows.flatMap(({ role, audioAnalysis }) =>
		audioAnalysis?.tempoBpm && !isReferenceRole(role)
			? [{ ...audioAnalysis, role, bpm: audioAnalysis.tempoBpm }]
			: [],
	);
	const drums = measured.find(({ role }) => role === "drums");
	const [mostRhythmic] = measured.toSorted((a, b) => (b.percussiveRatio ?? -1) - (a.percussiveRatio ?? -1));
	const chosen = drums ?? mostRhythmic;
	if (!chosen) return null;
	const withoutDrums = measured.length === 1 ? "single_musical_stem" : "highest_percussive_ratio";
	const reason = drums ? "drums" : withoutDrums;
	return decide(
		wholeTempo(chosen.bpm, chosen.durationSeconds),
		chosen.tempoConfidence ?? 0.7,
		`audio_engine:${reason}:${chosen.role}`,
	);
}

/** Whether two tempos are the same one, counted in halves, doubles or quarters. */
function bpmWithinOctave(reference: number, bpm: number): boolean {
	return OCTAVES.some((factor) => Math.abs(bpm * factor - reference) / reference <= OCTAVE_TOLERANCE);
}

function decide(bpm: number, bpmConfidence: number, bpmSource: string, ...bpmWarnings: string[]) {
	return { bpm, bpmConfidence, bpmSource, bpmWarnings };
}
