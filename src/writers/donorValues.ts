import { escapeXmlAttr, stripTagBlocks } from "../live-set/tagBlocks.ts";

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

/** By element; what is undefined stays as in the donor. */
type Values = Readonly<Record<string, string | number | boolean | undefined>>;

/**
 * Sets the `Value` of the first element of each name, in one pass. An element that the donor lacks is not in
 * its Live's format either.
 */
export function setValues(donor: string, values: Values): string {
	const waiting = new Map(Object.entries(values));
	return donor.replace(/<([\w.]+) Value="[^"]*"/g, (same, element: string) => {
		const value = waiting.get(element);
		if (value === undefined) return same;
		waiting.delete(element);
		return `<${element} Value="${typeof value === "number" ? liveNumber(value) : escapeXmlAttr(value)}"`;
	});
}

/**
 * Puts a donor's clip into the arrangement, where it plays once from the beginning of its content, and sets
 * its other values. `contentEnd` counts in beats, in an unwarped audio clip in seconds of its file.
 */
export function placeClip(
	donor: string,
	{ name, startBeat, durationBeats, annotation = "" }: ClipPlacement,
	contentEnd: number,
	otherValues: Values,
): string {
	const clip = donor.replace(/ Time="[^"]*"/, ` Time="${liveNumber(startBeat)}"`);
	// A donor from another show brings its form and its looks, not how it sounded there.
	return setValues(stripTagBlocks(clip, "ClipEnvelope").xml, {
		Disabled: false,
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
		...otherValues,
	});
}
