import type { IdSource } from "../../live-set/ids.ts";
import { escapeXmlAttr, findTagBlock } from "../../live-set/tagBlocks.ts";
import { applyEdits, type TextEdit } from "../../live-set/textEdits.ts";
import { type ClipPlacement, liveNumber, placeClip } from "../donorValues.ts";

/** A clip that plays one file from its beginning. */
export interface AudioClip extends ClipPlacement {
	path: string;
	/** From the project folder; without it Live finds the file by `path` alone. */
	relativePath: string | null;
	/** In bytes. */
	fileSize: number;
	/** In seconds of Unix time; 0 when unknown. */
	lastModDate: number;
	/** How much of the file plays; 0 when unknown. */
	durationSeconds: number;
	/** The file's length, where the clip ends before it. */
	fileSeconds?: number;
	sampleRate: number;
	/** Follows the set's tempo in Complex Pro instead of playing the file as it is. */
	warped: boolean;
}

/** From where a set names a sample: by its whole path, or from the folder of the set or of its project. */
export const FOLDER_NONE = 0;
export const FOLDER_SET = 1;
export const FOLDER_PROJECT = 3;

const MODE_BEATS = 0;
const MODE_COMPLEX_PRO = 6;

/** Clones a donor, the clip of any other file. */
export function rewriteClipXml(donor: string, clip: AudioClip, allocId: IdSource): string {
	const { durationBeats, durationSeconds, sampleRate, warped } = clip;
	const path = withSlashes(clip.path);
	const relativePath = withSlashes(clip.relativePath ?? "").replace(/^\/+/, "");
	// A second for each beat is too long for nearly all music; a length too short would cut it.
	const playedSeconds = durationSeconds || durationBeats;
	const placed = placeClip(donor, clip, warped ? durationBeats : playedSeconds, allocId, {
		RelativePathType: relativePath ? FOLDER_PROJECT : FOLDER_NONE,
		RelativePath: relativePath,
		Path: path,
		LivePackName: "",
		LivePackId: "",
		OriginalFileSize: clip.fileSize,
		OriginalCrc: 0,
		SourceHint: "",
		LastModDate: clip.lastModDate,
		SampleUsageHint: 0,
		DefaultDuration: Math.round((clip.fileSeconds || playedSeconds) * sampleRate),
		DefaultSampleRate: sampleRate,
		...applyTouringWarpOff(warped),
		IsSongTempoLeader: false,
		PitchCoarse: 0,
		PitchFine: 0,
		SampleVolume: 1,
		FadeInLength: 0,
		FadeOutLength: 0,
	});
	const edits = [
		replaceBlock(placed, "SourceContext", sourceContext(placed, path)),
		applyWarpMarkers(placed, durationSeconds || durationBeats / 2, durationBeats),
	];
	return applyEdits(placed, edits.flat());
}

function replaceBlock(xml: string, name: string, text: string): TextEdit[] {
	const block = findTagBlock(xml, name);
	return block ? [{ start: block.start, end: block.end, text }] : [];
}

/** On tour, a clip plays its file as it is, unless the user wants it to follow the set's tempo. */
function applyTouringWarpOff(warpEnabled: boolean) {
	return {
		IsWarped: warpEnabled,
		SamplesToAutoWarp: 0,
		WarpMode: warpEnabled ? MODE_COMPLEX_PRO : MODE_BEATS,
		Sync: warpEnabled,
		MarkersGenerated: true,
	};
}

function applyWarpMarkers(clip: string, durationSeconds: number, durationBeats: number): TextEdit[] {
	const [seconds, beats] = [liveNumber(durationSeconds), liveNumber(durationBeats)];
	const markers =
		'<WarpMarkers><WarpMarker Id="0" SecTime="0" BeatTime="0" />' +
		`<WarpMarker Id="1" SecTime="${seconds}" BeatTime="${beats}" /></WarpMarkers>`;
	return replaceBlock(clip, "WarpMarkers", markers);
}

/** Where the file came from: for Live's browser, and with the same members as the clip's own reference. */
function sourceContext(clip: string, path: string): string {
	const fileRef = findTagBlock(clip, "FileRef")?.content.replace("<FileRef", '<FileRef Id="0"') ?? "";
	return (
		`<SourceContext><SourceContext Id="0"><OriginalFileRef>${fileRef}</OriginalFileRef>` +
		`<BrowserContentPath Value="${escapeXmlAttr(browserContentPathFor(path))}" />` +
		'<LocalFiltersJson Value="" /></SourceContext></SourceContext>'
	);
}

/** The path as Live's browser names it: a folder of the browser, "#", and the way from there. */
export function browserContentPathFor(path: string): string {
	const [disk, folder, ...rest] = path.split("/").filter(Boolean);
	if (!disk || !folder) return `userfolder:${path}`;
	return `userfolder:/${disk}#${folder}:${rest.map(encodeURIComponent).join(":")}`;
}

/** Live writes paths with "/" on every system. */
export function withSlashes(path: string): string {
	return path.replaceAll("\\", "/");
}
