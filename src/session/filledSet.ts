import { type PlacedAudioClips, placeAudioClips } from "../compiler/clips/audioClipPlacement.ts";
import {
	buildSafePlannedAudioClipsFromInputs,
	type PlannedAudioClip,
} from "../compiler/clips/plannedAudioClips.ts";
import { sanitizeAbleSetViewData } from "../live-set/ableSetViewData.ts";
import { type IdAllocator, type IdSource, nextPointeeIdEdits } from "../live-set/ids.ts";
import { fitPartsToSet } from "../live-set/live11.ts";
import { type SetText, setText } from "../live-set/openSets.ts";
import { applyEdits, type TextEdit } from "../live-set/textEdits.ts";
import { midiClipEdits } from "../writers/clips/midiClipWriter.ts";
import type { PlannedMidiClip } from "../writers/clips/midiClipXml.ts";
import { buildLocatorXml, locatorEdits } from "../writers/locatorWriter.ts";
import { planControlClips } from "./controlClips.ts";
import type { ExportedProject } from "./exportedProject.ts";
import { clearFormerShow, type FormerShow } from "./formerShow.ts";
import type {
	SessionAutomationReport,
	SessionOptions,
	SessionTimecodeReport,
	TrackClipCount,
} from "./sessionRecords.ts";
import { automateSongs } from "./songAutomation.ts";
import { planLocators } from "./songLocators.ts";
import { addTimecode, NO_TIMECODE } from "./songTimecode.ts";

/** The stems of the show on the lanes of a set. */
export interface PlacedStems extends PlacedAudioClips {
	planned: readonly PlannedAudioClip[];
}

export interface FilledSet {
	xml: string;
	locatorsWritten: number;
	controlTracks: Record<string, TrackClipCount>;
	automation: SessionAutomationReport;
	ltc: SessionTimecodeReport;
	formerShow: Omit<FormerShow, "edits">;
}

export function placeStems(set: SetText, { project, show }: ExportedProject, allocId: IdSource): PlacedStems {
	const planned = buildSafePlannedAudioClipsFromInputs(show.stemDeepAnalysis, show.laneAssignmentPlan);
	const context = {
		set,
		// Clips that another show left there are no models for this one's.
		reference: setText(""),
		show,
		options: { warpEnabled: project.buildSettings.warpEnabled },
	};
	return { planned, ...placeAudioClips(planned, context, allocId) };
}

/** The set with this show in place of the one that it held. All edits are joined once: each join copies the set. */
export function fillSet(
	set: SetText,
	{ project, show }: ExportedProject,
	stems: PlacedStems,
	options: SessionOptions,
	allocId: IdAllocator,
): FilledSet {
	const { projectPath } = options;
	const { tracks } = set;
	const rows = planLocators(show, options);
	const locators = locatorEdits(
		set.xml,
		rows.map((row) => buildLocatorXml(row, allocId)),
	);
	const controlClips = planControlClips(show, options);
	const controls = writeControlClips(set, controlClips, allocId);
	const { timing, faders, ...automated } = automateSongs(set, show, options, allocId);
	const { songs } = show.timelinePlan;
	const timecode = options.writeLtcTimecode
		? addTimecode({ projectPath, songs, tracks, allocId, stems: stems.clipFileRefs })
		: { edits: [], ltc: NO_TIMECODE };

	const formerShow = clearFormerShow(tracks, controlClips.keys());
	const edits = [
		...formerShow.edits,
		...stems.edits,
		...controls.edits,
		...faders,
		...locators,
		...timing,
		...timecode.edits,
		...nextPointeeIdEdits(set.xml, allocId.peekNext()),
	];
	const { xml } = sanitizeAbleSetViewData(applyEdits(set.xml, edits), project.name);
	const keyAnnotatedLocators = rows.filter(({ annotation }) => annotation?.startsWith("key:")).length;
	return {
		xml: fitPartsToSet(xml),
		locatorsWritten: locators.length > 0 ? rows.length : 0,
		controlTracks: controls.tracks,
		automation: { ...automated.report, keyAnnotatedLocators },
		ltc: timecode.ltc,
		formerShow,
	};
}

function writeControlClips(
	{ tracks }: SetText,
	clipsByTrack: ReadonlyMap<string, readonly PlannedMidiClip[]>,
	allocId: IdSource,
): { edits: TextEdit[]; tracks: Record<string, TrackClipCount> } {
	const edits: TextEdit[] = [];
	const planned = Array.from(clipsByTrack).filter(([, clips]) => clips.length > 0);
	const counts = planned.map(([trackPath, clips]) => {
		const trackEdits = midiClipEdits(tracks, trackPath, clips, allocId);
		edits.push(...trackEdits);
		const count = { planned: clips.length, written: trackEdits.length > 0 ? clips.length : 0 };
		return [trackPath, count] as const;
	});
	return { edits, tracks: Object.fromEntries(counts) };
}
