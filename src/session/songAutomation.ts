import { laneEdits, timingEdits } from "../compiler/automation/automationEdits.ts";
import { planMeterAutomation } from "../compiler/automation/meterAutomation.ts";
import { buildStemFaderMutePlan } from "../compiler/automation/stemFaderMutePlan.ts";
import { tempoEvents } from "../compiler/automation/tempoAutomation.ts";
import type { IdSource } from "../live-set/ids.ts";
import type { SetText } from "../live-set/openSets.ts";
import type { TextEdit } from "../live-set/textEdits.ts";
import type { PlannedShow } from "../planning/plannedShow.ts";
import type { SessionAutomationReport, SessionOptions } from "./sessionRecords.ts";
import { closeFadersBetweenSongs } from "./songFaders.ts";

type AutomationSwitches = Pick<
	SessionOptions,
	"writeTempoAutomation" | "writeMeterAutomation" | "writeVolumeAutomation" | "loudnessGainsBySongId"
>;

interface SongAutomation {
	/** Of the main track. */
	timing: TextEdit[];
	/** Of the lanes. */
	faders: TextEdit[];
	report: Omit<SessionAutomationReport, "keyAnnotatedLocators">;
}

/** Moves tempo, time signature, faders and mutes from song to song, by the timeline that the stems lie on. */
export function automateSongs(
	set: SetText,
	{ timelinePlan, meterPlan, laneAssignmentPlan, stemDeepAnalysis }: PlannedShow,
	{
		writeTempoAutomation,
		writeMeterAutomation,
		writeVolumeAutomation,
		loudnessGainsBySongId,
	}: AutomationSwitches,
	allocId: IdSource,
): SongAutomation {
	const { songs } = timelinePlan;
	const tempo = writeTempoAutomation
		? tempoEvents(songs.map(({ startBeat: beat, bpm }) => ({ beat, bpm })))
		: null;
	const meter = writeMeterAutomation ? planMeterAutomation(timelinePlan, meterPlan).events : null;
	const timing = timingEdits(set, { tempo, meter }, allocId);

	const { laneAssignments } = laneAssignmentPlan;
	const levels = buildStemFaderMutePlan(laneAssignments, stemDeepAnalysis.stems, loudnessGainsBySongId);
	const trackVolumeAutomation = writeVolumeAutomation
		? closeFadersBetweenSongs(levels.trackVolumeAutomation, laneAssignments, songs)
		: [];
	const faders = { ...levels, trackVolumeAutomation };
	const { edits, missingLanes } = laneEdits(set, laneAssignments, faders, allocId);
	const written = trackVolumeAutomation.filter(({ trackPath }) => !missingLanes.has(trackPath));
	const isTimed = timing.length > 0;
	return {
		timing,
		faders: edits,
		report: {
			tempoEnvelopeWritten: isTimed && tempo !== null,
			tempoStepsWritten: isTimed && tempo ? songs.length : 0,
			meterEnvelopeWritten: isTimed && meter !== null,
			meterStepsWritten: isTimed && meter ? meter.length - 1 : 0,
			volumeEnvelopesWritten: written.length,
			volumeTrackSkipped: Array.from(missingLanes, (trackPath) => {
				return { trackPath, reason: "no_volume_automation_target" };
			}),
			loudnessGainsBySongId,
			quietSongs: writeVolumeAutomation ? levels.quietSongs : [],
		},
	};
}
