import { TIMECODE_GROUP } from "../analysis/stems/stemRoles.ts";
import { fitTrack } from "../live-set/fitTrack.ts";
import type { IdSource } from "../live-set/ids.ts";
import { findTagBlock, readAttrValue, writeAttrValue } from "../live-set/tagBlocks.ts";
import { applyEdits, type TextEdit } from "../live-set/textEdits.ts";
import { findTrackByName, parseTrackId, readTrackGroupId, type TrackEntry } from "../live-set/tracks.ts";
import { appendClips } from "../writers/clips/trackClips.ts";
import { resolveAudioTrackByGroupAndName } from "../writers/targetTracks.ts";

/** Outside all groups, so that the timecode tracks of the set itself stay as the user has them. */
export const TIMECODE_TRACK = "LTC Timecode";

/**
 * The edits that put generated timecode onto a track of its own: the one of an earlier run, or a copy of the set's
 * timecode track. Without edits, the set has neither.
 */
export function timecodeTrackEdits(
	tracks: readonly TrackEntry[],
	clips: readonly string[],
	allocId: IdSource,
): TextEdit[] {
	const earlier = findTrackByName(tracks, TIMECODE_TRACK, "AudioTrack");
	if (earlier) return [appendClips(earlier, clips) ?? []].flat();
	const { track: donor } = resolveAudioTrackByGroupAndName(tracks, TIMECODE_GROUP, TIMECODE_GROUP);
	// Live wants all return tracks at the end.
	const place = tracks.find(({ type }) => type === "ReturnTrack")?.start ?? tracks.at(-1)?.end;
	if (!donor || place === undefined) return [];
	const track = { xml: buildLtcTrackXml(donor, tracks, allocId), start: 0 };
	return [
		{ start: place, end: place, text: applyEdits(track.xml, [appendClips(track, clips) ?? []].flat()) },
	];
}

function buildLtcTrackXml(donor: TrackEntry, tracks: readonly TrackEntry[], allocId: IdSource): string {
	const copy = fitTrack(donor.xml, tracks, allocId);
	const routing = findTagBlock(copy, "AudioOutputRouting");
	const output = findOutput(donor, tracks);
	const edits = routing && output ? [{ start: routing.start, end: routing.end, text: output }] : [];
	const values = [
		["EffectiveName", TIMECODE_TRACK],
		["UserName", TIMECODE_TRACK],
		["Annotation", "Generated LTC timecode"],
		["TrackGroupId", -1],
	] as const;
	return values.reduce(
		(xml, [element, value]) => writeAttrValue(xml, element, value),
		applyEdits(copy, edits),
	);
}

/** Where a track is heard in the end: one that plays into its group has the group's output. */
function findOutput({ xml }: TrackEntry, tracks: readonly TrackEntry[]): string | undefined {
	const routing = findTagBlock(xml, "AudioOutputRouting")?.content;
	if (readAttrValue(routing ?? "", "Target") !== "AudioOut/GroupTrack") return routing;
	const groupId = readTrackGroupId(xml);
	const group = tracks.find(({ type, xml }) => type === "GroupTrack" && parseTrackId(xml, type) === groupId);
	return group && findOutput(group, tracks);
}
