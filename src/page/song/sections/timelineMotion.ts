import { createRef } from "lit-html/directives/ref.js";
import { sectionGrid } from "../../../planning/setlist/sectionsInShow.ts";
import { fmtDuration } from "../../helpers/durations.ts";
import { state } from "../../store.ts";

/**
 * Playhead, drags and zoom move by properties of these elements, without drawing the page. The state moves
 * along, so that whatever draws the page meanwhile draws the same.
 */
export const timeline = createRef<HTMLElement>();
export const track = createRef<HTMLElement>();
export const clock = createRef<HTMLElement>();

export function shownDuration(): number {
	const { song } = state.sectionsEditor;
	return song ? sectionGrid(song).durationSeconds : 1;
}

export function showPlayhead(seconds: number): void {
	const { isPlaying, zoom } = state.sectionsEditor;
	const at = seconds / shownDuration();
	state.sectionsEditor.playheadSeconds = seconds;
	track.value?.style.setProperty("--at", String(at));
	if (clock.value) clock.value.textContent = fmtDuration(seconds);
	if (isPlaying && zoom > 1) scrollTimeline(at, (timeline.value?.clientWidth ?? 0) / 2);
}

/** The section's start and the end of the one before. */
export function showStart(index: number, startSeconds: number): void {
	state.sectionsEditor.draggedStart = { index, startSeconds };
	track.value?.style.setProperty(`--start-${index}`, String(startSeconds / shownDuration()));
}

/** The given time stays under the pointer. */
export function showZoom(zoom: number, seconds: number, clientX: number): void {
	state.sectionsEditor.zoom = zoom;
	track.value?.style.setProperty("--zoom", String(zoom));
	scrollTimeline(seconds / shownDuration(), clientX - (timeline.value?.getBoundingClientRect().left ?? 0));
}

function scrollTimeline(at: number, pixelsFromLeft: number): void {
	if (!timeline.value) return;
	timeline.value.scrollLeft = at * state.sectionsEditor.zoom * timeline.value.clientWidth - pixelsFromLeft;
}
