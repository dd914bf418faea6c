import {
	addSectionAt,
	deleteSection,
	moveBoundary,
	renameSection,
	resetToDetected,
	type SectionEditResult,
	type SectionRecord,
	setSectionType,
	snapToBeat,
	swapSections,
} from "../../../core/sections/sectionEditing.ts";
import {
	applySectionEdit,
	type SectionedSong,
	sectionsLosingOptions,
	undoSectionEdit,
} from "../../../core/sections/sectionedSong.ts";
import {
	sectionGrid,
	sectionsBeyondEnd,
	sectionsInShow,
	takeNamesInShow,
} from "../../../planning/setlist/sectionsInShow.ts";
import { noteThatItFits } from "../../../planning/setlist/setByHand.ts";
import type { SetlistSong } from "../../../planning/setlist/setlistSong.ts";
import { state, updateSectionsEditor } from "../../store.ts";
import { t } from "../../texts/texts.ts";
import { activeSong, mutateActiveSong } from "../songCommands.ts";
import { playheadSeconds } from "./player.ts";
import type { UndoStep } from "./sectionsEditor.ts";

const MOST_UNDO_STEPS = 40;
const MESSAGE_MS = 6000;

type Grid = ReturnType<typeof sectionGrid>;

/** Begins with the sections as they are shown. Those beyond the song's end stay, or give way to others. */
function edit(
	change: (sections: SectionRecord[], grid: Grid) => SectionEditResult,
	otherBeyondEnd?: SectionRecord[],
): void {
	const song = activeSong();
	if (!song) return;
	const sections = sectionsInShow(song);
	const beyondEnd = sectionsBeyondEnd(song);
	const result = change(sections, sectionGrid(song));
	// There was no room, so no time changes.
	if (result.sections === sections) {
		editNames(() => result);
		return;
	}
	const made = applySectionEdit(
		{ ...song, sections: [...sections, ...beyondEnd] },
		{ ...result, sections: [...result.sections, ...(otherBeyondEnd ?? beyondEnd)] },
	);
	const own = song.sections;
	store(made.after, result, (song) => ({ ...undoSectionEdit(song, made), sections: own }));
	mutateActiveSong((song) => noteThatItFits(song, "sections"));
}

/** Tempos are tried out, and the song's own list has the times for all of them. */
function editNames(change: (sections: SectionRecord[]) => SectionEditResult): void {
	const song = activeSong();
	if (!song) return;
	const { sections, sectionsUserEdited } = song;
	const result = change(sectionsInShow(song));
	const named = { sections: takeNamesInShow(song, result.sections), sectionsUserEdited: true };
	store(named, result, () => ({ sections, sectionsUserEdited }));
}

function store(
	edited: SectionedSong,
	{ selectedIndex }: SectionEditResult,
	undoSections: (song: SectionedSong) => SectionedSong,
): void {
	const { selected, undoSteps } = state.sectionsEditor;
	const madeFor = activeSong()?.madeFor?.sections;
	const undoStep: UndoStep = (song) => ({
		...undoSections(song),
		madeFor: { ...song.madeFor, sections: madeFor },
	});
	state.sectionsEditor.selected = selectedIndex ?? selected;
	state.sectionsEditor.undoSteps = [...undoSteps, undoStep].slice(-MOST_UNDO_STEPS);
	// It offers to take the edit before this one back.
	state.sectionsEditor.message = null;
	mutateActiveSong((song) => Object.assign(song, edited));
}

export function moveStart(index: number, seconds: number): void {
	edit((sections, grid) => moveBoundary(sections, index, seconds, grid));
}

export function nudgeStart(index: number, steps: 1 | -1): void {
	edit((sections, grid) => {
		const start = sections[index]?.startSeconds ?? 0;
		return moveBoundary(sections, index, snapToBeat(start, grid, steps), grid);
	});
}

export function swapNames(index: number, otherIndex: number): void {
	editNames((sections) => swapSections(sections, index, otherIndex));
}

export function nameSection(index: number, name: string): void {
	editNames((sections) => renameSection(sections, index, name));
}

export function chooseType(index: number, type: string): void {
	editNames((sections) => setSectionType(sections, index, type));
}

export function addAtPlayhead(): void {
	const song = activeSong();
	if (!song) return;
	const sections = sectionsInShow(song);
	const grid = sectionGrid(song);
	const added = sections.length > 0 ? addSectionAt(sections, playheadSeconds(), grid) : firstSection(grid);
	if ("error" in added) showMessage(t("sec.tooClose"), false);
	else edit(() => added);
}

function firstSection({ durationSeconds }: Grid): SectionEditResult {
	const section = { name: "Section 1", startSeconds: 0, endSeconds: durationSeconds };
	return { sections: [{ ...section, confidence: 1, source: "user" }], flagOps: [], selectedIndex: 0 };
}

export function deleteSelected(): void {
	const song = activeSong();
	const { selected } = state.sectionsEditor;
	const sections = song ? sectionsInShow(song) : [];
	const section = sections[selected ?? -1];
	if (selected === null || !section) return;
	edit((sections) => deleteSection(sections, selected));
	if (sections.length > 1) showMessage(`${section.name} ${t("sec.deleted")}`, true);
}

/** From now on the next analysis may replace the sections again. */
export function resetSections(): void {
	const song = activeSong();
	if (!song) return;
	const { detectedSections } = song;
	const sections = sectionsInShow(song);
	const reset = resetToDetected(detectedSections ? sectionsInShow(song, detectedSections) : sections);
	const beyondEnd = sectionsBeyondEnd(song, detectedSections);
	const before = { ...song, sections: [...sections, ...sectionsBeyondEnd(song)] };
	const gone = sectionsLosingOptions(before, [...reset.sections, ...beyondEnd]);
	// Left behind, a loop would come back with whatever section of a later mix begins there.
	const flagOps = gone.map(({ startSeconds }) => ({ op: "delete" as const, old: startSeconds }));
	edit(() => ({ ...reset, flagOps }), beyondEnd);
	mutateActiveSong((song) => {
		song.sectionsUserEdited = false;
	});
	const names = gone.map(({ name }) => name).join(", ");
	if (names) showMessage(t("sec.optionsGone", { sections: names }), true);
}

export function undoEdit(): void {
	const { undoSteps } = state.sectionsEditor;
	const takeBack = undoSteps.at(-1);
	if (!takeBack) return;
	state.sectionsEditor.undoSteps = undoSteps.slice(0, -1);
	state.sectionsEditor.message = null;
	mutateActiveSong((song) => Object.assign(song, takeBack(song)));
}

/**
 * For sections that an analysis has moved or replaced: an older edit knows only where they were before. The page is
 * drawn when the song is changed.
 */
export function forgetEdits({ id }: SetlistSong): void {
	const { sectionsEditor } = state;
	if (sectionsEditor.song?.id === id) Object.assign(sectionsEditor, { undoSteps: [], message: null });
}

let messageTimer: ReturnType<typeof setTimeout> | undefined;

function showMessage(text: string, canUndo: boolean): void {
	clearTimeout(messageTimer);
	messageTimer = setTimeout(() => updateSectionsEditor({ message: null }), MESSAGE_MS);
	updateSectionsEditor({ message: { text, canUndo } });
}
