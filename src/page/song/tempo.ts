import { html, nothing, type TemplateResult } from "lit-html";
import { FALLBACK_BPM } from "../../core/project/songModel.ts";
import { inQuarters } from "../../planning/setlist/heardTempo.ts";
import { sectionsInShow } from "../../planning/setlist/sectionsInShow.ts";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { numberField } from "../helpers/controls.ts";
import { t } from "../texts/texts.ts";
import { activeSong, chooseTempo, setBpm, updateTimeSig } from "./songCommands.ts";

/** For the tempo, so that the page does not move when it is deleted. */
const ONE_LINE = "height: 1.1em";

const NUDGES = [
	{ sign: "½×", label: "bpm.half", nudge: (bpm: number) => bpm / 2 },
	{ sign: "− 1", label: null, nudge: (bpm: number) => bpm - 1 },
	{ sign: "+ 1", label: null, nudge: (bpm: number) => bpm + 1 },
	{ sign: "2×", label: "bpm.double", nudge: (bpm: number) => bpm * 2 },
] as const;

export function tabBpm(song: SetlistSong): TemplateResult {
	return html`
		<div class="body">
			<h2 class="heading">${t("bpm.tempoMeter")}</h2>
			<div class="panels">
				<div class="card panel what" data-help="bpm-value">
					<label class="readout">
						${numberField(setBpm, () => song.bpm, { placeholder: "–", style: ONE_LINE })}
						<small>BPM</small>
					</label>
					<div class="group" data-help="bpm-adjust">
						${NUDGES.map(
							({ sign, label, nudge }) => html`
								<button class="button" @click=${() => nudgeBpm(song, nudge)}>
									${label ? html`<span class="soft">${sign}</span>${t(label)}` : sign}
								</button>
							`,
						)}
					</div>
				</div>
				${timeSignature(song)}
				<button class="pad" data-help="tap-tempo" @click=${({ timeStamp }: Event) => tapTempo(timeStamp)}>
					<b>${t("bpm.tap")}</b>
				</button>
			</div>
			${confidenceRow(song)}
			${sectionNames(song)}
		</div>
	`;
}

function sectionNames(song: SetlistSong): TemplateResult | typeof nothing {
	const sections = sectionsInShow(song);
	if (sections.length === 0) return nothing;
	const n = sections.length;
	const names = sections.map(({ name }) => name).join(" · ");
	return html`
		<p class="note">
			${song.sectionsUserEdited ? `${t("sec.count", { n })}: ${names}` : t("bpm.sectionsDetected", { n, names })}
		</p>
	`;
}

function nudgeBpm({ bpm }: SetlistSong, nudge: (bpm: number) => number): void {
	chooseTempo(nudge(bpm ?? FALLBACK_BPM));
}

function timeSignature(song: SetlistSong): TemplateResult {
	const beats = () => song.timeSignature.split("/")[0] ?? "4";
	const beatValue = () => song.timeSignature.split("/")[1] ?? "4";
	return html`
		<div class="card panel" data-help="time-signature">
			<div class="readout">
				${numberField((entry) => updateTimeSig(entry, beatValue()), beats, { label: t("bpm.beats") })}
				<span class="soft">/</span>
				${numberField((entry) => updateTimeSig(beats(), entry), beatValue, { label: t("bpm.beatValue") })}
			</div>
			<p class="note">${t("bpm.unitMeter")}</p>
		</div>
	`;
}

const CONFIDENCE_TONES = { high: "good", mid: "warn", low: "bad" };

/** How sure the analysis is of its tempo, and what else it could have meant. */
function confidenceRow(song: SetlistSong): TemplateResult | typeof nothing {
	const { bpmSource, bpmConfidence } = song;
	const isMeasured = bpmSource === "audio" && bpmConfidence != null;
	const alternatives = isMeasured && bpmConfidence >= 0.9 ? [] : otherTempos(song);
	if (!isMeasured && alternatives.length === 0) return nothing;
	return html`
		<div class="card row" data-help=${alternatives.length > 0 ? "bpm-alternatives" : nothing}>
			${isMeasured ? confidenceBadge(bpmConfidence) : nothing}
			${alternatives.length > 0 ? html`<span class="soft">${t("bpm.alt.hint")}</span>` : nothing}
			${alternatives.map((bpm) => html`<button class="button" @click=${() => chooseTempo(bpm)}>${bpm} BPM</button>`)}
		</div>
	`;
}

function confidenceBadge(confidence: number): TemplateResult {
	const level = confidence >= 0.9 ? "high" : confidence >= 0.7 ? "mid" : "low";
	return html`
		<span
			class="badge"
			style="--tone: var(--${CONFIDENCE_TONES[level]})"
			title=${t("bpm.conf.title")}
			data-help="bpm-confidence"
		>
			${t(`bpm.conf.${level}`)} · ${Math.round(confidence * 100)} %
		</span>
	`;
}

/** Of a measured tempo, those that are not the same one measured a little differently. */
export function otherTempos(
	song: Pick<SetlistSong, "bpm" | "bpmSource" | "tempoAlternatives" | "heard" | "timeSignature">,
) {
	const { bpm, bpmSource, tempoAlternatives = [], timeSignature } = song;
	const { meter } = song.heard ?? { meter: timeSignature };
	const tolerance = bpmSource === "user" ? 0 : 0.04;
	const isOther = (tempo: number) => bpm === null || Math.abs(tempo - bpm) / bpm > tolerance;
	const tempos = tempoAlternatives.map((heardBpm) => inQuarters({ bpm: heardBpm, meter }, timeSignature));
	return tempos.filter((tempo) => tempo >= 20 && tempo <= 300 && isOther(tempo)).slice(0, 3);
}

/** When the last taps were, in milliseconds. A pause begins a new series, and so does another song. */
let taps: number[] = [];
let tappedSong: SetlistSong | null = null;
const LONGEST_PAUSE_MS = 3000;

export function tapTempo(nowMs: number): void {
	const song = activeSong();
	if (song !== tappedSong) taps = [];
	tappedSong = song;
	taps = [...taps.filter((time) => nowMs - time < LONGEST_PAUSE_MS), nowMs];
	const [first = nowMs] = taps;
	const meanMs = (nowMs - first) / (taps.length - 1);
	if (!song || !(meanMs > 0)) return;
	// Whoever taps along with six eighths taps the two beats that one feels.
	const tapped = { bpm: 60_000 / meanMs, meter: "4/4" };
	setBpm(String(Math.round(inQuarters(tapped, song.timeSignature))));
}
