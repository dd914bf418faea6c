import { type Message, tell } from "../../core/messages.ts";
import type { TimelineSong } from "../../planning/setlistTimeline.ts";

export interface StageFailure {
	stage: string;
	failureCode: string;
}

/** Why there is no new set, and what to do. The code is for support. */
export function explainFailure(failure: string, songs: readonly TimelineSong[]): Message {
	switch (failure) {
		case "failed_reference_analysis":
			return tell("set_reference_missing", { failure });
		case "failed_low_confidence_timeline": {
			const songsWithoutLength = songs.filter(({ durationSeconds }) => !(durationSeconds > 0));
			const titles = songsWithoutLength.map(({ title }) => `"${title}"`);
			return tell("set_length_unknown", { failure, songs: titles.join(", ") });
		}
		case "failed_mvp_audio_clip_write_count":
			return tell("set_without_stems", { failure });
		case "failed_stems_vanished":
			return tell("set_stems_vanished");
		case "failed_gold_profile_not_propagated":
			return tell("set_profile_unknown");
		case "failed_structure_not_verified":
		case "failed_locators_not_verified":
		case "failed_audio_clips_not_verified":
		case "failed_midi_clips_not_verified":
		case "failed_clip_stage_prerequisites":
		case "failed_midi_stage_prerequisites":
		case "failed_automation_stage_prerequisites":
			return tell("set_not_verified", { failure });
		default:
			return tell("set_failed", { failure });
	}
}
