import { html, nothing, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import { DEFAULT_SETTINGS, SETTINGS_FIELDS } from "../../core/appSettings.ts";
import { type GenreProfile, liveLoudnessTarget } from "../../core/genreFile.ts";
import { gigLoom } from "../bridge.ts";
import { numberField, picker } from "../helpers/controls.ts";
import { patchAppSetting } from "../settings/appSettings.ts";
import { type PageState, state, update } from "../store.ts";
import { t } from "../texts/texts.ts";
import { genreDetails } from "./genreDetails.ts";

/** What all songs have in common. It belongs to the application, not to the song. */
export function loudnessCard({ appSettings, genreLibrary, isGenreOpen }: PageState): TemplateResult {
	const { loudnessNormalize, selectedGenreId } = appSettings ?? DEFAULT_SETTINGS;
	const genres = genreLibrary?.genres ?? [];
	const chosen = genres.find(({ id }) => id === selectedGenreId);
	return html`
		<div class="card" ${ref(loadGenres)}>
			<div class="group row">
				<label class="group" style="flex-wrap: nowrap; margin-right: auto">
					<input type="checkbox" .checked=${loudnessNormalize} @change=${toggleMatching}>
					<span>${t("vol.loudnessNormalize.label")}</span>
				</label>
				<label class="group" data-help="genre-picker">
					<span class="soft">${t("vol.genre.label")}</span>
					${picker({
						options: ["", ...genres.map(({ id }) => id)],
						value: chosen?.id ?? "",
						choose: (id) => chooseGenre(genres.find((genre) => genre.id === id)),
						format: (id) => genres.find((genre) => genre.id === id)?.displayName ?? t("vol.genre.custom"),
					})}
				</label>
				<label class="group" ?inert=${!loudnessNormalize}>
					<span class="soft">${t("vol.loudnessTarget.label")}</span>
					<span class="field">${numberField(setTarget, target)}<span>LUFS</span></span>
				</label>
			</div>
			${chosen && genreLibrary ? genreDetails(chosen, genreLibrary.compliance, isGenreOpen) : nothing}
		</div>
	`;
}

function target(): number {
	return (state.appSettings ?? DEFAULT_SETTINGS).loudnessTargetLufs;
}

function setTarget(entry: string): void {
	const { min = 0, max = 0 } = SETTINGS_FIELDS.loudnessTargetLufs;
	const loudnessTargetLufs = Number(entry.replace(",", "."));
	if (loudnessTargetLufs >= min && loudnessTargetLufs <= max) patchAppSetting({ loudnessTargetLufs });
}

function toggleMatching({ currentTarget }: Event): void {
	if (currentTarget instanceof HTMLInputElement)
		patchAppSetting({ loudnessNormalize: currentTarget.checked });
}

/** Without a genre, the target stays as it is. */
function chooseGenre(genre: GenreProfile | undefined): void {
	patchAppSetting({
		selectedGenreId: genre?.id ?? null,
		...(genre && { loudnessTargetLufs: liveLoudnessTarget(genre.loudness.integratedLufs) }),
	});
}

/** When the card is shown for the first time. */
async function loadGenres(card?: Element): Promise<void> {
	if (!card || state.genreLibrary) return;
	const answer = await gigLoom.getGenreProfiles?.().catch((error) => console.warn("[GigLoom]", error));
	if (answer?.ok) update({ genreLibrary: answer });
}
