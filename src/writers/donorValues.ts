import { writeAttrValue } from "../live-set/tagBlocks.ts";

export interface ClipPlacement {
	name: string;
	/** Beats of the arrangement. */
	startBeat: number;
	durationBeats: number;
	annotation?: string;
}

/**
 * A number as Live writes it. Throws for what is no number, since Live refuses a set that holds one; what lies
 * below a millionth is rounding noise and would get an exponent.
 */
export function liveNumber(value: number): string {
	if (!Number.isFinite(value)) throw new Error(`The set cannot hold the number ${value}.`);
	return Math.abs(value) < 1e-6 ? "0" : String(value);
}

/** Sets the `Value` of the first element of each name; a donor that lacks one has another Live's form. */
export function setValues(
	donor: string,
	values: Readonly<Record<string, string | number | boolean>>,
): string {
	let xml = donor;
	for (const [element, value] of Object.entries(values)) {
		xml = writeAttrValue(xml, element, typeof value === "number" ? liveNumber(value) : value);
	}
	return xml;
}

/**
 * Puts a donor's clip into the arrangement, where it plays once from the beginning of its content.
 * `contentEnd` counts in beats, in an unwarped audio clip in seconds of its file.
 */
export function placeClip(
	donor: string,
	type: "AudioClip" | "MidiClip",
	{ name, startBeat, durationBeats, annotation = "" }: ClipPlacement,
	contentEnd: number,
): string {
	return setValues(writeAttrValue(donor, type, liveNumber(startBeat), "Time"), {
		CurrentStart: startBeat,
		// Without the noise of an addition, which would reach into the next clip.
		CurrentEnd: Number((startBeat + durationBeats).toFixed(6)),
		LoopStart: 0,
		LoopEnd: contentEnd,
		StartRelative: 0,
		LoopOn: false,
		OutMarker: contentEnd,
		HiddenLoopStart: 0,
		HiddenLoopEnd: contentEnd,
		Name: name,
		Annotation: annotation,
		RightTime: contentEnd,
	});
}
