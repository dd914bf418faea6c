import { decodeXml, findTagBlock, writeAttrValue } from "./tagBlocks.ts";
import { applyEdits, type TextEdit } from "./textEdits.ts";
import { readGroupNames, readTrackGroupId, type TrackEntry } from "./tracks.ts";

/** An output as Live writes it: where it leads to, and the labels beside it. */
export interface OutputRouting {
	target: string;
	upper: string;
	lower: string;
}

const NAMED_OUTPUTS = new Map<string, OutputRouting>([
	["Group", { target: "AudioOut/GroupTrack", upper: "Group", lower: "" }],
	["Main", { target: "AudioOut/Main", upper: "Main", lower: "" }],
	["Sends Only", { target: "AudioOut/None", upper: "Sends Only", lower: "" }],
	["No Output", { target: "AudioOut/None", upper: "Sends Only", lower: "" }],
]);

/** "9/10" is a stereo pair of channels, "3" a mono channel. Null for a text that names no output of Live. */
export function describeOutput(output: string): OutputRouting | null {
	const named = NAMED_OUTPUTS.get(output);
	if (named) return named;
	const [, first, second] = /^([1-9]\d*)(?:\/(\d+))?$/.exec(output) ?? [];
	if (!first) return null;
	const channel = Number(first) - 1;
	const isPair = channel % 2 === 0 && Number(second) === channel + 2;
	if (second && !isPair) return null;
	const port = second ? `S${channel / 2}` : `M${channel}`;
	return { target: `AudioOut/External/${port}`, upper: "Ext. Out", lower: output };
}

/**
 * Sends tracks to the outputs that stand beside their names, or beside their group's and their own, joined by "/".
 * Where a text names none, the set's own stays.
 */
export function routeTracks(
	xml: string,
	tracks: readonly TrackEntry[],
	outputs: ReadonlyMap<string, string>,
): string {
	const groupNames = readGroupNames(tracks);
	const edits = tracks.flatMap((track) => {
		const name = decodeXml(track.name ?? "");
		const group = decodeXml(groupNames.get(readTrackGroupId(track.xml)) ?? "");
		const output = describeOutput(outputs.get(`${group}/${name}`) ?? outputs.get(name) ?? "");
		return output ? outputEdits(track, "AudioOutputRouting", output) : [];
	});
	return applyEdits(xml, edits);
}

/** The edits of the set that lead what a track plays, or the notes that leave it, to another place. */
export function outputEdits(
	{ xml, start }: Pick<TrackEntry, "xml" | "start">,
	element: "AudioOutputRouting" | "MidiOutputRouting",
	{ target, upper, lower }: OutputRouting,
): TextEdit[] {
	const routing = findTagBlock(xml, element);
	if (!routing) return [];
	const labels = [
		["Target", target],
		["UpperDisplayString", upper],
		["LowerDisplayString", lower],
	] as const;
	const text = labels.reduce((text, [label, value]) => writeAttrValue(text, label, value), routing.content);
	return [{ start: start + routing.start, end: start + routing.end, text }];
}
