import type { StemSlotRoute } from "../core/project/templateRoutingRecords.ts";

type SlotTarget = Omit<StemSlotRoute, "stemSlot">;

const nowhere: SlotTarget = {
	targetType: "ignore",
	targetGroupName: null,
	targetTrackName: null,
	laneAllocation: "fixed",
	output: null,
	targetBusTrack: null,
	fallbackGroupName: null,
	fallbackTrackName: null,
	required: false,
	status: "ignored",
};
const drums = toGroup("DRUMS", "1/2", "1/2 BUS DRUMS");
const instrumental = toGroup("INSTRUMENTAL", "3/4", "3/4 BUS INSTRUMENTAL");

/** Where the stems of each slot go in a new project. */
export const STEM_SLOT_ROUTING_DEFAULTS: Record<string, SlotTarget> = {
	Drums: { ...drums, required: true },
	"Drums 2": drums,
	Bass: { ...toGroup("BASS", "7", "7 BUS BASS"), required: true },
	Master: instrumental,
	"Full Mix": instrumental,
	"Backing Track": instrumental,
	Instrumental: instrumental,
	MidHighs: instrumental,
	Keys: instrumental,
	Guitars: instrumental,
	FX: instrumental,
	"Backing Vocals": toGroup("BACKGROUND VOCALS", "5/6", "5/6 BUS BGV"),
	"Main Vocals": toGroup("LEAD VOCAL", "9/10", "9/10 LEAD VOC"),
	"Guide Vocals": { ...toTrack("Guide +GUIDE", "12"), fallbackTrackName: "12 CUE" },
	Click: { ...toTrack("11 CLICK", "11"), required: true },
	LTC: { ...toTrack("8 LTC TIMECODE", "8"), required: true },
	Video: { ...toGroup("INSTRUMENTAL", "3/4", null), status: "needs_review" },
	Misc: {
		...toGroup("LISTEN ONLY", "No Output", null),
		fallbackGroupName: "INSTRUMENTAL",
		status: "needs_review",
	},
	Ignore: nowhere,
};

function toGroup(targetGroupName: string, output: string, targetBusTrack: string | null): SlotTarget {
	return {
		...nowhere,
		targetType: "group",
		targetGroupName,
		laneAllocation: "automatic",
		output,
		targetBusTrack,
		status: "planned",
	};
}

function toTrack(targetTrackName: string, output: string): SlotTarget {
	return { ...nowhere, targetType: "technical_track", targetTrackName, output, status: "planned" };
}
