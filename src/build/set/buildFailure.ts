import type { TimelineSong } from "../../planning/setlistTimeline.ts";

export interface StageFailure {
	stage: string;
	failureCode: string;
}

/** Tells the user why there is no new set, and what to do. The code is for support. */
export function explainFailure(failureCode: string, songs: readonly TimelineSong[]): string {
	return `Das Set wurde nicht fertig (${failureCode}): ${findReason(failureCode, songs)}`;
}

function findReason(failureCode: string, songs: readonly TimelineSong[]): string {
	switch (failureCode) {
		case "failed_reference_analysis":
			return "Das Referenz-Set von GigLoom fehlt oder ist beschädigt. GigLoom neu installieren.";
		case "failed_low_confidence_timeline": {
			const songsWithoutLength = songs.filter(({ durationSeconds }) => !(durationSeconds > 0));
			const titles = songsWithoutLength.map(({ title }) => `"${title}"`).join(", ");
			return `Ohne Stem ist die Länge von ${titles} nicht bekannt. Stems hinzufügen oder den Song entfernen.`;
		}
		case "failed_mvp_audio_clip_write_count":
			return "Kein Stem ist ins Set gekommen. Die Warnungen nennen die Gründe.";
		default:
			return "Das ist ein Fehler in GigLoom. In den Einstellungen ein Diagnose-Bundle erzeugen und melden.";
	}
}
