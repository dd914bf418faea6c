import { folderOf } from "../../import/songs/songFolders.ts";
import { settleOwnClick } from "../../planning/setlist/ownClick.ts";
import { changeStems, type SetlistSong, type SetlistStem } from "../../planning/setlist/setlistSong.ts";
import { removeFromMix } from "../../planning/setlist/songMix.ts";
import { musicStems } from "../../planning/setlist/songsToAnalyse.ts";
import { showNotice } from "../notices.ts";
import { state } from "../store.ts";
import { t } from "../texts/texts.ts";
import { activeSong, changeHeardStems, describeHeard, editSong } from "./songCommands.ts";

/** Asks nothing: the notice brings back the stem, and what its song has lost with it. */
export function removeStem(id: string): void {
	const song = activeSong();
	const stem = song?.stems.find((candidate) => candidate.id === id);
	if (!song || !stem) return;
	const before = { ...song };
	const added = song.stems.filter(({ isAdded }) => isAdded);
	const silent = song.stems.filter(({ muted }) => muted);
	const heard = describeHeard(song);
	editSong(song.id, () => takeOut(song, stem));
	const left = { ...song };
	const lost = before.stems.filter((stem) => !left.stems.includes(stem));
	const woken = silent.filter(({ muted }) => !muted);

	const putBack = () => {
		for (const stem of lost) song.stems.splice(before.stems.indexOf(stem), 0, stem);
		for (const stem of woken) stem.muted ??= true;
	};
	const undo = () =>
		editSong(song.id, () => {
			// What was changed meanwhile stays.
			const isLengthLeft = song.durationSeconds === left.durationSeconds;
			changeStems(song, putBack);
			if (isLengthLeft) song.durationSeconds = before.durationSeconds;
			if (song.ownClick === left.ownClick) song.ownClick = before.ownClick;
			song.filesCountIn = before.filesCountIn;
			for (const stem of added) stem.isAdded = true;
			const { bpm, timeSignature, click } = left;
			if (song.bpm !== bpm || song.timeSignature !== timeSignature || song.click !== click)
				settleOwnClick(song);
			if (describeHeard(song) === heard) song.analysisStale = before.analysisStale;
		});
	// It may be read at another song.
	const removed = `${song.name} · ${stem.fileName}`;
	const message = woken.length > 0 ? `${removed}. ${t("stems.olderPlays")}` : removed;
	showNotice("info", t("stems.removed"), message, { undo, holds: () => state.songs.includes(song) });
}

function takeOut(song: SetlistSong, removed: SetlistStem): void {
	changeHeardStems(song, () => {
		removeFromMix(song, removed);
		// The analysis goes on hearing the tempo in it.
		if (removed.isOwnClick) song.ownClick = { ...removed, muted: true };
		if (!musicStems(song.stems).some(({ isAdded }) => !isAdded)) forgetFirstStems(song);
	});
}

/** Their click and their count tell nothing of those that took their place. */
function forgetFirstStems(song: SetlistSong): void {
	song.ownClick = null;
	song.stems = song.stems.filter(({ isOwnClick }) => !isOwnClick);
	song.filesCountIn = undefined;
	// Of several mixes that were added, the oldest is the first now.
	const [first] = song.stems;
	for (const stem of song.stems) stem.isAdded &&= folderOf(stem.path) !== folderOf(first?.path ?? "");
}
