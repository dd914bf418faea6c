import { applyAutoMixToStemAnalysis, type StemAutoMixReport } from "../analysis/mix/stemAutoMixPlanner.ts";
import { getStemMixProfile } from "../analysis/mix/stemMixProfiles.ts";
import {
	buildMeterPlan,
	buildTempoPlan,
	type MeterPlan,
	type TempoPlan,
} from "../analysis/songs/sessionAnalysisBuilder.ts";
import { analyzeSongDeep, type SongDeepAnalysis } from "../analysis/songs/songDeepAnalyzer.ts";
import type { StemDeepAnalysis } from "../analysis/stems/stemDeepAnalyzer.ts";
import type { BuildSettings, ProjectModel } from "../core/project/projectModel.ts";
import { buildGoldLaneAssignmentPlan, type LaneAssignmentPlan } from "./laneAssignment.ts";
import { buildGoldLocatorPlan, type LocatorPlan } from "./locatorPlan.ts";
import { buildGoldTimeline, type TimelinePlan } from "./setlistTimeline.ts";

/** All that is known and planned of a show before its set is written. Every stage takes from it what it needs. */
export interface PlannedShow {
	/** With the levels at which the stems play. */
	stemDeepAnalysis: StemDeepAnalysis;
	songDeepAnalysis: SongDeepAnalysis;
	/** What the automatic mix did to the levels; null where it was not to touch them. */
	stemMixPlan: StemAutoMixReport | null;
	timelinePlan: TimelinePlan;
	laneAssignmentPlan: LaneAssignmentPlan;
	locatorPlan: LocatorPlan;
	meterPlan: MeterPlan;
	tempoPlan: TempoPlan;
}

/** Plans a project's show from what is known of its stems. */
export function planShow(project: ProjectModel, heardStems: StemDeepAnalysis): PlannedShow {
	const { buildSettings: settings } = project;
	const songDeepAnalysis = analyzeSongDeep(project, heardStems);
	const meterPlan = buildMeterPlan(songDeepAnalysis);
	const timelinePlan = buildGoldTimeline(songDeepAnalysis, {
		gapBars: settings.timelineGapBars,
		startBeat: settings.timelineStartBeat,
		meterPlan,
	});
	return {
		...mixStems(heardStems, songDeepAnalysis, settings),
		songDeepAnalysis,
		timelinePlan,
		laneAssignmentPlan: buildGoldLaneAssignmentPlan(heardStems, timelinePlan, {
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

/** Where the set is a copy of its template, the user fills one of their own, from the levels that the stems brought. */
function mixStems(
	heardStems: StemDeepAnalysis,
	songDeepAnalysis: SongDeepAnalysis,
	{ autoMixStems, simpleAlsAction, stemMixProfile }: BuildSettings,
): Pick<PlannedShow, "stemDeepAnalysis" | "stemMixPlan"> {
	if (autoMixStems === false || simpleAlsAction === false) {
		return { stemDeepAnalysis: heardStems, stemMixPlan: null };
	}
	const stemDeepAnalysis = { ...heardStems, stems: heardStems.stems.map((stem) => ({ ...stem })) };
	const profile = getStemMixProfile(stemMixProfile);
	return {
		stemDeepAnalysis,
		stemMixPlan: applyAutoMixToStemAnalysis(stemDeepAnalysis, songDeepAnalysis, profile),
	};
}
