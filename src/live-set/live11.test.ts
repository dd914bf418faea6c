/*
 * Runs whole texts of sets through the conversion and compares the outcome character by character,
 * so a lost space or line break counts as much as a wrong tag. Two fixtures show one set before
 * and after, and the finished one goes through again to prove that it comes back untouched. The
 * other cases cover input that is refused and parts written into a set that already names Live 11.
 */
import { expect, test } from "vitest";
import { detectAlsVersion, downgradeAlsXmlToLive11, fitPartsToSet } from "./live11.ts";

const LIVE_11_ROOT =
	'<Ableton MajorVersion="5" MinorVersion="11.0_11300" SchemaChangeCount="3" Creator="Ableton Live 11.3.21" Revision="5ac24cad7c51ea0671d49e6b4885371f15b57c1e">';

/** A beta's root tag: another order, one attribute less, one that Live 11 does not know. */
const LIVE_12_SET = `<?xml version="1.0" encoding="UTF-8"?>
<Ableton MinorVersion="12.0_12043" MajorVersion="5" Creator="Ableton Live 12.0b16" New="1">
<GroupTrack Id="1" SelectedToolPanel="7" SelectedTransformationName="" />
<MultiSamplePart Id="0" InitUpdateAreSlicesFromOnsetsEditableAfterRead="false" NeedsAnalysisData="true" />
<Device SelectedToolPanel="7" /><Roar />between<Roar><Roar /></Roar>
<ContentLanes><MidiEditorLaneModel Id="0" /></ContentLanes>
<TrackSendHolder Id="0"><EnabledByUser Value="false" /></TrackSendHolder>
<ScaleInformation><Root Value="2" /><Name Value="0" /></ScaleInformation>
<MainTrack SelectedToolPanel="7"><Target Value="AudioOut/Main" /><Target Value="AudioOut/Main_Special" /></MainTrack>
<MainTrackView />
</Ableton>`;

/**
 * The empty line is where `ContentLanes` stood. `Device` keeps its `SelectedToolPanel` because
 * only track tags lose it, and `MainTrackView` and `Main_Special` stay because a match needs the
 * whole name.
 */
const LIVE_11_SET = `<?xml version="1.0" encoding="UTF-8"?>
${LIVE_11_ROOT}
<GroupTrack Id="1" />
<MultiSamplePart Id="0" NeedsAnalysisData="true" />
<Device SelectedToolPanel="7" />between

<TrackSendHolder Id="0"><Active Value="false" /></TrackSendHolder>
<ScaleInformation><RootNote Value="2" /><Name Value="Major" /></ScaleInformation>
<MasterTrack><Target Value="AudioOut/Master" /><Target Value="AudioOut/Main_Special" /></MasterTrack>
<MainTrackView />
</Ableton>`;

test("a Live 12 set becomes one of Live 11, once", () => {
	const { xml, transformations, fromInfo } = downgradeAlsXmlToLive11(LIVE_12_SET);
	expect(xml).toBe(LIVE_11_SET);
	expect(fromInfo).toMatchObject({ family: "12", schemaChangeCount: null, creator: "Ableton Live 12.0b16" });
	// Three attributes were cut from tracks: two from `GroupTrack` and one from `MainTrack`. The
	// nested `Roar` goes with its outer one, hence 2, and kinds that found nothing are not listed.
	expect(transformations).toMatchObject([
		{ kind: "header_swapped", to: { minorVersion: "11.0_11300" } },
		{ kind: "element_removed", tag: "ContentLanes", count: 1 },
		{ kind: "element_removed", tag: "Roar", count: 2 },
		{ kind: "track_attrs_stripped", count: 3 },
		{ kind: "main_track_renamed", openTags: 1, closeTags: 1 },
		{ kind: "audio_out_renamed", count: 1 },
	]);
	expect(downgradeAlsXmlToLive11(xml)).toMatchObject({ xml, skipped: true, reason: "already_live_11" });
});

// 10 is a known family and gets named; 9 is not in the list and the empty text has no root tag, so
// both are "unknown".
test.each([
	['<Ableton MinorVersion="10.0_377">', "family: 10)"],
	['<Ableton MinorVersion="9.7_327">', "family: unknown)"],
	["", "family: unknown)"],
])("refuses %s", (xml, message) => {
	expect(() => downgradeAlsXmlToLive11(xml)).toThrow(message);
	expect(detectAlsVersion(xml).creator).toBeNull();
});

test("what is written into a Live 11 set takes its form, and the set's own editor lanes stay", () => {
	const set = (clip: string) =>
		`${LIVE_11_ROOT}<Tracks>${clip}</Tracks><ContentLanes><ExpressionLane Id="0" /></ContentLanes></Ableton>`;
	expect(fitPartsToSet(set('<AudioClip><IsSongTempoLeader Value="false" /></AudioClip>'))).toBe(
		set('<AudioClip><IsSongTempoMaster Value="false" /></AudioClip>'),
	);
});
