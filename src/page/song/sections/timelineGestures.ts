import { clamp } from "../../../core/clamp.ts";
import { moveBoundary, type SectionRecord } from "../../../core/sections/sectionEditing.ts";
import { sectionGrid, sectionsInShow } from "../../../planning/setlist/sectionsInShow.ts";
import type { SetlistSong } from "../../../planning/setlist/setlistSong.ts";
import { isStrayClick } from "../../helpers/clicks.ts";
import { storeEntry } from "../../helpers/entries.ts";
import { state, updateSectionsEditor } from "../../store.ts";
import { movePlayhead } from "./player.ts";
import { moveStart, swapNames } from "./sectionCommands.ts";
import { shownDuration, showStart, showZoom, track } from "./timelineMotion.ts";

const HOLD_MS = 380;
/** A hand that holds is not quite still. */
const HOLD_SLACK_PX = 6;
const LARGEST_ZOOM = 8;

/** Moves the start of a section. It is stored when the divider is let go. */
export function dragDivider(press: PointerEvent, song: SetlistSong, index: number): void {
	if (press.button !== 0) return;
	press.stopPropagation();
	// A name that is being typed belongs to the section that was selected until now.
	storeEntry();
	const sections = sectionsInShow(song);
	let draggedTo: number | null = null;
	updateSectionsEditor({
		selected: index,
		draggedStart: { index, startSeconds: sections[index]?.startSeconds ?? 0 },
	});
	followPointer(
		(event) => {
			draggedTo = secondsUnder(event);
			const moved = moveBoundary(sections, index, draggedTo, sectionGrid(song)).sections[index];
			if (moved) showStart(index, moved.startSeconds);
		},
		() => {
			updateSectionsEditor({ draggedStart: null });
			if (draggedTo !== null) moveStart(index, draggedTo);
		},
	);
}

/** A block that is held exchanges its name with the one on which it is dropped. Otherwise it was a click. */
export function pressBlock(press: PointerEvent, song: SetlistSong): void {
	if (press.button !== 0) return;
	const sections = sectionsInShow(song);
	const index = sectionUnder(press, sections);
	const selected = index < 0 ? null : index;
	const hold = (target: number) => {
		if (target !== state.sectionsEditor.held?.target)
			updateSectionsEditor({ selected, held: { index, target } });
	};
	const timer = selected === null ? undefined : setTimeout(() => hold(index), HOLD_MS);
	followPointer(
		(event) => {
			if (state.sectionsEditor.held) hold(sectionUnder(event, sections));
			else if (Math.abs(event.clientX - press.clientX) > HOLD_SLACK_PX) clearTimeout(timer);
		},
		(event) => {
			clearTimeout(timer);
			if (isStrayClick()) return;
			const { held } = state.sectionsEditor;
			updateSectionsEditor({ selected, held: null });
			if (held && held.target !== index) swapNames(index, held.target);
			else if (!held && event.type === "pointerup") movePlayhead(secondsUnder(event));
		},
	);
}

/** Enter and Space on a block. For the pointer, press and release say more than the click after them. */
export function pressBlockByKey(
	{ detail }: MouseEvent,
	{ startSeconds }: SectionRecord,
	index: number,
): void {
	if (detail !== 0) return;
	updateSectionsEditor({ selected: index });
	movePlayhead(startSeconds);
}

/** From the press to the release, wherever the pointer goes. Keys could take away meanwhile what it holds. */
function followPointer(move: (event: PointerEvent) => void, release: (event: PointerEvent) => void): void {
	const following = new AbortController();
	const { signal } = following;
	const end = (event: PointerEvent) => {
		following.abort();
		release(event);
	};
	document.addEventListener("pointermove", move, { signal });
	document.addEventListener("pointerup", end, { signal });
	document.addEventListener("pointercancel", end, { signal });
	document.addEventListener("keydown", ignore, { signal, capture: true });
}

function ignore(event: KeyboardEvent): void {
	event.preventDefault();
	event.stopPropagation();
}

function sectionUnder(event: PointerEvent, sections: readonly SectionRecord[]): number {
	const seconds = secondsUnder(event);
	return sections.findLastIndex(({ startSeconds }) => startSeconds <= seconds);
}

function secondsUnder({ clientX }: MouseEvent): number {
	const { left, width } = track.value?.getBoundingClientRect() ?? { left: 0, width: 1 };
	return clamp((clientX - left) / width, 0, 1) * shownDuration();
}

/** What lies under the pointer stays there. Two fingers on a trackpad arrive as a wheel with Ctrl. */
export function zoomTimeline(event: WheelEvent): void {
	if (!event.ctrlKey) return;
	event.preventDefault();
	const { zoom } = state.sectionsEditor;
	showZoom(clamp(zoom * (1 - event.deltaY * 0.01), 1, LARGEST_ZOOM), secondsUnder(event), event.clientX);
}
