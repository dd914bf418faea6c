import { state, update } from "../store.ts";
import { moveSong } from "./setlistCommands.ts";
import { importDroppedFiles } from "./stemImport.ts";

/** Files from outside show where they can be dropped. */
export function offerFiles(event: DragEvent): void {
	if (!isFileDragEvent(event) || state.phase === "analyzing") return;
	event.preventDefault();
	if (!state.filesOver) update({ filesOver: true });
}

export function dropFiles(event: DragEvent): void {
	if (!isFileDragEvent(event) || state.phase === "analyzing") return;
	event.preventDefault();
	update({ filesOver: false });
	importDroppedFiles([...(event.dataTransfer?.files ?? [])]);
}

/** Passing from one row to the next is no leaving. */
export function leaveSetlist({ currentTarget, relatedTarget }: DragEvent): void {
	const stays =
		currentTarget instanceof Node && relatedTarget instanceof Node && currentTarget.contains(relatedTarget);
	if (!stays) update({ filesOver: false, targetSongId: null });
}

export function holdSong({ dataTransfer }: DragEvent, id: string): void {
	if (dataTransfer) dataTransfer.effectAllowed = "move";
	dataTransfer?.setData("text/plain", id);
	update({ draggedSongId: id });
}

/** A row that comes under the resting pointer by scrolling is entered, but not dragged over. */
export function offerPlace(event: DragEvent, id: string): void {
	const { draggedSongId, targetSongId } = state;
	if (!draggedSongId) return;
	event.preventDefault();
	const target = id === draggedSongId ? null : id;
	if (target !== targetSongId) update({ targetSongId: target });
}

export function dropSong(event: DragEvent, id: string): void {
	const { draggedSongId } = state;
	if (!draggedSongId) return;
	event.preventDefault();
	releaseSong();
	moveSong(draggedSongId, id);
}

export function releaseSong(): void {
	update({ draggedSongId: null, targetSongId: null });
}

/** A song that is dragged to another place carries text. */
function isFileDragEvent({ dataTransfer }: DragEvent): boolean {
	return dataTransfer?.types.includes("Files") ?? false;
}
