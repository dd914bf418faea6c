import { countTag, decodeXml, findTagBlock, findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import type { TrackEntry } from "../../live-set/tracks.ts";

/** What exports copy and make: stems, timecode, and the sounds of click and cues. */
const SAMPLE_OF_SHOW =
	/<(?:Relative)?Path Value="(?:[^"]*\/)?Samples\/(?:Imported\/(?:Stems|GigLoomCues)|Generated)\//;

/** What exports call the clips of click, counts and cues, before the song's title. */
const CLIP_OF_SHOW = /^(?:CLICK|Count-in|Cues) — /;

/** All others hold nothing but a note for the devices that wait for them, of this length or as long as the clip. */
export const TRIGGER_BEATS = 1 / 16;
const NOTE_AT_START = /<MidiNoteEvent Time="0" Duration="([^"]*)" Velocity="100"/;

/** An audio clip names its sample; a MIDI clip plays what the track's rack holds. */
export function playsShow({ xml }: TrackEntry): boolean {
	const arrangement = findTagBlock(xml, "ArrangerAutomation")?.content ?? "";
	return SAMPLE_OF_SHOW.test(arrangement.includes("<MidiClip ") ? xml : arrangement);
}

/** Whether there are clips on the track that no export put there. */
export function holdsOwnClips({ xml }: TrackEntry): boolean {
	const hasOwn = (element: string, isOfShow: (clip: string) => boolean) =>
		Array.from(findTagBlocks(xml, element)).some(({ content }) => !isOfShow(content));
	return hasOwn("AudioClip", (clip) => SAMPLE_OF_SHOW.test(clip)) || hasOwn("MidiClip", isMidiOfShow);
}

function isMidiOfShow(clip: string): boolean {
	const name = decodeXml(readAttrValue(clip, "Name") ?? "");
	if (CLIP_OF_SHOW.test(name)) return true;
	const [start = 0, end = 0] = ["CurrentStart", "CurrentEnd"].map((member) =>
		Number(readAttrValue(clip, member)),
	);
	const noteBeats = Number(NOTE_AT_START.exec(clip)?.[1]);
	const isTrigger = [TRIGGER_BEATS, end - start].some((beats) => Math.abs(noteBeats - beats) < 0.01);
	return isTrigger && countTag(clip, "MidiNoteEvent") === 1;
}
