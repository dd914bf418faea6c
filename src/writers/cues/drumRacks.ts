import { createIdAllocator, nextPointeeIdEdits, renewIds } from "../../live-set/ids.ts";
import { escapeXmlAttr } from "../../live-set/tagBlocks.ts";
import { applyEdits, type TextEdit } from "../../live-set/textEdits.ts";
import { collectTopLevelTracks } from "../../live-set/tracks.ts";
import { withSlashes } from "../clips/audioClipFromDonor.ts";
import { findTrackByPath } from "../trackPaths.ts";

export interface DrumRackInjection {
	xml: string;
	/** The tracks that got a rack. */
	injected: string[];
	/** The other tracks, each with the cause in brackets. */
	skipped: string[];
}

/**
 * A track's empty list of instruments, also of a set that was emptied; the empty lists of its sends and effects are
 * followed by something else.
 */
const INSTRUMENT_SLOT = /<Devices\s*(?:\/>|>\s*<\/Devices>)(?=\s{0,60}<SignalModulations\b)/;

/** Puts a drum rack onto each of these MIDI tracks that has none; its samples lie in the project's folder. */
export function injectDrumRacks(
	setText: string,
	racksByTrackName: ReadonlyMap<string, string>,
	projectRoot: string,
): DrumRackInjection {
	const allocId = createIdAllocator(setText);
	const tracks = collectTopLevelTracks(setText);
	const edits: TextEdit[] = [];
	const injected: string[] = [];
	const skipped: string[] = [];
	for (const [trackName, rack] of racksByTrackName) {
		const track = findTrackByPath(tracks, trackName, "MidiTrack");
		const slot = track && INSTRUMENT_SLOT.exec(track.xml);
		if (!rack) skipped.push(`${trackName} (no device)`);
		else if (!track) skipped.push(`${trackName} (track not found)`);
		else if (track.xml.includes("<DrumGroupDevice")) skipped.push(`${trackName} (rack already present)`);
		else if (!slot) skipped.push(`${trackName} (no instrument Devices slot)`);
		else {
			const start = track.start + slot.index;
			const text = renewIds(rack, allocId).replaceAll("@@PROJECT_ROOT@@", () =>
				escapeXmlAttr(withSlashes(projectRoot)),
			);
			edits.push({ start, end: start + slot[0].length, text: `<Devices>\n${text}\n</Devices>` });
			injected.push(trackName);
		}
	}
	const xml = applyEdits(setText, [...edits, ...nextPointeeIdEdits(setText, allocId.peekNext())]);
	return { xml, injected, skipped };
}
