import { html, type TemplateResult } from "lit-html";
import type { SectionRecord } from "../../core/sections/sectionEditing.ts";
import { sectionOption } from "../../core/sections/sectionFlags.ts";
import { sectionsInShow } from "../../planning/setlist/sectionsInShow.ts";
import { clickInShow, hasIntroCue, type SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { CUE_SOUNDS } from "../../writers/cues/cuePads.ts";
import { optionRow, picker, switchButton } from "../helpers/controls.ts";
import type { PageState } from "../store.ts";
import { t } from "../texts/texts.ts";
import { setSectionCue, setSectionOption } from "./sectionOptions.ts";
import { sectionRow } from "./sectionRow.ts";
import { setClick, setIntroCue } from "./songCommands.ts";

const NOTE_VALUES = ["1/1", "1/2", "1/4", "1/8", "1/16"];
const COUNT_IN_BARS = ["0", "1", "2", "4"];

const CUE_LABELS = new Map(CUE_SOUNDS.map(({ id, label }) => [id, label]));

export function tabClick(song: SetlistSong, state: PageState): TemplateResult {
	return html`
		<div class="body columns">
			<section>
				<h2 class="heading">${t("click.title")}</h2>
				<div class="card">${clickRows(song, state)}</div>
				<h2 class="heading">${t("click.cues")}</h2>
				<div class="card">${introRow(song, state.project.settings.ableSet)}</div>
				<p class="note">${t("click.routingNote")}</p>
			</section>
			<section data-help="section-cues">
				<h2 class="heading">${t("click.perSection")}</h2>
				${sectionCues(song)}
			</section>
		</div>
	`;
}

function clickRows(song: SetlistSong, { songs, project }: PageState): TemplateResult[] {
	const { songGapBars } = project.settings;
	const { enabled, noteValue, countIn } = clickInShow(song, { hasPrevious: song !== songs[0], songGapBars });
	const noteButton = (value: string) => html`
		<button class="tab" aria-pressed=${value === noteValue} @click=${() => setClick({ noteValue: value })}>
			${value}
		</button>
	`;
	return [
		optionRow(
			t("click.generate.name"),
			t("click.generate.desc"),
			switchButton(enabled, () => setClick({ enabled: !enabled })),
			"click-track",
		),
		html`
			<div class="row" data-help="click-note">
				<p class="what"><b>${t("click.note.name")}</b><small>${t("click.note.desc")}</small></p>
				<div class="tabs" role="group" aria-label=${t("click.note.name")}>${NOTE_VALUES.map(noteButton)}</div>
			</div>
		`,
		optionRow(
			t("click.countin.name"),
			t("click.countin.desc"),
			picker({
				options: COUNT_IN_BARS,
				value: countIn,
				choose: (bars) => setClick({ countIn: bars }),
				format: (v) => (v === "1" ? `1 ${t("place.bars.one")}` : t("click.countin.unit", { v })),
			}),
			"count-in",
		),
	];
}

function introRow(song: SetlistSong, ableSet: boolean): TemplateResult {
	const introCue = hasIntroCue(song);
	return optionRow(
		t("click.intro.name"),
		ableSet ? t("click.intro.ableSet") : t("click.intro.desc"),
		switchButton(introCue && !ableSet, () => setIntroCue(!introCue), ableSet),
		"intro-cue",
	);
}

function sectionCues(song: SetlistSong): TemplateResult {
	const sections = sectionsInShow(song);
	if (sections.length === 0) return html`<p class="soft">${t("click.noSections")}</p>`;
	const rows = sections.map((section, index) => {
		const cueId = sectionOption(song.sectionCues, sections, index) ?? "";
		const controls = html`
			${picker({
				options: ["", ...CUE_LABELS.keys()],
				value: cueId,
				choose: (id) => setSectionCue(index, id),
				format: (id) => CUE_LABELS.get(id) ?? t("click.noCue"),
				label: `${t("click.cue")}: ${section.name}`,
			})}
			${cueId ? leadPicker(section, index, sectionOption(song.sectionCueLeads, sections, index)) : html`<span class="hole"></span>`}
		`;
		return sectionRow(section, controls);
	});
	return html`<div class="card">${rows}</div>`;
}

/** The last bar is what a section has without an entry. */
function leadPicker({ name }: SectionRecord, index: number, lead = ""): TemplateResult {
	return picker({
		options: ["", "four_bars"],
		value: lead,
		choose: (chosen) => setSectionOption("sectionCueLeads", index, chosen),
		format: (option) => (option ? t("click.cueLead.fourBars") : t("click.cueLead.lastBar")),
		label: `${t("click.cueLead")}: ${name}`,
	});
}
