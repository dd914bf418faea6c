import { type Message, tell } from "../core/messages.ts";
import { roundTo } from "../core/numbers.ts";
import type { StemMeasurement } from "../core/project/songModel.ts";

interface MeasuredStem {
	fileName: string;
	audioAnalysis?: Partial<Pick<StemMeasurement, "tempoBpm" | "tempoConfidence">>;
}

/** One stem may play halves or triplets of what another one plays. */
const SAME_BEAT = [1, 2, 3, 4, 1 / 2, 1 / 3, 1 / 4, 2 / 3, 3 / 2, 3 / 4, 4 / 3];
/** Two stems of one song differ by less. */
const SAME_TEMPO = 0.01;
/** In many stems, the tempo is a guess. */
const SURE = 0.9;

/**
 * Stems that drift away from the others: bounced before the song got its tempo, or for another song. Where all do, the
 * song has the wrong one.
 */
export function findStemsAtOtherTempo(
	{ title: song, bpm }: { title: string; bpm: number },
	music: readonly MeasuredStem[],
): Message[] {
	const measured = music.flatMap(({ fileName: file, audioAnalysis }) => {
		const { tempoBpm, tempoConfidence } = audioAnalysis ?? {};
		return tempoBpm ? [{ file, heardBpm: tempoBpm, confidence: tempoConfidence ?? 0 }] : [];
	});
	const strays = measured.filter(
		({ heardBpm }) => !SAME_BEAT.some((count) => Math.abs(heardBpm / (bpm * count) - 1) < SAME_TEMPO),
	);
	if (strays.length === measured.length) return [];
	return strays
		.filter(({ confidence }) => confidence >= SURE)
		.map(({ file, heardBpm }) =>
			tell("stem_at_other_tempo", { song, file, bpm, heard: roundTo(1, heardBpm) }),
		);
}
