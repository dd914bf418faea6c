import { buildDeskProject } from "../../planning/setlist/deskProject.ts";
import { recall, remember } from "../helpers/storage.ts";
import { state } from "../store.ts";

/** What the lighting desk got its timecodes from. */
type DeskExport = "lightshow" | "cuePoints";

export function markLightshowExportDone(): void {
	markDone("lightshow");
}

export function markCuePointsExportDone(): void {
	markDone("cuePoints");
}

export function isLightshowExportStale(): boolean {
	return isStale("lightshow");
}

export function isCuePointsExportStale(): boolean {
	return isStale("cuePoints");
}

function markDone(kind: DeskExport): void {
	remember(storageKey(kind), signatureOf(kind));
}

/** Whether the timecodes of the last such export no longer fit. */
function isStale(kind: DeskExport): boolean {
	const exported = recall(storageKey(kind));
	return exported !== null && exported !== signatureOf(kind);
}

function storageKey(kind: DeskExport): string {
	const { path, name } = state.project;
	return `gigloom.${kind}ExportSig.${path ?? name}`;
}

/** All songs in their places, and where an export has a cue for each section, these too. */
function signatureOf(kind: DeskExport): string {
	const { songs, appSettings } = state;
	if (kind === "lightshow") return JSON.stringify(songs.map(({ id, name }) => ({ id, name })));
	const cues = buildDeskProject(songs).songs.map(({ id, name, sections }) => ({ id, name, sections }));
	return JSON.stringify({ frameRate: appSettings?.ltcFps, cues });
}
