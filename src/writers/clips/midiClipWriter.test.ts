import { expect, test } from "vitest";
import { createIdAllocator } from "../../live-set/ids.ts";
import { readAlsXml } from "../../live-set/setFile.ts";
import { findTagBlock, findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import { collectTopLevelTracks } from "../../live-set/tracks.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { builtInDonors } from "../builtInDonors.ts";
import { midiClipEdits } from "./midiClipWriter.ts";
import { type PlannedMidiClip, rewriteMidiClipXml } from "./midiClipXml.ts";

const set = readAlsXml(getBundledDefaultTemplateAssetPath());
const note = (pitch: number, time: number, changes = {}) => ({
	pitch,
	time,
	duration: 0.5,
	velocity: 100,
	...changes,
});
const plan: PlannedMidiClip = { name: "Click", startBeat: 8, durationBeats: 4, notes: [note(60, 0)] };

test("notes stand by key and time, with ids below the clip's next one", () => {
	const donor = rewriteMidiClipXml(builtInDonors["midi_clip_template.xml"], plan, () => 7);
	const notes = [note(58, 2), note(130, 0, { velocity: 0 }), note(58, 1e-12, { duration: 0 })];
	const clip = rewriteMidiClipXml(donor, { ...plan, durationBeats: 0.01, color: 13, notes }, () => 7);
	const rest = 'OffVelocity="64" Probability="1" IsEnabled="true"';
	expect(findTagBlock(clip, "KeyTracks")?.content).toBe(
		'<KeyTracks><KeyTrack Id="0"><Notes>' +
			`<MidiNoteEvent Time="0" Duration="0.0001" Velocity="100" VelocityDeviation="0" ${rest} NoteId="1" />` +
			`<MidiNoteEvent Time="2" Duration="0.5" Velocity="100" VelocityDeviation="0" ${rest} NoteId="2" />` +
			'</Notes><MidiKey Value="58" /></KeyTrack><KeyTrack Id="1"><Notes>' +
			`<MidiNoteEvent Time="0" Duration="0.5" Velocity="1" VelocityDeviation="0" ${rest} NoteId="3" />` +
			'</Notes><MidiKey Value="127" /></KeyTrack></KeyTracks>',
	);
	expect(readAttrValue(findTagBlock(clip, "NoteIdGenerator")?.content ?? "", "NextId")).toBe("4");
	expect(["CurrentEnd", "LoopEnd", "Color"].map((element) => readAttrValue(clip, element))).toEqual([
		"8.0625",
		"0.0625",
		"13",
	]);
});

test("writing a track again leaves only the new clips, and others of its name untouched", () => {
	const write = (xml: string, trackPath: string, ...names: string[]) => {
		const clips = names.map((name) => ({ ...plan, name }));
		return applyEdits(
			xml,
			midiClipEdits(collectTopLevelTracks(xml), trackPath, clips, createIdAllocator(xml)),
		);
	};
	const withOwnTrack = set.replaceAll('Value="SECTIONS +CC"', 'Value="CLICK"');
	const xml = write(write(withOwnTrack, "11 CLICK/CLICK", "Old", "Older"), "CLICK", "New");
	const clips = collectTopLevelTracks(xml)
		.filter(({ name }) => name === "CLICK")
		.map((track) =>
			Array.from(findTagBlocks(track.xml, "MidiClip"), ({ content }) => readAttrValue(content, "Name")),
		);
	expect(clips).toEqual([[], ["New"], []]);
	expect(write(set, "SOUNDCHECK/CLICK", "New")).toBe(set);
});
