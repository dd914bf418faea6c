import { appendToElement, findTagBlock, findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import { cutsOf, type TextEdit } from "../../live-set/textEdits.ts";
import { playArrangement, type TrackEntry } from "../../live-set/tracks.ts";

/**
 * The edit of the set that adds clips to a track's arrangement, behind those that are there. Give all clips
 * of a track at once and in order of time.
 */
export function appendClips(
	track: Pick<TrackEntry, "xml" | "start">,
	clips: readonly string[],
): TextEdit | undefined {
	const arrangement = findTagBlock(track.xml, "ArrangerAutomation");
	const events = arrangement && findTagBlock(arrangement.content, "Events");
	return events && appendToElement(events, clips.join(""), track.start + arrangement.start);
}

/** The edits of the set after which a track holds these clips and no others. */
export function replaceClips(track: TrackEntry, clips: readonly string[]): TextEdit[] {
	const addition = appendClips(track, clips);
	return addition ? [...removeClips(track), addition] : [];
}

/** Those in its session slots go, too. */
export function removeClips({ xml, start }: Pick<TrackEntry, "xml" | "start">): TextEdit[] {
	const clips = ["AudioClip", "MidiClip"].flatMap((element) => Array.from(findTagBlocks(xml, element)));
	return [...cutsOf(clips, start), ...playArrangement(xml, start)];
}

/** A clip that is in the set already. */
export interface PlacedClip {
	xml: string;
	startBeat: number;
	endBeat: number;
}

/** What an audio track plays in the arrangement. */
export function readAudioClips(track: Pick<TrackEntry, "xml">): PlacedClip[] {
	const arrangement = findTagBlock(track.xml, "ArrangerAutomation")?.content ?? "";
	return Array.from(findTagBlocks(arrangement, "AudioClip"), ({ content: xml }) => ({
		xml,
		startBeat: Number(readAttrValue(xml, "CurrentStart")),
		endBeat: Number(readAttrValue(xml, "CurrentEnd")),
	}));
}
