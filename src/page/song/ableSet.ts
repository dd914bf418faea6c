import { html, nothing, type TemplateResult } from "lit-html";
import { hasSectionLocators } from "../../core/sections/ableSetFlags.ts";
import { sectionOption } from "../../core/sections/sectionFlags.ts";
import { ABLESET_COLORS } from "../../live-set/ableSetNotation.ts";
import { sectionsInShow } from "../../planning/setlist/sectionsInShow.ts";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import type { HelpKey } from "../help/helpMode.ts";
import { blankPage, numberField, onEntry, optionRow, switchButton } from "../helpers/controls.ts";
import type { PageState } from "../store.ts";
import { t } from "../texts/texts.ts";
import { setAsetLoop, setSectionOption } from "./sectionOptions.ts";
import { sectionRow } from "./sectionRow.ts";
import { setAbleSetOption, setAsetColor, setAsetDesc, setAsetTags } from "./songCommands.ts";

export function tabAbleton(song: SetlistSong, { project }: PageState): TemplateResult {
	if (!project.settings.ableSet) return blankPage("split", t("aset.off.ttl"), t("aset.off.desc"));
	return html`
		<div class="body columns">
			<section>
				<h2 class="heading">${t("aset.song.heading")}</h2>
				<div class="card">${songRows(song)}</div>
			</section>
			<section>
				<h2 class="heading">${t("aset.sections.heading")}</h2>
				${sectionRows(song)}
				<p class="note">${t("aset.note")}</p>
			</section>
		</div>
	`;
}

function songRows(song: SetlistSong): TemplateResult[] {
	const { nosong = false } = song.ableSet ?? {};
	const hasLocators = hasSectionLocators(song);
	return [
		optionRow(
			t("aset.writeSectionLocators.name"),
			t("aset.writeSectionLocators.desc"),
			switchButton(hasLocators, () => setAbleSetOption("writeSectionLocators", !hasLocators)),
			"aset-write-section-locators",
		),
		optionRow(
			t("aset.nosong.name"),
			t("aset.nosong.desc"),
			switchButton(nosong, () => setAbleSetOption("nosong", !nosong)),
			"aset-nosong",
		),
		colorRow(song.ableSet?.color?.toLowerCase() ?? ""),
		textRow("tags", setAsetTags, () => [song.ableSet?.tags ?? []].flat().join(" "), "aset-tags"),
		textRow("desc", setAsetDesc, () => song.ableSet?.description ?? "", "aset-desc"),
	];
}

function colorRow(chosen: string): TemplateResult {
	const title = (name: string) =>
		name ? name.charAt(0).toUpperCase() + name.slice(1) : t("aset.color.none");
	const tile = ([name, hex]: [string, string]) => html`
		<button
			style=${hex ? `--tone: ${hex}` : nothing}
			title=${title(name)}
			aria-pressed=${name === chosen}
			@click=${() => setAsetColor(name)}
		></button>
	`;
	return html`
		<div class="row" data-help="aset-color">
			<p class="what"><b>${t("aset.color.name")}</b><small>${t("aset.color.desc")}</small></p>
			<div>
				<div class="swatches">${[["", ""] as [string, string], ...Object.entries(ABLESET_COLORS)].map(tile)}</div>
				<small>${title(chosen)}</small>
			</div>
		</div>
	`;
}

function textRow(
	topic: "tags" | "desc",
	store: (entry: string) => void,
	stored: () => string,
	help: HelpKey,
): TemplateResult {
	return optionRow(
		t(`aset.${topic}.name`),
		t(`aset.${topic}.desc`),
		html`
			<span class="field what">
				<input placeholder=${t(`aset.${topic}.ph`)} .value=${stored()} @change=${onEntry(store, stored)}>
			</span>
		`,
		help,
	);
}

function sectionRows(song: SetlistSong): TemplateResult {
	const sections = sectionsInShow(song);
	if (sections.length === 0) return html`<p class="soft">${t("click.noSections")}</p>`;
	const isLocked = !hasSectionLocators(song);
	const nameFor = (option: string, index: number) => `${option}: ${sections[index]?.name}`;
	const flag = (name: "sectionQuickJump" | "sectionPause", index: number, label: string, title: string) => {
		const isOn = sectionOption(song[name], sections, index) === true;
		return html`
			<button
				class="switch"
				role="switch"
				aria-checked=${isOn}
				aria-label=${nameFor(label, index)}
				title=${title}
				@click=${() => setSectionOption(name, index, !isOn)}
			></button>
		`;
	};
	const loops = (index: number) => () => sectionOption(song.sectionLoops, sectionsInShow(song), index) ?? 0;
	const controls = (index: number) => html`
		<span class="cell" data-help="aset-quickjump">
			${flag("sectionQuickJump", index, t("aset.quickJump"), t("aset.quickJump.title"))}
		</span>
		<span class="cell" data-help="aset-loop">
			<label class="field" title=${t("aset.loop.title")}>
				${numberField((entry) => setAsetLoop(index, entry), loops(index), { label: nameFor(t("aset.loop"), index), placeholder: "0" })}×
			</label>
		</span>
		<span class="cell" data-help="aset-pause">
			${flag("sectionPause", index, t("aset.pause"), t("aset.pause.title"))}
		</span>
	`;
	return html`
		${isLocked ? html`<p class="soft">${t("aset.writeSectionLocators.locked")}</p>` : nothing}
		<div data-help=${isLocked ? "aset-write-section-locators" : nothing}>
			<div class="card" ?inert=${isLocked}>
				<p class="row slim note legend">
					<span class="what"></span>
					<span class="cell">${t("aset.quickJump.short")}</span>
					<span class="cell">${t("aset.loop.short")}</span>
					<span class="cell">${t("aset.pause")}</span>
				</p>
				${sections.map((section, index) => sectionRow(section, controls(index)))}
			</div>
		</div>
	`;
}
