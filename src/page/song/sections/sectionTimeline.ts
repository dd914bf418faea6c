import { html, nothing, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import { barSeconds, type SectionRecord, stepSeconds } from "../../../core/sections/sectionEditing.ts";
import { WAVEFORM_PEAKS } from "../../../import/audio/waveform.ts";
import { sectionGrid } from "../../../planning/setlist/sectionsInShow.ts";
import type { SetlistSong } from "../../../planning/setlist/setlistSong.ts";
import { fmtDuration } from "../../helpers/durations.ts";
import { state } from "../../store.ts";
import { t } from "../../texts/texts.ts";
import { sectionColor } from "../sectionColor.ts";
import type { SectionsEditor } from "./sectionsEditor.ts";
import { dragDivider, pressBlock, pressBlockByKey, zoomTimeline } from "./timelineGestures.ts";
import { timeline, track } from "./timelineMotion.ts";

const QUARTERS = [0, 0.25, 0.5, 0.75, 1];

export function sectionTimeline(
	song: SetlistSong,
	sections: readonly SectionRecord[],
	editor: SectionsEditor,
	outline: string,
): TemplateResult {
	const { durationSeconds } = sectionGrid(song);
	// A file need not be as long as the song.
	const peaks = (WAVEFORM_PEAKS * durationSeconds) / (editor.sourceSeconds ?? durationSeconds);
	return html`
		<div class="timeline" data-help="sec-timeline" ${ref(timeline)} ${ref(restoreScroll)} @scroll=${keepScroll} @wheel=${zoomTimeline}>
			<div
				class="track"
				style=${trackStyle(song, sections, editor)}
				${ref(track)}
				@pointerdown=${(event: PointerEvent) => pressBlock(event, song)}
			>
				<svg class="wave" viewBox="0 0 ${peaks} 100" preserveAspectRatio="none" aria-hidden="true">
					<polygon points=${outline}></polygon>
				</svg>
				<div class="lane">
					${sections.map((section, index) => block(section, index, editor))}
					${sections.slice(1).map((_, index) => divider(song, index + 1, editor))}
					${sections.length === 0 ? html`<p class="soft">${t("sec.empty")}</p>` : nothing}
				</div>
				<div class="ruler note">
					${QUARTERS.map((part) => html`<span>${fmtDuration(part * durationSeconds)}</span>`)}
				</div>
				<i class="playhead"></i>
			</div>
		</div>
	`;
}

/** All places are fractions of the song, and all widths follow from them in the style sheet. */
function trackStyle(song: SetlistSong, sections: readonly SectionRecord[], editor: SectionsEditor): string {
	const { bpm, meterBeats, durationSeconds, count } = sectionGrid(song);
	// All lines lie evenly, so they would lie beside such a song's beats.
	const lineSeconds = (seconds: number | null) => (count ? durationSeconds : (seconds ?? 0));
	const { zoom, playheadSeconds, draggedStart } = editor;
	const starts = sections.map(({ startSeconds }, index) =>
		index === draggedStart?.index ? draggedStart.startSeconds : startSeconds,
	);
	const places = {
		at: playheadSeconds,
		bar: lineSeconds(barSeconds(bpm, meterBeats)),
		beat: lineSeconds(stepSeconds(bpm, meterBeats)),
		...Object.fromEntries([...starts, durationSeconds].map((start, index) => [`start-${index}`, start])),
	};
	const fractions = Object.entries(places).map(
		([name, seconds]) => `--${name}: ${seconds / durationSeconds}`,
	);
	return [`--zoom: ${zoom}`, ...fractions].join("; ");
}

function block(section: SectionRecord, index: number, { selected, held }: SectionsEditor): TemplateResult {
	const { name } = section;
	const isTarget = index === held?.target && index !== held.index;
	return html`
		<button
			class="block"
			style="--from: var(--start-${index}); --to: var(--start-${index + 1}); --tone: ${sectionColor(name)}"
			title=${name}
			aria-pressed=${index === selected}
			?data-held=${index === held?.index}
			?data-target=${isTarget}
			@click=${(event: MouseEvent) => pressBlockByKey(event, section, index)}
		>
			<span class="cut">${name}</span><span class="number">${index + 1}</span>
		</button>
	`;
}

function divider(song: SetlistSong, index: number, { draggedStart }: SectionsEditor): TemplateResult {
	return html`
		<i
			class="divider"
			style="--from: var(--start-${index})"
			?data-held=${index === draggedStart?.index}
			@pointerdown=${(event: PointerEvent) => dragDivider(event, song, index)}
		></i>
	`;
}

/** The timeline is made anew when its tab is opened. */
function restoreScroll(element?: Element): void {
	const { scrollLeft } = state.sectionsEditor;
	// It is not in the page yet.
	queueMicrotask(() => element?.scrollTo({ left: scrollLeft }));
}

function keepScroll({ currentTarget }: Event): void {
	if (currentTarget instanceof HTMLElement) state.sectionsEditor.scrollLeft = currentTarget.scrollLeft;
}
