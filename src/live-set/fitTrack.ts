import { type IdSource, renewIds } from "./ids.ts";
import { findTagBlock, findTagBlocks, readAttrValue, stripTagBlocks } from "./tagBlocks.ts";
import { applyEdits } from "./textEdits.ts";
import { playArrangement, type TrackEntry } from "./tracks.ts";

/** Live 12.0 misspells this member of the mixer, and Live 12.1 no longer does. */
const TRACK_WIDTH = /ViewStateSesst?ionTrackWidth/;

/**
 * Makes an audio, MIDI or group track from elsewhere one that can join these tracks of a set: Live refuses a
 * track that has not one send for each return track and one slot for each scene. It comes without clips and
 * automation, its sends are closed, and all its ids are new.
 */
export function fitTrack(track: string, tracks: readonly TrackEntry[], allocId: IdSource): string {
	const neighbour = tracks.find(({ type }) => type === "AudioTrack" || type === "MidiTrack")?.xml ?? "";
	const fitted = renewIds(withoutContent(track), allocId).replace(
		TRACK_WIDTH,
		(spelling) => TRACK_WIDTH.exec(neighbour)?.[0] ?? spelling,
	);
	const sends = findTagBlock(neighbour, "Sends")?.content;
	const slots = findTagBlock(neighbour, "ClipSlotList")?.content;
	if (!sends || !slots) return fitted;

	const members = new Map([["Sends", renewIds(closeSends(sends), allocId)]]);
	if (fitted.startsWith("<GroupTrack")) members.set("Slots", groupSlots(slots));
	else members.set("ClipSlotList", withoutContent(slots));
	const edits = Array.from(members, ([name, text]) =>
		Array.from(findTagBlocks(fitted, name), ({ start, end }) => ({ start, end, text })),
	);
	return applyEdits(fitted, edits.flat());
}

function withoutContent(text: string): string {
	const contents = ["AudioClip", "MidiClip", "AutomationEnvelope"];
	const empty = contents.reduce((rest, content) => stripTagBlocks(rest, content).xml, text);
	return applyEdits(empty, playArrangement(empty));
}

function closeSends(sends: string): string {
	const lowest = readAttrValue(sends, "Min");
	return lowest ? sends.replace(/(?<=<Manual Value=")[^"]*/g, () => lowest) : sends;
}

/** A group has its own kind of slot in each scene. */
function groupSlots(slots: string): string {
	const scenes = Array.from(findTagBlocks(slots, "ClipSlot"));
	const ownSlots = scenes.map(
		(_, scene) => `<GroupTrackSlot Id="${scene}"><LomId Value="0" /></GroupTrackSlot>`,
	);
	return `<Slots>${ownSlots.join("")}</Slots>`;
}
