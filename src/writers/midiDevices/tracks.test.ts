import { expect, test } from "vitest";
import { createIdAllocator } from "../../live-set/ids.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import { collectTopLevelTracks, parseTrackId, readTrackGroupId } from "../../live-set/tracks.ts";
import { portRouting, writeMidiDeviceTracks } from "./tracks.ts";

/** A set of these tracks, each with the number of the group that it lies in, counted from 1. */
function setOf(...tracks: [type: string, name: string, group: number][]): string {
	const elements = tracks.map(([type, name, group], index) => {
		return `<${type} Id="${index + 1}"><EffectiveName Value="${name}" /><TrackGroupId Value="${group || -1}" /></${type}>`;
	});
	return `<LiveSet><Tracks>${elements.join("")}</Tracks></LiveSet>`;
}

/** The names of a set's tracks, those of members behind their group's. */
function readLayout(xml: string): string[] {
	const paths = new Map<number | undefined, string>();
	return collectTopLevelTracks(xml).map(({ type, name, xml: track }) => {
		const group = paths.get(readTrackGroupId(track));
		const path = group ? `${group}/${name}` : `${name}`;
		paths.set(parseTrackId(track, type), path);
		return path;
	});
}

test.each([
	[
		"in front of the group that holds the stems",
		setOf(
			["MidiTrack", "CLICK", 0],
			["GroupTrack", "Band", 0],
			["MidiTrack", "Keys", 2],
			["GroupTrack", "Drums", 2],
		),
		["CLICK", "MIDI DEVICES", "MIDI DEVICES/Amp", "Band", "Band/Keys", "Band/Drums"],
	],
	[
		"in the place of an earlier one",
		setOf(
			["GroupTrack", "Controls", 0],
			["GroupTrack", "MIDI DEVICES", 1],
			["GroupTrack", "Racks", 2],
			["MidiTrack", "Old amp", 3],
			["MidiTrack", "AbleSet", 1],
			["GroupTrack", "DRUMS", 0],
		),
		["Controls", "Controls/MIDI DEVICES", "Controls/MIDI DEVICES/Amp", "Controls/AbleSet", "DRUMS"],
	],
	[
		"before the return tracks",
		setOf(["AudioTrack", "1", 0], ["ReturnTrack", "A", 0]),
		["1", "MIDI DEVICES", "MIDI DEVICES/Amp", "A"],
	],
	["behind the last track", setOf(["AudioTrack", "1", 0]), ["1", "MIDI DEVICES", "MIDI DEVICES/Amp"]],
])("the device group stands %s", (_place, xml, layout) => {
	const amp = { name: "Amp", output: portRouting("", 1), cc: 43, sceneClips: [] };
	const edits = writeMidiDeviceTracks(collectTopLevelTracks(xml), [amp], createIdAllocator(xml));
	expect(readLayout(applyEdits(xml, edits))).toEqual(layout);
});
