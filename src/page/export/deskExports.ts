import { DEFAULT_SETTINGS } from "../../core/appSettings.ts";
import { type DeskCues, type DeskProject, describeCues } from "../../planning/setlist/deskProject.ts";
import { framesPerSecondForRate } from "../../writers/timecode/slotPlanner.ts";
import { recall, remember } from "../helpers/storage.ts";
import { state } from "../store.ts";

/** What the lighting desk got its timecodes from. */
type DeskExport = "lightshow" | "cuePoints";

/** With what the desk got: an export takes minutes, in which the setlist can change. */
export function markLightshowExportDone(exported: DeskProject): void {
	markDone("lightshow", exported);
}

export function markCuePointsExportDone(exported: DeskProject): void {
	markDone("cuePoints", exported);
}

export function isLightshowExportStale(): boolean {
	return isStale("lightshow");
}

export function isCuePointsExportStale(): boolean {
	return isStale("cuePoints");
}

function markDone(kind: DeskExport, exported: DeskProject): void {
	remember(storageKey(kind), signatureOf(kind, exported.songs));
}

/** Whether the timecodes of the last such export no longer fit. */
function isStale(kind: DeskExport): boolean {
	const exported = recall(storageKey(kind));
	const songs = state.songs.map(describeCues);
	// Older versions remembered of both exports what this one remembers of a lightshow.
	const fitting = [signatureOf(kind, songs), signatureOf("lightshow", songs)];
	return exported !== null && !fitting.includes(exported);
}

function storageKey(kind: DeskExport): string {
	const { path, name } = state.project;
	return `gigloom.${kind}ExportSig.${path ?? name}`;
}

/** All songs in their places, and where an export has a cue for each section, these too. */
function signatureOf(kind: DeskExport, songs: readonly DeskCues[]): string {
	if (kind === "lightshow") return JSON.stringify(songs.map(({ id, name }) => ({ id, name })));
	const frameRate = state.appSettings?.ltcFps ?? DEFAULT_SETTINGS.ltcFps;
	const framesPerSecond = framesPerSecondForRate(frameRate) ?? frameRate;
	// A tempo of 120.01 in place of 120 leaves every cue on its frame.
	const frameOf = ({ name, startSeconds }: DeskCues["sections"][number]) => ({
		name,
		startFrame: Math.round(startSeconds * framesPerSecond),
	});
	const cues = songs.map(({ id, name, sections }) => ({ id, name, sections: sections.map(frameOf) }));
	return JSON.stringify({ frameRate, cues });
}
