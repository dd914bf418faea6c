import { clamp } from "../../core/clamp.ts";
import { createSetlistSong, type SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { noteChange, showNotice } from "../notices.ts";
import { ensureRoutingConfig } from "../project/routing.ts";
import { ask } from "../question.ts";
import { mutateSongs } from "../song/songCommands.ts";
import { state, update } from "../store.ts";
import { t } from "../texts/texts.ts";

/** Choosing the chosen song again leads back to the project. */
export function selectSong(id: string): void {
	if (state.phase === "ready") update({ activeSongId: id === state.activeSongId ? null : id });
}

/** Goes on from the chosen song, or from a row where the keyboard stands. */
export function navigateSongList(delta: 1 | -1, fromIndex = -1): void {
	const { songs, activeSongId } = state;
	const last = songs.length - 1;
	const index = fromIndex < 0 ? songs.findIndex(({ id }) => id === activeSongId) : fromIndex;
	const next = index < 0 ? (delta > 0 ? 0 : last) : clamp(index + delta, 0, last);
	update({ activeSongId: songs[next]?.id ?? null });
}

/** Puts a song where another one stands, which makes room. */
export function moveSong(fromId: string, toId: string): void {
	moveTo(
		fromId,
		state.songs.findIndex(({ id }) => id === toId),
	);
}

export function moveSongBy(delta: 1 | -1): void {
	const index = state.songs.findIndex(({ id }) => id === state.activeSongId);
	moveTo(state.activeSongId, index + delta);
}

function moveTo(id: string | null, index: number): void {
	const song = state.songs.find((candidate) => candidate.id === id);
	if (song && state.songs[index]) {
		noteChange();
		update({ songs: state.songs.filter((other) => other !== song).toSpliced(index, 0, song) });
	}
}

/** Asks before work is lost; all else comes back with one more click. Gives whether the song has gone. */
export async function removeSong(song: SetlistSong): Promise<boolean> {
	const { id, name, editedByUser } = song;
	if (editedByUser) {
		const isWanted = await ask(t("song.remove.title", { name }), t("song.remove.text"), t("song.remove"));
		if (isWanted) deleteSong(id);
		return isWanted;
	}
	const index = state.songs.indexOf(song);
	deleteSong(id);
	const undo = () => update({ songs: state.songs.toSpliced(index, 0, song) });
	showNotice("info", t("song.removed"), name, { undo, holds: () => state.phase === "ready" });
	return true;
}

export function deleteSong(id: string): void {
	noteChange();
	update({
		songs: state.songs.filter((song) => song.id !== id),
		activeSongId: state.activeSongId === id ? null : state.activeSongId,
	});
}

/** A place in the show without audio. It opens: its tempo and length are typed next. */
export function addEmptySlot(): void {
	noteChange();
	const slot = createSetlistSong({ name: t("sidebar.newSlot"), isEmptySlot: true });
	update({
		songs: [...state.songs, slot],
		activeSongId: slot.id,
		analysisMode: state.analysisMode ?? "manual",
	});
}

/** Every tempo and key is entered by hand. */
export function chooseManual(): void {
	mutateSongs(state.songs, (song) => {
		song.bpm = null;
		song.key = "unknown";
	});
	update({ analysisMode: "manual", phase: "ready" });
	ensureRoutingConfig();
}
