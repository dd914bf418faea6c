import { html, nothing, type TemplateResult } from "lit-html";
import { twoDigits } from "../../core/text.ts";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { songHasAnalyzableStems } from "../../planning/setlist/songsToAnalyse.ts";
import { blankPage, icon } from "../helpers/controls.ts";
import { fmtDuration } from "../helpers/durations.ts";
import { renamableTitle } from "../helpers/renamableTitle.ts";
import { renewed } from "../helpers/renewed.ts";
import { reanalyzeSong } from "../setlist/songAnalysis.ts";
import type { PageState } from "../store.ts";
import { t } from "../texts/texts.ts";
import { tabAbleton } from "./ableSet.ts";
import { tabClick } from "./click.ts";
import { tabKey } from "./key.ts";
import { tabMidi } from "./midiDevices.ts";
import { tabPlacement } from "./placement.ts";
import { tabSections } from "./sections/tabSections.ts";
import { closeDetail, renameSong, setActiveTab } from "./songCommands.ts";
import { songKeyText } from "./songTexts.ts";
import { type SongTab, TABS } from "./songVocabulary.ts";
import { tabStems } from "./stems.ts";
import { tabBpm } from "./tempo.ts";
import { tabVolume } from "./volume.ts";

const BODIES: Record<SongTab, (song: SetlistSong, state: PageState) => TemplateResult> = {
	bpm: tabBpm,
	key: tabKey,
	stems: tabStems,
	sections: tabSections,
	click: tabClick,
	autotune: () => blankPage("spark", t("ph.autotune.ttl"), t("ph.autotune.desc")),
	ableton: tabAbleton,
	midi: tabMidi,
	volume: tabVolume,
	placement: tabPlacement,
};

/** Each song has elements of its own, so that no half-typed entry is seen at the next one. */
export function songDetail(song: SetlistSong, state: PageState): TemplateResult {
	return html`${renewed(song.id, html`${head(song, state)} ${BODIES[state.activeTab](song, state)}`)}`;
}

function head(song: SetlistSong, { songs, activeTab }: PageState): TemplateResult {
	const { name, durationSeconds, bpm } = song;
	return html`
		<header class="group head">
			<div class="what">
				<p class="note">${t("eyebrow.song")} ${twoDigits(songs.indexOf(song) + 1)}</p>
				${renamableTitle(name, (newName) => renameSong(song, newName), "song-title")}
				<p class="facts soft">
					${fmtDuration(durationSeconds)} · <b>${bpm ?? "–"} BPM</b> · ${songKeyText(song) ?? "– Key"}
				</p>
			</div>
			${songHasAnalyzableStems(song) ? reanalyseButton(song) : nothing}
			<button
				class="button quiet square"
				aria-label=${t("detail.close")}
				data-help="close-detail"
				@click=${closeDetail}
			>
				${icon("close")}
			</button>
			<nav class="tabs all" role="tablist">
				${TABS.map(
					({ id, icon: sign }) => html`
						<button
							class="tab"
							role="tab"
							aria-selected=${id === activeTab}
							data-help="tab-${id}"
							@click=${() => setActiveTab(id)}
						>
							${icon(sign)}${t(`tab.${id}`)}
						</button>
					`,
				)}
			</nav>
		</header>
	`;
}

function reanalyseButton(song: SetlistSong): TemplateResult {
	const { analysisStale = false } = song;
	return html`
		<button
			class=${analysisStale ? "status" : "button"}
			style=${analysisStale ? "--tone: var(--warn)" : nothing}
			title=${t("reanalyze.title")}
			data-help="reanalyze-song"
			@click=${() => reanalyzeSong(song)}
		>
			${icon("again")}${analysisStale ? t("reanalyze.stale") : t("reanalyze.label")}
		</button>
	`;
}
