import type { SetlistSong } from "../../../planning/setlist/setlistSong.ts";
import { stemsInMix } from "../../../planning/setlist/songMix.ts";
import { emit, type MasterMix, state } from "../../store.ts";
import { secRequestMaster } from "../masterMixes.ts";
import { loadSource, movePlayhead } from "./player.ts";
import { CLOSED_SECTIONS_EDITOR } from "./sectionsEditor.ts";
import { listSources, pickSource } from "./sources.ts";
import { secComputeWaveform } from "./waveform.ts";

/** The stems that the master was asked for last, and the file that is shown and heard, with the master of then. */
let mixedStems = "";
let sourcePath: string | null = null;
let lastMaster: MasterMix | undefined;

/**
 * To be called after every change of the page, with the song whose sections are on screen. What the editor
 * has to ask for is asked when song or stems change.
 */
export function followSectionsEditor(song: SetlistSong | null): void {
	if (song && state.sectionsEditor.song !== song) openSong(song);
	const stems = song ? JSON.stringify([song.id, stemsInMix(song).map(({ path }) => path)]) : "";
	if (stems !== mixedStems) {
		mixedStems = stems;
		if (song) secRequestMaster(song);
	}
	followSource(song);
}

/** To be called when files may have changed. What did is mixed, shown and heard anew. */
export function followChangedFiles(): void {
	mixedStems = "";
	sourcePath = null;
	emit();
}

function openSong(song: SetlistSong): void {
	const { waveforms, isPlaying } = state.sectionsEditor;
	const selected = song.sections?.length ? 0 : null;
	state.sectionsEditor = { ...CLOSED_SECTIONS_EDITOR, song, selected, waveforms, isPlaying };
	// Also where it has the same file, as a song that is played twice.
	movePlayhead(0);
}

/** What is heard is always what the chooser names, and nothing while the editor is not on screen. */
function followSource(song: SetlistSong | null): void {
	const { sectionsEditor, masterMixes } = state;
	const master = song ? masterMixes.get(song.id) : undefined;
	const sources = song ? listSources(song, master) : [];
	const { sourceId, isSourceChosen, isPlaying } = sectionsEditor;
	const current = sources.find(({ id }) => id === sourceId);
	const staysPut = isSourceChosen ? current : isPlaying && current?.path;
	if (song && !staysPut) sectionsEditor.sourceId = pickSource(song, sources);
	const path = sources.find(({ id }) => id === sectionsEditor.sourceId)?.path ?? null;
	// A new master can have the place of the old one.
	if (path === sourcePath && master === lastMaster) return;
	sourcePath = path;
	lastMaster = master;
	loadSource(path).then((isNew) => {
		if (isNew && path) secComputeWaveform(path);
	});
}
