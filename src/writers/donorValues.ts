import type { IdSource } from "../live-set/ids.ts";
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
 * Sets the `Value` of the first element of each name. An element that the donor lacks is not in its Live's
 * format either.
 */
export function setValues(donor: string, values: Values): string {
	const { pieces, places } = takeApart(donor);
	const clone = [...pieces];
	for (const [element, value] of Object.entries(values)) {
		const place = places.get(element);
		if (place === undefined || value === undefined) continue;
		clone[place] = typeof value === "number" ? liveNumber(value) : escapeXmlAttr(value);
	}
	return clone.join("");
}

/**
 * Puts a donor's clip into the arrangement, where it plays once from the beginning of its content, and sets
 * its other values. `contentEnd` counts in beats, in an unwarped audio clip in seconds of its file. The ids
 * inside a clip count within it and stay.
 */
export function placeClip(
	donor: string,
	{ name, startBeat, durationBeats, annotation = "" }: ClipPlacement,
	contentEnd: number,
	allocId: IdSource,
	otherValues: Values,
): string {
	const clip = setValues(donor, {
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
	return clip.replace(/ Id="[^"]*" Time="[^"]*"/, ` Id="${allocId()}" Time="${liveNumber(startBeat)}"`);
}

/** A donor's text and its values by turns, and where among them the first value of each element stands. */
interface DonorPieces {
	pieces: readonly string[];
	places: ReadonlyMap<string, number>;
}

const knownDonors = new Map<string, DonorPieces>();

/**
 * Clones are made by the hundred, so a donor is taken apart only once. It brings its form and its looks, not
 * how it sounded in another show.
 */
function takeApart(donor: string): DonorPieces {
	const known = knownDonors.get(donor);
	if (known) return known;
	const pieces = stripTagBlocks(donor, "ClipEnvelope").xml.split(/(?<= Value=")([^"]*)/);
	const places = new Map<string, number>();
	for (const [index, text] of pieces.entries()) {
		const element = /<([\w.]+) Value="$/.exec(text)?.[1];
		if (element && !places.has(element)) places.set(element, index + 1);
	}
	knownDonors.set(donor, { pieces, places });
	return { pieces, places };
}
