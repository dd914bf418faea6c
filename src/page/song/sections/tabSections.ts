import { html, nothing, type TemplateResult } from "lit-html";
import { createRef, ref } from "lit-html/directives/ref.js";
import type { SectionRecord } from "../../../core/sections/sectionEditing.ts";
import { baseLabel } from "../../../core/sections/sectionGrid.ts";
import { sectionGrid, sectionsInShow } from "../../../planning/setlist/sectionsInShow.ts";
import type { SetlistSong } from "../../../planning/setlist/setlistSong.ts";
import { once } from "../../helpers/clicks.ts";
import { icon, leaveByKey, onEntry, picker } from "../../helpers/controls.ts";
import { fmtDuration } from "../../helpers/durations.ts";
import { isMac } from "../../helpers/system.ts";
import { type PageState, updateSectionsEditor } from "../../store.ts";
import { t } from "../../texts/texts.ts";
import { sectionColor } from "../sectionColor.ts";
import { placeInBars } from "./placeInBars.ts";
import { togglePlay } from "./player.ts";
import {
	addAtPlayhead,
	chooseType,
	deleteSelected,
	nameSection,
	nudgeStart,
	resetSections,
	undoEdit,
} from "./sectionCommands.ts";
import type { EditorMessage, SectionsEditor } from "./sectionsEditor.ts";
import { sectionTimeline } from "./sectionTimeline.ts";
import { listSources, type Source } from "./sources.ts";
import { clock } from "./timelineMotion.ts";

const SECTION_TYPES = "Intro,Verse,Pre-Chorus,Chorus,Bridge,Drop,Solo,Break,Outro".split(",");

const nameField = createRef<HTMLInputElement>();

export function tabSections(song: SetlistSong, state: PageState): TemplateResult {
	const { selected, message, sourceId, waveforms } = state.sectionsEditor;
	const sections = sectionsInShow(song);
	const sources = listSources(song, state.masterMixes.get(song.id));
	const path = sources.find(({ id }) => id === sourceId)?.path ?? null;
	return html`
		<div class="body">
			<div class="group" style="column-gap: var(--space-6)">
				<div class="group">${transport(song, sources, state.sectionsEditor, path !== null)}</div>
				<div class="group what" style="flex-basis: 340px">
					<h2 class="heading" data-help="sec-title">
						${t("sec.title")}&ensp;<small>${t("sec.count", { n: sections.length })}</small>
					</h2>
					<button class="button quiet square" title=${t("sec.reset")} data-help="sec-reset" @click=${resetSections}>
						${icon("reset")}
					</button>
					<span class="what"></span>
					<button class="button" data-help="sec-add" @click=${once(addAtPlayhead)}>${icon("plus")}${t("sec.add")}</button>
				</div>
			</div>
			${sectionTimeline(song, sections, state.sectionsEditor, waveforms[path ?? ""] ?? "")}
			${selected !== null && sections[selected] ? editRow(song, sections[selected], selected) : nothing}
			${message ? messageRow(message) : html`<p class="group note">${t(isMac() ? "sec.hint" : "sec.hint.other")}</p>`}
		</div>
	`;
}

function transport(
	song: SetlistSong,
	sources: readonly Source[],
	{ sourceId, isPlaying, playheadSeconds }: SectionsEditor,
	canPlay: boolean,
): TemplateResult {
	return html`
		<button class="button round" aria-label="Play" data-help="sec-play" ?disabled=${!canPlay} @click=${togglePlay}>
			${icon(isPlaying ? "pause" : "play")}
		</button>
		<output class="title" aria-live="off">
			<span ${ref(clock)} .textContent=${fmtDuration(playheadSeconds)}></span>
			<small>/ ${fmtDuration(sectionGrid(song).durationSeconds)}</small>
		</output>
		<select class="picker" aria-label="Stem" data-help="sec-stem" ?disabled=${sources.length === 0} @change=${chooseSource}>
			${sources.map(
				({ id, label, path }) => html`
					<option value=${id} ?disabled=${!path} .selected=${id === sourceId}>${label}</option>
				`,
			)}
			${sources.length === 0 ? html`<option>—</option>` : nothing}
		</select>
	`;
}

function chooseSource({ currentTarget }: Event): void {
	if (!(currentTarget instanceof HTMLSelectElement)) return;
	updateSectionsEditor({ sourceId: currentTarget.value, isSourceChosen: true });
}

/** Empty where the name is the user's own. */
function sectionTypeOf(name: string): string {
	const label = baseLabel(name).toLowerCase();
	return SECTION_TYPES.find((type) => type.toLowerCase() === label) ?? "";
}

function editRow(song: SetlistSong, { name, startSeconds }: SectionRecord, index: number): TemplateResult {
	const { bpm, count } = sectionGrid(song);
	const beat = (startSeconds * bpm) / 60;
	const bar = placeInBars(count?.counted(beat) ?? beat, song.timeSignature);
	const storedName = () => sectionsInShow(song)[index]?.name ?? "";
	const nudge = (label: string, sign: string, steps: 1 | -1) => html`
		<button
			class="button square"
			aria-label=${label}
			?disabled=${index === 0}
			@click=${() => nudgeStart(index, steps)}
		>
			${icon(sign)}
		</button>
	`;
	return html`
		<div class="card group row">
			<i class="chip" style="--tone: ${sectionColor(name)}"></i>
			${picker({
				options: ["", ...SECTION_TYPES],
				value: sectionTypeOf(name),
				// Drawn again, the chooser shows the section's own type.
				choose: (chosen) => (chosen ? chooseType(index, chosen) : updateSectionsEditor({})),
				format: (option) => option || t("sec.custom"),
				label: t("sec.type"),
				help: "sec-type",
			})}
			<label class="field what" style="flex-basis: 140px" data-help="sec-name">
				<input
					value=${name}
					.value=${name}
					placeholder=${t("sec.name")}
					aria-label=${t("sec.name")}
					${ref(nameField)}
					@change=${onEntry((entry) => nameSection(index, entry), storedName)}
					@keydown=${leaveByKey}
				>
			</label>
			<div class="group" data-help="sec-start">
				<span class="soft">${t("sec.start")}</span>
				${nudge("−", "left", -1)}
				<output style="text-align: center">
					<b>${fmtDuration(startSeconds)}</b><br><small>${t("sec.bar", { n: bar })}</small>
				</output>
				${nudge("+", "right", 1)}
			</div>
			<button class="button quiet" style="margin-left: auto" data-help="sec-delete" @click=${once(deleteSelected)}>
				${icon("bin")}${t("sec.delete")}
			</button>
		</div>
	`;
}

/** The keyboard's way to another name. */
export function focusSectionName(): void {
	nameField.value?.select();
}

function messageRow({ text, canUndo }: EditorMessage): TemplateResult {
	return html`
		<p class="group" role="status">
			<span>${text}</span>
			${canUndo ? html`<button class="button" data-help="sec-undo" @click=${undoEdit}>${t("sec.undo")}</button>` : nothing}
		</p>
	`;
}
