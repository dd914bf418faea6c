import {
	buildMeterPlan,
	buildTempoPlan,
	type MeterPlan,
	type TempoPlan,
} from "../analysis/songs/sessionAnalysisBuilder.ts";
import type { SongDeepAnalysis } from "../analysis/songs/songDeepAnalyzer.ts";
import type { StemDeepAnalysis } from "../analysis/stems/stemDeepAnalyzer.ts";
import type { BuildSettings } from "../core/project/projectModel.ts";
import { buildGoldLaneAssignmentPlan, type LaneAssignmentPlan } from "../planning/laneAssignment.ts";
import { buildGoldLocatorPlan, type LocatorPlan } from "../planning/locatorPlan.ts";
import { buildGoldTimeline, type TimelinePlan } from "../planning/setlistTimeline.ts";

/** What the stages write into the set, as it follows from the analysis. */
export interface ShowPlans {
	timelinePlan: TimelinePlan;
	laneAssignmentPlan: LaneAssignmentPlan;
	locatorPlan: LocatorPlan;
	meterPlan: MeterPlan;
	tempoPlan: TempoPlan;
}

export function planShow(
	songDeepAnalysis: SongDeepAnalysis,
	stemDeepAnalysis: StemDeepAnalysis,
	settings: BuildSettings,
): ShowPlans {
	const meterPlan = buildMeterPlan(songDeepAnalysis);
	const timelinePlan = buildGoldTimeline(songDeepAnalysis, {
		gapBars: settings.timelineGapBars,
		startBeat: settings.timelineStartBeat,
		meterPlan,
	});
	return {
		timelinePlan,
		laneAssignmentPlan: buildGoldLaneAssignmentPlan(stemDeepAnalysis, timelinePlan, {
			warpEnabled: settings.warpEnabled === true,
		}),
		locatorPlan: buildGoldLocatorPlan(timelinePlan, songDeepAnalysis, {
			minSectionConfidence: settings.sectionConfidenceThreshold,
			ableSet: settings.ableSet === true,
			sectionLocatorMode: settings.sectionLocatorMode,
		}),
		meterPlan,
		tempoPlan: buildTempoPlan(songDeepAnalysis, timelinePlan),
	};
}
