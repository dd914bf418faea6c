import type { TempoPlan } from "../../analysis/songs/sessionAnalysisBuilder.ts";
import type { StemFaderMutePlan } from "./stemFaderMutePlan.ts";

/** What the set's parameters do during the show. Written into the project for support. */
export interface AutomationPlan extends StemFaderMutePlan {
	stage: "automation_plan";
	/** "fallback_none" for a build that came to no plan. */
	source: "analysis" | "fallback_none";
	tempoAutomation: { enabled: boolean; events: TempoEvent[] };
	/** The time signatures come from the timeline. */
	meterAutomation: { enabled: false; events: never[] };
	deviceAutomation: never[];
	skippedAutomation: never[];
	warnings: never[];
}

/** From this beat on the set plays at a song's tempo. */
export interface TempoEvent {
	beat: number;
	bpm: number;
	source: string;
	confidence: number;
}

export const emptyAutomationPlan: Readonly<AutomationPlan> = {
	stage: "automation_plan",
	source: "fallback_none",
	tempoAutomation: { enabled: false, events: [] },
	meterAutomation: { enabled: false, events: [] },
	trackVolumeAutomation: [],
	trackMuteAutomation: [],
	quietSongs: [],
	deviceAutomation: [],
	skippedAutomation: [],
	warnings: [],
};

/** Every song keeps the tempo at which the timeline was laid out, however sure the analysis was of it. */
export function buildAutomationPlan({ songBpms }: Pick<TempoPlan, "songBpms">): AutomationPlan {
	const events = songBpms
		.flatMap(({ absoluteStartBeat: beat, bpm, source, confidence }) =>
			beat === null ? [] : [{ beat, bpm, source, confidence }],
		)
		.sort((a, b) => a.beat - b.beat);
	return {
		...emptyAutomationPlan,
		source: "analysis",
		tempoAutomation: { enabled: events.length > 1, events },
	};
}
