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
	remember(storageKey(kind), setlistSignature());
}

/** Whether songs were added, removed, moved or renamed since the last such export, whose timecodes no longer fit then. */
function isStale(kind: DeskExport): boolean {
	const exported = recall(storageKey(kind));
	return exported !== null && exported !== setlistSignature();
}

function storageKey(kind: DeskExport): string {
	const { path, name } = state.project;
	return `gigloom.${kind}ExportSig.${path ?? name}`;
}

function setlistSignature(): string {
	return JSON.stringify(state.songs.map(({ id, name }) => ({ id, name })));
}
