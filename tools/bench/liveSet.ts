/*
 * Times edits and searches in the text of a large generated set. The results are given in passes,
 * the time of one indexOf over the same text, which makes them easier to compare between machines.
 * The set is built once and stays unchanged: splicing returns a new text, so each run starts from
 * the same input.
 */
import { findMaxIdInUse } from "../../src/live-set/ids.ts";
import { appendToElement, findTagBlock } from "../../src/live-set/tagBlocks.ts";
import { applyEdits } from "../../src/live-set/textEdits.ts";
import { collectTopLevelTracks } from "../../src/live-set/tracks.ts";
import { bestMilliseconds } from "../bestTime.ts";

const TRACKS = 60;
const SET_BYTES = 50e6;
const BLOCKS = 1000;

const indent = "\n\t\t\t\t\t\t\t\t";
/**
 * Clips lie four beats apart by their id: clip 3 starts at beat 12.
 */
const clip = (id: number) =>
	`${indent}<AudioClip Id="${id}" Time="${id * 4}">` +
	`${indent}\t<LomId Value="0" />${indent}\t<CurrentStart Value="${id * 4}" />${indent}\t<Loop>` +
	`${indent}\t\t<LoopStart Value="0" />${indent}\t\t<LoopEnd Value="4.5" />${indent}\t</Loop>` +
	`${indent}\t<Name Value="Song ${id} Drums" />${indent}\t<IsWarped Value="false" />${indent}\t<WarpMarkers>` +
	`${indent}\t\t<WarpMarker Id="0" SecTime="0" BeatTime="0" />${indent}\t</WarpMarkers>${indent}</AudioClip>`;

function makeSet(): string {
	// Measured on a clip with a six-digit id, because longer numbers make longer clips. The total
	// is therefore close to SET_BYTES, not exact.
	const clipsPerTrack = Math.round(SET_BYTES / TRACKS / clip(100_000).length);
	const tracks = Array.from({ length: TRACKS }, (_, track) => {
		const clips = Array.from({ length: clipsPerTrack }, (_, index) =>
			clip(track * clipsPerTrack + index + 1),
		);
		const name = `<Name>${indent}<EffectiveName Value="Lane ${track + 1}" />${indent}</Name>`;
		return `\n\t\t\t<AudioTrack Id="${track}">${name}<Events>${clips.join("")}${indent}</Events>\n\t\t\t</AudioTrack>`;
	});
	return `<Ableton>\n\t<LiveSet>\n\t\t<Tracks>${tracks.join("")}\n\t\t</Tracks>\n\t</LiveSet>\n</Ableton>`;
}

const set = makeSet();
const newClips = Array.from({ length: BLOCKS }, (_, index) => clip(index));

function spliceBlocks(): string {
	// Deals the new clips out in turn: the first of 60 tracks gets 0, 60, 120 and so on to 960, 17
	// clips. The block is found within the track's own text, so track.start is passed along to
	// place the edit in the whole set.
	const edits = collectTopLevelTracks(set).flatMap((track, trackIndex) => {
		const events = findTagBlock(track.xml, "Events");
		const clips = newClips.filter((_, index) => index % TRACKS === trackIndex);
		return events ? [appendToElement(events, clips.join(""), track.start)] : [];
	});
	// All edits are applied together, so the large text is not rebuilt for each track.
	return applyEdits(set, edits);
}

/**
 * The closing tag stands at the very end, so the search has to go through the whole text.
 */
const onePass = await bestMilliseconds(() => set.indexOf("</Ableton>"));
/**
 * Joining makes the engine write out a new string, where slices alone could just refer to the old
 * one.
 */
const oneCopy = await bestMilliseconds(() =>
	[set.slice(0, set.length / 2), set.slice(set.length / 2)].join(""),
);
console.log(`${(set.length / 1e6).toFixed(0)} MB: one indexOf pass ${onePass.toFixed(1)} ms`);
console.log(`for comparison, a bare copy of the text: ${(oneCopy / onePass).toFixed(1)} passes`);
for (const [name, work] of [
	["list all tracks", () => collectTopLevelTracks(set)],
	["find the highest id", () => findMaxIdInUse(set)],
	[`splice ${BLOCKS} blocks into ${TRACKS} tracks, one copy included`, spliceBlocks],
] as const) {
	const time = await bestMilliseconds(work);
	console.log(`${name}: ${time.toFixed(1)} ms, ${(time / onePass).toFixed(1)} passes`);
}
