import { errorMessage } from "../../core/errorMessage.ts";
import { MOST_KEPT_MIXES } from "../../exports/mixRecords.ts";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { stemsInMix } from "../../planning/setlist/songMix.ts";
import { gigLoom } from "../bridge.ts";
import { emit, type MasterMix, state } from "../store.ts";
import { mediaVersion } from "./sections/player.ts";

/** The stems of which each song's mix was last asked for. */
const askedStems = new Map<string, string>();

/**
 * Has a song's stems mixed into one file that can be played. To be called when the song or its stems change,
 * never while drawing: the answer is drawn. It comes at once where the mix was made before.
 */
export async function secRequestMaster(song: SetlistSong): Promise<void> {
	if (!gigLoom.premixMaster) return;
	const stemPaths = stemsInMix(song).map(({ path }) => path);
	const stems = stemPaths.join("\n");
	const isNew = askedStems.get(song.id) !== stems;
	askedStems.set(song.id, stems);
	if (stemPaths.length < 2) return showMaster(song, { status: "skip" });
	const mixing = gigLoom
		.premixMaster({ stemPaths, projectPath: state.project.path })
		.catch((error) => ({ ok: false, error: errorMessage(error) }) as const);
	const last = state.masterMixes.get(song.id);
	// A mix that is being played stays until its successor is there, unless other songs' mixes have pushed it out.
	const stays = !isNew && last?.status === "ready" && (await mediaVersion(last.path));
	if (!stays && askedStems.get(song.id) === stems) showMaster(song, { status: "pending" });
	const answer = await mixing;
	if (askedStems.get(song.id) !== stems) return;
	const { ok } = answer;
	showMaster(song, ok ? { status: "ready", path: answer.path } : { status: "failed", error: answer.error });
}

/**
 * One song after another, as the main process does it too: a song that is opened meanwhile is next. Those of a long
 * show would push each other out.
 */
export async function secWarmMasterMixes(songs: readonly SetlistSong[]): Promise<void> {
	for (const song of songs.slice(0, MOST_KEPT_MIXES)) {
		if (state.songs.includes(song)) await secRequestMaster(song);
	}
}

function showMaster({ id }: SetlistSong, master: MasterMix): void {
	state.masterMixes.set(id, master);
	emit();
}
