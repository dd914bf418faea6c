import type { TimelineSong } from "../planning/setlistTimeline.ts";
import type { StageFailure } from "./buildRecords.ts";

/** Tells the user why there is no new set, and what to do. The code is for support. */
export function explainFailure(failure: StageFailure, songs: readonly TimelineSong[]): string {
	return `Das Set wurde nicht fertig (${failure.failureCode}): ${findReason(failure, songs)}`;
}

function findReason({ stage, failureCode }: StageFailure, songs: readonly TimelineSong[]): string {
	switch (failureCode) {
		case "failed_reference_analysis":
			return "Das Referenz-Set von GigLoom fehlt oder ist beschädigt. GigLoom neu installieren.";
		case "failed_low_confidence_timeline": {
			const titles = songs
				.filter(({ durationSeconds }) => !(durationSeconds > 0))
				.map(({ title }) => `"${title}"`);
			return `Die Länge von ${titles.join(", ")} ist nicht bekannt. Stems hinzufügen oder den Song entfernen.`;
		}
		case "failed_mvp_audio_clip_write_count":
			return "Kein Stem hat eine Spur bekommen. Die Warnungen nennen die Gründe.";
		default:
			return `Im Schritt "${stage}" ist ein Fehler passiert. Einzelheiten stehen in "GigLoom/.build/reports".`;
	}
}
