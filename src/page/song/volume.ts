import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { SetlistSong, SetlistStem } from "../../planning/setlist/setlistSong.ts";
import { LOWEST_DB, levelInShow, silentStems } from "../../planning/setlist/songMix.ts";
import { icon } from "../helpers/controls.ts";
import type { PageState } from "../store.ts";
import { t } from "../texts/texts.ts";
import { loudnessCard } from "./loudness.ts";
import { resetStemVolume, setStemVolume, toggleStemMute } from "./songCommands.ts";
import { dbLabel, stemColor } from "./songTexts.ts";
import { roleName } from "./songVocabulary.ts";

const HIGHEST_DB = 6;

export function tabVolume(song: SetlistSong, state: PageState): TemplateResult {
	const silent = silentStems(song);
	const { autoMixStems } = state.project.settings;
	const strip = (stem: SetlistStem) => stemStrip(stem, { isSilent: silent.has(stem), autoMixStems });
	return html`
		<div class="body">
			${loudnessCard(state)}
			<h2 class="heading">${t("vol.title")}</h2>
			${
				song.stems.length === 0
					? html`<p class="soft">${t("vol.noStems")}</p>`
					: html`
						<div class="console">${repeat(song.stems, ({ id }) => id, strip)}</div>
						<p class="note">${t("vol.routingNote")}</p>
					`
			}
		</div>
	`;
}

/** It shows what the set will have. */
function stemStrip(
	stem: SetlistStem,
	{ isSilent, autoMixStems }: { isSilent: boolean; autoMixStems: boolean },
): TemplateResult {
	const { id, fileName, path, role, volumeDbAuto, volumeDbSource } = stem;
	const volumeDb = levelInShow(stem, autoMixStems);
	const autoDb = autoMixStems ? volumeDbAuto : undefined;
	const places = [
		`--tone: var(--${isSilent ? "edge" : stemColor(role)})`,
		`--level: ${travelTo(volumeDb)}`,
		autoDb === undefined ? "" : `--auto: ${travelTo(autoDb)}`,
	];
	// Several stems may have the same role.
	const name = `${roleName(role)}: ${fileName}`;
	return html`
		<div class="strip" data-help="stem-volume">
			<b>${roleName(role)}</b>
			<small class="file" title=${path || fileName}><span>${wordsOf(fileName.replace(/\.[^.]+$/, ""))}</span></small>
			<output class="heading">${dbLabel({ volumeDb, muted: isSilent })}</output>
			<div class="fader" style=${places.join("; ")} data-help="stem-volume-slider">
				<input
					type="range"
					min=${LOWEST_DB}
					max=${HIGHEST_DB}
					step="0.5"
					aria-label=${name}
					.value=${String(volumeDb)}
					?disabled=${isSilent}
					@input=${({ currentTarget }: Event) => moveFader(id, currentTarget)}
				>
			</div>
			<small title=${t("vol.auto.tooltip")} data-help="stem-auto-value">
				${autoDb === undefined ? nothing : t("vol.auto.label", { v: signed(autoDb) })}
			</small>
			<button
				class="button"
				aria-label="MUTE ${name}"
				aria-pressed=${isSilent}
				data-help="stem-mute"
				@click=${() => toggleStemMute(id)}
			>
				MUTE
			</button>
			${volumeDbSource === "manual" ? resetButton(id, name) : nothing}
		</div>
	`;
}

/** "Lead_VocalsDry" goes on in the next line where one of its words begins. */
function wordsOf(name: string): TemplateResult[] {
	return name.split(/(?<=[_.-])|(?<=\p{Ll})(?=\p{Lu})/u).map((word) => html`${word}<wbr>`);
}

function resetButton(id: string, name: string): TemplateResult {
	return html`
		<button
			class="button quiet square"
			title=${t("vol.reset.tooltip")}
			aria-label="${t("vol.reset.label")}: ${name}"
			data-help="stem-reset-auto"
			@click=${() => resetStemVolume(id)}
		>
			${icon("reset")}
		</button>
	`;
}

function moveFader(id: string, fader: EventTarget | null): void {
	if (fader instanceof HTMLInputElement) setStemVolume(id, fader.valueAsNumber);
}

/** 0 at the fader's lower end, 1 at its upper. */
function travelTo(volumeDb: number): number {
	return (volumeDb - LOWEST_DB) / (HIGHEST_DB - LOWEST_DB);
}

function signed(db: number): string {
	return `${db > 0 ? "+" : ""}${db.toFixed(1)}`;
}
