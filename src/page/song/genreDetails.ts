import { html, nothing, type TemplateResult } from "lit-html";
import type { GenreProfile, SoundLevelCompliance } from "../../core/genreFile.ts";
import { icon } from "../helpers/controls.ts";
import { state, update } from "../store.ts";
import { t } from "../texts/texts.ts";

export interface GenreLibrary {
	genres: readonly GenreProfile[];
	compliance: SoundLevelCompliance;
}

const CONFIDENCE_TONES = { high: "good", medium: "warn", low_medium: "bad", low: "bad" };

/** In dB(A), where the genre data names none. */
const USUAL_LIMIT = 99;

const STEMS = [
	"drums",
	"bass",
	"leadVocal",
	"backgroundVocals",
	"keys",
	"eGuitar",
	"aGuitar",
	"synths",
	"fx",
] as const;

const BANDS = [
	["Sub-Bass", "subBass"],
	["Bass", "bass"],
	["Low-Mids", "lowMids"],
	["High-Mids", "highMids"],
	["Air", "air"],
] as const;

/** How a genre usually sounds, to compare with. */
export function genreDetails(
	genre: GenreProfile,
	{ din15905_5_germany: german }: SoundLevelCompliance,
	isOpen: boolean,
): TemplateResult {
	const { confidence, live } = genre;
	const limit = german?.limit || USUAL_LIMIT;
	const isTooLoud = live.fohAvgDbA > limit;
	return html`
		<div class="row slim">
			<button
				class="button quiet"
				aria-expanded=${isOpen}
				@click=${() => update({ isGenreOpen: !state.isGenreOpen })}
			>
				${icon(isOpen ? "down" : "right")}
				${isOpen ? t("vol.genre.toggle.hide") : t("vol.genre.toggle.show")}
			</button>
			<span class="soft">${t("vol.genre.confidenceLabel")}</span>
			<i class="dot" style="--tone: var(--${CONFIDENCE_TONES[confidence]})"></i>
			${t(`vol.genre.confidence.${confidence}`)}
		</div>
		${
			isTooLoud
				? html`<p class="row slim">
					${icon("warn", { tone: "warn" })}
					<span>${t("vol.genre.fohWarn", { db: live.fohAvgDbA, limit })}</span>
				</p>`
				: nothing
		}
		${isOpen ? figures(genre, isTooLoud) : nothing}
	`;
}

function figures({ loudness, dynamics, live, stems, frequencyProfile }: GenreProfile, isTooLoud: boolean) {
	const { integratedLufs, integratedLufsRange, shortTermMaxLufs, truePeakDbtp } = loudness;
	const foh = `${live.fohAvgDbA} ${t("vol.genre.foh.unit")}`;
	return html`
		<div class="row">
			<div class="columns what">
				<section>
					<b>${t("vol.genre.section.loudness")}</b>
					${values([
						["Integrated", `${integratedLufs} LUFS (${integratedLufsRange.join("…")})`],
						["Short-Term Max", shortTermMaxLufs === null ? "—" : `${shortTermMaxLufs} LUFS`],
						["True-Peak", `${truePeakDbtp} dBTP`],
						["DR · PLR · PSR · Crest", [dynamics.dr, dynamics.plr, dynamics.psr, dynamics.crest].join(" · ")],
					])}
					<b>${t("vol.genre.section.live")}</b>
					${values([
						["FOH", isTooLoud ? html`<b class="badge" style="--tone: var(--warn)">${foh}</b>` : foh],
						["FOH Peak", `${live.fohPeakDbC} dB(C)`],
					])}
				</section>
				<section>
					<b>${t("vol.genre.section.stems")}</b>
					${values(STEMS.map((stem) => [t(`vol.genre.stems.${stem}`), stem === "leadVocal" ? "0 dB" : fmtRange(stems[stem])]))}
				</section>
				<section class="all">
					<b>${t("vol.genre.section.frequency")}</b>
					${values(BANDS.map(([name, band]) => [name, fmtBand(frequencyProfile[band])]))}
					<p class="soft">${frequencyProfile.signature}</p>
					<p class="note">${t("vol.genre.notes")}</p>
				</section>
			</div>
		</div>
	`;
}

function values(rows: readonly (readonly [name: string, value: string | TemplateResult])[]): TemplateResult {
	return html`<dl class="values">${rows.map(([name, value]) => html`<dt>${name}</dt><dd>${value}</dd>`)}</dl>`;
}

/** "-6 bis -3 dB", "0 dB" */
function fmtRange(range: readonly number[] | undefined): string {
	if (range?.length !== 2) return "—";
	const ends = range.map((db) => (db > 0 ? `+${db}` : `${db}`));
	return `${Array.from(new Set(ends)).join(" bis ")} dB`;
}

/** "strong · +0 bis +2 dB" */
function fmtBand({ strength, dbRel1khz }: GenreProfile["frequencyProfile"]["air"]): string {
	return `${strength} · ${dbRel1khz.map((db) => (db >= 0 ? `+${db}` : `${db}`)).join(" bis ")} dB`;
}
