import { recall, remember } from "../helpers/storage.ts";
import { state } from "../store.ts";

/** What the lighting desk got its timecodes from. */
export type DeskExport = "lightshow" | "cuePoints";

/** Whether songs were moved or renamed since the last such export, whose timecodes no longer fit then. */
export function isDeskExportStale(kind: DeskExport): boolean {
	const exported = recall(storageKey(kind));
	return exported !== null && exported !== setlistSignature();
}

export function markDeskExportDone(kind: DeskExport): void {
	remember(storageKey(kind), setlistSignature());
}

function storageKey(kind: DeskExport): string {
	const { path, name } = state.project;
	return `gigloom.${kind}ExportSig.${path ?? name}`;
}

function setlistSignature(): string {
	return JSON.stringify(state.songs.map(({ id, name }) => ({ id, name })));
}
