import { html, nothing, type TemplateResult } from "lit-html";
import { clickInShow, type SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { icon, numberField, optionRow, switchButton } from "../helpers/controls.ts";
import type { PageState } from "../store.ts";
import { t } from "../texts/texts.ts";
import { clearPlacementOverride, setPlacementGap, togglePlacementOverride } from "./songCommands.ts";
import { placementHint } from "./songTexts.ts";

export function tabPlacement(song: SetlistSong, { songs, project }: PageState): TemplateResult {
	const previous = songs[songs.indexOf(song) - 1];
	if (!previous) {
		return html`
			<div class="body">
				<h2 class="heading">${t("place.title")}</h2>
				<p class="soft">${t("place.firstSong")}</p>
			</div>
		`;
	}
	const { songGapBars: global, ableSet } = project.settings;
	const ownGap = song.placementGapBars ?? null;
	const gap = ownGap ?? global;
	const { countIn } = clickInShow(song, { hasPrevious: true, songGapBars: global });
	return html`
		<div class="body">
			<h2 class="heading">${t("place.gapToPrev")}</h2>
			${transition(previous.name, song.name, gap, ableSet ? "SONG END" : "STOP")}
			<p class="soft">${placementHint(gap, Number(countIn), ableSet)}</p>
			<div class="card">
				${optionRow(
					t("place.own.name"),
					t("place.own.desc", { global }),
					switchButton(ownGap !== null, togglePlacementOverride),
					"placement-override",
				)}
				${ownGap === null ? nothing : gapRow(song)}
			</div>
			${
				ownGap === null
					? nothing
					: html`
						<div class="group">
							<button class="button" @click=${clearPlacementOverride}>
								${icon("reset")}${t("place.reset", { global })}
							</button>
						</div>
					`
			}
			<p class="note">${t("place.routingNote")}</p>
		</div>
	`;
}

function gapRow(song: SetlistSong): TemplateResult {
	return optionRow(
		t("place.value.name"),
		t("place.value.desc"),
		html`
			<span class="field">
				${numberField(setPlacementGap, () => song.placementGapBars ?? null, { label: t("place.gapAria") })}
				<span>${t("place.unit.bars")}</span>
			</span>
		`,
		"placement-value",
	);
}

/** The end of one song and the beginning of the next: apart, side by side, or one over the other. */
function transition(previousName: string, name: string, gapBars: number, marker: string): TemplateResult {
	const width = Math.sign(gapBars) * (0.08 + Math.abs(gapBars) / 400);
	const [end, start] = [(1 - width) / 2, (1 + width) / 2];
	const covered = Math.max(0, 1 - start / end);
	return html`
		<div class="timeline">
			<div class="lane">
				<div class="block" style="--from: 0; --to: ${end}; --tone: var(--faint)">
					<p class="cut" style="margin-right: ${covered * 100}%" title=${previousName}>${previousName}</p>
				</div>
				${
					gapBars > 0
						? html`<div class="block" style="--from: ${end}; --to: ${start}; --tone: transparent">
							<p class="cut note">${marker}</p>
						</div>`
						: nothing
				}
				<div class="block" style="--from: ${start}; --to: 1; --tone: var(--accent)">
					<p class="cut" title=${name}>${name}</p>
				</div>
			</div>
		</div>
	`;
}
