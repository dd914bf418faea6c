import type { StemSlotRoute } from "../core/project/templateRoutingRecords.ts";
import { stemGroups } from "../live-set/showTracks.ts";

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
const drums = toGroup(stemGroups.drums.name, "1/2", "1/2 BUS DRUMS");
const instrumental = toGroup(stemGroups.instrumental.name, "3/4", "3/4 BUS INSTRUMENTAL");

/**
 * Where the stems of each slot go by the build plan and by the routing that projects store. The set does not go by
 * it: there `stemRoles.ts` gives a slot its role and the role its lanes.
 */
export const STEM_SLOT_ROUTING_DEFAULTS: Record<string, SlotTarget> = {
	Drums: { ...drums, required: true },
	"Drums 2": drums,
	Bass: { ...toGroup(stemGroups.bass.name, "7", "7 BUS BASS"), required: true },
	Master: instrumental,
	"Full Mix": instrumental,
	"Backing Track": instrumental,
	Instrumental: instrumental,
	MidHighs: instrumental,
	Keys: instrumental,
	Guitars: instrumental,
	FX: instrumental,
	"Backing Vocals": toGroup(stemGroups.backgroundVocals.name, "5/6", "5/6 BUS BGV"),
	"Main Vocals": toGroup(stemGroups.leadVocal.name, "9/10", "9/10 LEAD VOC"),
	"Guide Vocals": { ...toTrack("Guide +GUIDE", "12"), fallbackTrackName: stemGroups.cue.name },
	Click: { ...toTrack(stemGroups.click.name, "11"), required: true },
	LTC: { ...toTrack(stemGroups.timecode.name, "8"), required: true },
	Video: { ...toGroup(stemGroups.instrumental.name, "3/4", null), status: "needs_review" },
	Misc: {
		...toGroup("LISTEN ONLY", "No Output", null),
		fallbackGroupName: stemGroups.instrumental.name,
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
