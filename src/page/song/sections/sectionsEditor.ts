import type { SectionedSong } from "../../../core/sections/sectionedSong.ts";
import type { SetlistSong } from "../../../planning/setlist/setlistSong.ts";

/** What the sections editor shows besides the song. It is never saved. */
export interface SectionsEditor {
	/** The one that it was opened for last. */
	song: SetlistSong | null;
	selected: number | null;
	playheadSeconds: number;
	/** 1 to 8: how many times longer than its visible part the timeline is. */
	zoom: number;
	scrollLeft: number;
	/** The start of a section while its divider is dragged. */
	draggedStart: { index: number; startSeconds: number } | null;
	/** A section that is held to exchange names with the one under the pointer. */
	held: { index: number; target: number } | null;
	/** What takes each edit back, the newest one last. */
	undoSteps: readonly UndoStep[];
	message: EditorMessage | null;
	/** The stem or master that is heard. */
	sourceId: string | null;
	/** The user's choice; all others give way to the master when it comes. */
	isSourceChosen: boolean;
	/** How long its file is; null until the player knows. */
	sourceSeconds: number | null;
	isPlaying: boolean;
	/** By file path, the outline of each as the points of a polygon. */
	waveforms: Readonly<Record<string, string>>;
}

export type UndoStep = (song: SetlistSong) => SectionedSong & Pick<SetlistSong, "madeFor">;

export interface EditorMessage {
	text: string;
	/** The last edit can be taken back beside it. */
	canUndo: boolean;
}

export const CLOSED_SECTIONS_EDITOR: Readonly<SectionsEditor> = {
	song: null,
	selected: null,
	playheadSeconds: 0,
	zoom: 1,
	scrollLeft: 0,
	draggedStart: null,
	held: null,
	undoSteps: [],
	message: null,
	sourceId: null,
	isSourceChosen: false,
	sourceSeconds: null,
	isPlaying: false,
	waveforms: {},
};
