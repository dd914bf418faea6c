import { html, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { type SetlistSong, type SetlistStem, stemSeconds } from "../../planning/setlist/setlistSong.ts";
import { coveredMixes } from "../../planning/setlist/songMix.ts";
import { icon, onEntry, picker } from "../helpers/controls.ts";
import { fmtDuration } from "../helpers/durations.ts";
import { getLang, t } from "../texts/texts.ts";
import { addStems } from "./addStems.ts";
import { removeStem } from "./removeStem.ts";
import { setDuration, setStemRole } from "./songCommands.ts";
import { channelLabel, stemColor } from "./songTexts.ts";
import { roleName, roleOptions } from "./songVocabulary.ts";

export function tabStems(song: SetlistSong): TemplateResult {
	return html`
		<div class="body">
			${durationField(song)}
			${song.stems.length > 0 ? stemList(song) : emptyList()}
			<button class="button dashed" data-help="stem-add" @click=${() => addStems(song)}>${t("stems.add")}</button>
		</div>
	`;
}

function durationField(song: SetlistSong): TemplateResult {
	const stored = () => (song.durationSeconds ? fmtDuration(song.durationSeconds) : "");
	return html`
		<label class="group" data-help="duration-value">
			<b class="heading what">${t("dur.title")}</b>
			<span class="note">${t("dur.unit")}</span>
			<span class="field">
				<input
					size="6"
					inputmode="numeric"
					placeholder="–:––"
					.value=${stored()}
					@change=${onEntry(setDuration, stored)}
				>
			</span>
		</label>
	`;
}

function emptyList(): TemplateResult {
	return html`
		<h2 class="heading">${t("stems.title")}</h2>
		<p class="soft">${t("stems.empty")}</p>
	`;
}

function stemList(song: SetlistSong): TemplateResult {
	const covered = coveredMixes(song);
	return html`
		<h2 class="heading">${t("stems.detected")}</h2>
		<div class="card">${repeat(
			song.stems,
			({ id }) => id,
			(stem) => stemRow(stem, covered.includes(stem)),
		)}</div>
	`;
}

function stemRow(stem: SetlistStem, isCovered: boolean): TemplateResult {
	const { id, fileName, path, role, muted } = stem;
	const silence = isCovered ? t("stems.covered") : muted && t("stems.muted");
	return html`
		<div class="row slim">
			${icon("wave", { tone: stemColor(role) })}
			<b class="what cut" title=${path || fileName}>${fileName}</b>
			<span class="note">${lengthOf(stem)} · ${silence || formatFacts(stem)}</span>
			${picker({
				options: roleOptions(role),
				value: role,
				choose: (slot) => setStemRole(id, slot),
				format: roleName,
				label: `${t("stems.role")}: ${fileName}`,
				help: "stem-role",
			})}
			<button
				class="button quiet square"
				title=${t("stems.remove")}
				aria-label="${t("stems.remove")}: ${fileName}"
				data-help="stem-remove"
				@click=${() => removeStem(id)}
			>
				${icon("bin")}
			</button>
		</div>
	`;
}

function lengthOf(stem: SetlistStem): string {
	return stemSeconds(stem) > 0 ? fmtDuration(stemSeconds(stem)) : "—";
}

/** "44.1kHz · 24-bit · stereo" */
function formatFacts({ sampleRate, bitDepth, channels }: SetlistStem): string {
	return [
		sampleRate ? `${(sampleRate / 1000).toLocaleString(getLang())}kHz` : "—",
		bitDepth ? `${bitDepth}-bit` : "—",
		channelLabel(channels),
	].join(" · ");
}
