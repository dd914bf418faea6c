import { html, noChange, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { ref } from "lit-html/directives/ref.js";
import type { LightshowManifest, LightshowSongResult } from "../../exports/lightshow/lightshowRecords.ts";
import {
	CANONICAL_FRAME_RATE,
	labelForFrameRate,
	SLOT_MINUTES_AUTO,
	type SlotPlan,
	SUPPORTED_FRAME_RATES,
} from "../../writers/timecode/slotPlanner.ts";
import { once } from "../helpers/clicks.ts";
import { focusWhenShown, icon, optionRow, picker } from "../helpers/controls.ts";
import { placeField } from "../helpers/placeField.ts";
import { type PageState, state } from "../store.ts";
import { t } from "../texts/texts.ts";
import { runningDeskExport } from "./deskExportDialog.ts";
import { explainSong, failureOf, tellOfBackups } from "./deskSongs.ts";
import {
	changeWizard,
	chooseLightshowFolder,
	closeLightshowWizard,
	exportLightshow,
	showLightshowFolder,
} from "./lightshowWizard.ts";
import {
	canProceedFromStep,
	computePlanFromState,
	departuresFromSet,
	goToStep,
	type LightshowWizardState,
	STEP_INDEX,
	STEPS,
	setFrameRate,
	setSlotOverride,
	setStartTc,
} from "./lightshowWizardState.ts";

export function lightshowDialog({ lightshowWizard: wizard }: PageState): TemplateResult | typeof nothing {
	if (!wizard) return nothing;
	const { exportInFlight, songInFlight, numSongs, manifest } = wizard;
	const content = exportInFlight
		? runningDeskExport(songInFlight, numSongs)
		: manifest
			? finishedExport(manifest)
			: openStep(wizard);
	return html`<div class="dialog" role="dialog" aria-label=${t("light.title")}>${content}</div>`;
}

function openStep(wizard: LightshowWizardState): TemplateResult {
	const { currentStep, error } = wizard;
	const step = STEPS[currentStep] ?? "slot";
	const isLast = currentStep === STEP_INDEX.output;
	const moveBy = (distance: number) =>
		changeWizard((left) => ({ ...goToStep(left, currentStep + distance), error: null }));
	return html`
		<h1 class="title">${t("light.title")} <small>${currentStep + 1} / ${STEPS.length}</small></h1>
		<p class="soft">${t(`light.${step}.hint`)}</p>
		${STEP_CONTENTS[step](wizard)}
		<footer class="group">
			<button class="button" @click=${closeLightshowWizard}>${t("question.cancel")}</button>
			<span class="what"></span>
			${currentStep > 0 ? html`<button class="button" @click=${() => moveBy(-1)}>${t("light.back")}</button>` : nothing}
			<button
				class="button primary"
				?disabled=${!canProceedFromStep(wizard) || (error !== null && !isLast)}
				${ref(focusWhenShown)}
				@click=${once(isLast ? exportLightshow : () => moveBy(1))}
			>
				${t(isLast ? "light.export" : "light.next")}
			</button>
		</footer>
	`;
}

const STEP_CONTENTS: Record<(typeof STEPS)[number], (wizard: LightshowWizardState) => TemplateResult> = {
	slot: slotChoice,
	tc: timecodeChoice,
	preview,
	output: ({ outputDir, error }) => html`
		${placeField(outputDir, chooseLightshowFolder)} ${error && warning(error, "bad")}
	`,
};

function slotChoice({ slotMinutesOverride }: LightshowWizardState): TemplateResult {
	return html`
		<div class="card">
			${optionRow(
				t("light.slot"),
				t("light.slot.desc"),
				picker({
					options: ["auto", ...SLOT_MINUTES_AUTO.map(String)],
					value: String(slotMinutesOverride ?? "auto"),
					choose: (size) => changeWizard((wizard) => setSlotOverride(wizard, size)),
					format: (size) => (size === "auto" ? t("light.slot.auto") : t("light.minutes", { n: size })),
				}),
			)}
		</div>
	`;
}

function timecodeChoice({ startTcHms, frameRate, error }: LightshowWizardState): TemplateResult {
	const takeStart = ({ currentTarget }: Event) => {
		if (!(currentTarget instanceof HTMLInputElement)) return;
		const { value } = currentTarget;
		changeWizard((wizard) => setStartTc(wizard, value));
	};
	// A refused entry stays, to be mended.
	const shownStart = error ? noChange : live(startTcHms);
	return html`
		<div class="card">
			${optionRow(
				t("light.start"),
				t("light.start.desc"),
				html`
					<span class="field">
						<input .value=${shownStart} spellcheck="false" @input=${takeStart} @dblclick=${selectWhole}>
					</span>
				`,
			)}
			${error && warning(error, "bad")}
			${optionRow(
				t("light.frameRate"),
				t("light.frameRate.desc"),
				picker({
					options: SUPPORTED_FRAME_RATES.map(String),
					value: String(frameRate),
					choose: (rate) => changeWizard((wizard) => setFrameRate(wizard, rate)),
					format: (rate) => labelForFrameRate(Number(rate)),
				}),
			)}
		</div>
	`;
}

/** A double-click would select one of the four numbers. */
function selectWhole({ currentTarget }: Event): void {
	if (currentTarget instanceof HTMLInputElement) currentTarget.select();
}

function warning(text: string, tone: "warn" | "bad" = "warn"): TemplateResult {
	return html`<p class="row">${icon("warn", { tone })}<span>${text}</span></p>`;
}

function preview(wizard: LightshowWizardState): TemplateResult {
	const plan = computePlanFromState(wizard);
	if (plan.error) return warning(t("light.dayFull"), "bad");
	const departure = describeDeparture(plan);
	return html`
		${departure ? warning(departure) : nothing}
		<ol class="card" style="max-height: 40vh; overflow: auto">
			${plan.songSlots.map(
				({ slotIndex, tcStart, songName, filename }) => html`
					<li class="row">
						<span class="cell">${tcStart.hms}</span>
						<p class="what">
							<b>${songName}</b>
							<small>${wizard.songs[slotIndex]?.hasOwnTimecode ? t("light.ownTimecode") : filename}</small>
						</p>
					</li>
				`,
			)}
		</ol>
	`;
}

/** Null where the cues for these files will be in time with the set. */
function describeDeparture(plan: SlotPlan): string | null {
	const { routingConfig, appSettings } = state;
	if (routingConfig?.ltcConfig.enabled === false) return t("light.set.silent");
	const set = departuresFromSet(plan, appSettings?.ltcFps ?? CANONICAL_FRAME_RATE);
	const departures = [
		set.start && t("light.set.start", { start: set.start }),
		set.frameRate && labelForFrameRate(set.frameRate),
		set.slotMinutes && t("light.minutes", { n: set.slotMinutes }),
	].filter(Boolean);
	return departures.length > 0 ? t("light.set.differs", { set: departures.join(", ") }) : null;
}

function finishedExport(manifest: LightshowManifest): TemplateResult {
	const { songResults, summary, error } = manifest;
	const backups = tellOfBackups(manifest);
	const exported = songResults.filter(({ ok }) => ok).length;
	const isWhole = error === null && songResults.every(({ faults }) => faults.length === 0);
	const worstFirst = songResults.toSorted((a, b) => PLACES[outcomeOf(a)] - PLACES[outcomeOf(b)]);
	return html`
		<header class="group">
			${isWhole ? icon("check", { tone: "good", large: true }) : icon("warn", { tone: manifest.ok ? "warn" : "bad", large: true })}
			<h1 class="title what">${t("light.done", { n: exported, total: songResults.length })}</h1>
		</header>
		${error && !summary ? html`<p>${failureOf({ error })}</p>` : nothing}
		<ol class="card" style="max-height: 40vh; overflow: auto">${worstFirst.map(songRow)}</ol>
		${backups ? html`<p class="soft">${backups}</p>` : nothing}
		<footer class="group">
			<button class="button" @click=${showLightshowFolder}>${t("light.reveal")}</button>
			<span class="what"></span>
			${isWhole ? nothing : html`<button class="button" @click=${exportLightshow}>${t("export.retry")}</button>`}
			<button class="button primary" ${ref(focusWhenShown)} @click=${closeLightshowWizard}>
				${t("common.close")}
			</button>
		</footer>
	`;
}

const SIGNS = {
	exported: icon("check", { tone: "good" }),
	incomplete: icon("warn", { tone: "warn" }),
	skipped: icon("info"),
	failed: icon("warn", { tone: "bad" }),
};

/** Below the others, songs that failed or lack something would be out of sight. */
const PLACES = { failed: 0, incomplete: 1, skipped: 2, exported: 2 };

function outcomeOf({ ok, faults, status }: LightshowSongResult): keyof typeof SIGNS {
	return ok && faults.length > 0 ? "incomplete" : status;
}

function songRow(song: LightshowSongResult): TemplateResult {
	return html`
		<li class="row">
			${SIGNS[outcomeOf(song)]}
			<p class="what"><b>${song.songName}</b><small>${explainSong(song) ?? song.filename}</small></p>
		</li>
	`;
}
