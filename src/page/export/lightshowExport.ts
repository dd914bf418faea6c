import { recall, remember } from "../helpers/storage.ts";
import { state } from "../store.ts";

/** Whether songs were moved or renamed since the last lightshow export, whose timecodes no longer fit then. */
export function isLightshowExportStale(): boolean {
	const exported = recall(storageKey());
	return exported !== null && exported !== setlistSignature();
}

export function markLightshowExportDone(): void {
	remember(storageKey(), setlistSignature());
}

function storageKey(): string {
	const { path, name } = state.project;
	return `gigloom.lightshowExportSig.${path ?? name}`;
}

function setlistSignature(): string {
	return JSON.stringify(state.songs.map(({ id, name }) => ({ id, name })));
}
