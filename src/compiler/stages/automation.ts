/*
 * Plans tempo, meter and lane automation for the show and turns the plans into text edits on the
 * set. Two refusals come first, so no edit is computed for a show that may not be written. Cuts,
 * new envelopes and the id counter are all worked out against the same unedited text and applied
 * in one go. One id allocator serves every new element, and the report is assembled from the same
 * plans and edits.
 */
import { createIdAllocator, nextPointeeIdEdits } from "../../live-set/ids.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import { BOOT_TIME } from "../../writers/automationEnvelopes.ts";
import { clearAllAutomationEvents } from "../automation/automationCleanup.ts";
import { laneEdits, timingEdits } from "../automation/automationEdits.ts";
import {
	describeChecks,
	describeLanes,
	describeMeter,
	describeTempo,
} from "../automation/automationFindings.ts";
import { buildAutomationPlan } from "../automation/automationPlan.ts";
import { planMeterAutomation } from "../automation/meterAutomation.ts";
import { buildStemFaderMutePlan } from "../automation/stemFaderMutePlan.ts";
import { tempoEvents } from "../automation/tempoAutomation.ts";
import type { StageInput, StageResult } from "../compileStage.ts";
import { refuseFakeTimeline } from "../fakeTimeline.ts";
import { type AutomationReport, noAutomation } from "../report/automationReport.ts";
import { findGateFailures } from "../stageGate.ts";

/** Replaces all that moves by itself in the set: tempo, time signature, and the lanes' faders and switches. */
export function compileAutomation(input: StageInput): StageResult {
	const { set, show, options } = input;
	const { timelinePlan, meterPlan, tempoPlan } = show;
	const refusal = refuseFakeTimeline(timelinePlan);
	if (refusal) return refusal;
	if (findGateFailures("automation", input).length > 0) {
		return { failureCode: "failed_automation_stage_prerequisites", report: { manualVerifyRequired: true } };
	}

	const { laneAssignments } = show.laneAssignmentPlan;
	const { stems } = show.stemDeepAnalysis;
	// Lanes are always planned afresh from the stems. Because they are spread last in the next
	// line, they also override lane fields of an automation plan that was passed in.
	const faders = buildStemFaderMutePlan(laneAssignments, stems, options.loudnessGainsBySongId);
	const automationPlan = { ...(input.automationPlan ?? buildAutomationPlan(tempoPlan)), ...faders };
	const { events: songTempos } = automationPlan.tempoAutomation;
	// Both conditions must hold. Otherwise the set gets a single event at boot time with the
	// project's default tempo, and the status below says "initial_only".
	const hasSongTempos = tempoPlan.tempoPolicy === "per_song_bpm" && songTempos.length > 0;
	const tempo = hasSongTempos
		? tempoEvents(songTempos)
		: [{ time: BOOT_TIME, value: tempoPlan.projectDefaultBpm }];
	const meter = planMeterAutomation(timelinePlan, meterPlan);

	// Timing and lanes must draw from this one allocator, or two new elements could receive the
	// same id.
	const allocId = createIdAllocator(set.xml);
	const { cuts, ...removed } = clearAllAutomationEvents(set.xml);
	const timing = timingEdits(set, { tempo, meter: meter.events }, allocId);
	const lanes = laneEdits(set, laneAssignments, faders, allocId);
	// The old envelopes are cut already.
	const additions = [...timing, ...lanes.edits].filter(({ text }) => text !== "");
	// Every position refers to the unedited text, so the edits have to be applied together. An
	// edit with empty text would delete a range that the cuts already cover, which is why those
	// were filtered out. The next free id is read last, after timing and lanes have taken theirs.
	const xml = applyEdits(set.xml, [
		...cuts,
		...additions,
		...nextPointeeIdEdits(set.xml, allocId.peekNext()),
	]);

	// Without a single timing edit there was no place to write to, so the tempo status becomes
	// "envelope_target_missing" whatever the policy says.
	const hasTiming = timing.length > 0;
	const tempoStatus = hasSongTempos ? "written" : "initial_only";
	// Later spreads win: the defaults come first, then the cleanup counts, then what this run
	// wrote.
	const report: AutomationReport = {
		...noAutomation,
		...removed,
		automationWriteStatus: songTempos.length > 0 ? "written_experimental" : "skipped_no_source_data",
		automationPlan,
		...describeTempo(tempoPlan, hasTiming ? tempoStatus : "envelope_target_missing", songTempos.length),
		...describeMeter(meter, hasTiming),
		...describeLanes(faders, lanes.missingLanes),
	};
	// The checks read the finished report, so it has to be complete before they are added to it.
	return {
		xml,
		report: {
			...report,
			...describeChecks(report, options.requestedBuildMode ?? null),
			tempoPolicy: tempoPlan.tempoPolicy,
			projectDefaultBpm: tempoPlan.projectDefaultBpm,
			timeSignaturePolicy: meterPlan.timeSignaturePolicy,
			warnings: [
				...(report.tempoCollapseWarning
					? [`tempo_single_for_all_songs:${report.tempoAutomationWriteStatus}`]
					: []),
				...Array.from(lanes.missingLanes, (lane) => `lane_track_missing:${lane}`),
			],
		},
	};
}
