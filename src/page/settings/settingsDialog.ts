import { html, nothing, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import { type AppSettings, SETTINGS_FIELDS } from "../../core/appSettings.ts";
import { SUPPORTED_LANGUAGES } from "../../core/language.ts";
import { gigLoom } from "../bridge.ts";
import { focusWhenShown, numberField, picker, switchButton } from "../helpers/controls.ts";
import { enteredWhole } from "../helpers/numbers.ts";
import { chooseTheme, currentTheme, THEMES } from "../helpers/preferences.ts";
import { devGenerateDiagnosticBundle } from "../menu/projectFiles.ts";
import { type PageState, SETTINGS_TABS, type SettingsTab, state, update } from "../store.ts";
import { getLang, type TextKey, t } from "../texts/texts.ts";
import { startTutorial } from "../tutorial/tutorial.ts";
import { loadAppSettings, patchAppSetting, resetAllSettings, sendAppSettings } from "./appSettings.ts";

let lastTab: SettingsTab = "general";

/** On the tab that was open last. */
export async function openSettingsModal(): Promise<void> {
	await loadAppSettings();
	showTab(lastTab);
}

function showTab(tab: SettingsTab): void {
	lastTab = tab;
	update({ settingsTab: tab, settingsStatus: null });
}

export function closeSettingsModal(): void {
	sendAppSettings();
	update({ settingsTab: null });
}

/** It has no button for saving: every change counts at once. */
export function settingsDialog({ settingsTab, settingsStatus, appSettings }: PageState): TemplateResult {
	const status = { saving: "…", saved: t("settings.saved") };
	return html`
		<div class="dialog settings" role="dialog" aria-label=${t("settings.title")}>
			<h1 class="title">${t("settings.title")} <small>${settingsStatus && status[settingsStatus]}</small></h1>
			<div class="tabs" role="tablist">${SETTINGS_TABS.map((tab) => tabButton(tab, tab === settingsTab))}</div>
			${appSettings && settingsTab ? TABS[settingsTab](appSettings) : nothing}
			<footer class="group">
				<span class="what"></span>
				<button class="button" ${ref(focusWhenShown)} @click=${closeSettingsModal}>${t("settings.close")}</button>
			</footer>
		</div>
	`;
}

function tabButton(tab: SettingsTab, isOpen: boolean): TemplateResult {
	return html`
		<button class="tab" role="tab" aria-selected=${isOpen} @click=${() => showTab(tab)}>
			${t(`settings.tab.${tab}`)}
		</button>
	`;
}

const TABS: Record<SettingsTab, (settings: AppSettings) => TemplateResult> = {
	general: (settings) => html`
		<div class="card">
			${row(
				"settings.lang",
				picker({
					options: SUPPORTED_LANGUAGES,
					value: getLang(),
					choose: (language) => gigLoom.switchLanguage?.(language),
					format: (language) => t(`lang.${language}`),
				}),
			)}
			${row(
				"settings.theme",
				picker({
					options: THEMES,
					value: currentTheme(),
					choose: (theme) => {
						chooseTheme(theme);
						patchAppSetting({ theme });
					},
					format: (theme) => t(`settings.theme.${theme}`),
				}),
			)}
			${defaultLocation(settings)}
			${toggle("settings.autoCheckUpdates", "autoCheckUpdates", settings)}
		</div>
	`,
	build: (settings) => html`
		<div class="card">
			${choice("abletonVersion", settings)}
			${choice("sampleRate", settings, " Hz")}
			${choice("bitDepth", settings, " bit")}
			${choice("ltcFps", settings, " fps")}
			${row("settings.songGapBars", songGapField())}
		</div>
	`,
	analyze: (settings) => html`
		<div class="card">
			${toggle("settings.autoMixStems", "autoMixStems", settings)}
			${toggle("settings.deepSections", "deepSections", settings)}
		</div>
	`,
	diagnostics: () => html`
		<div class="group">
			<button class="button" @click=${replayTutorial}>${t("settings.tutorial.replay")}</button>
			<button class="button" @click=${devGenerateDiagnosticBundle}>${t("settings.diag.bundle")}</button>
			<button class="button" style="color: var(--bad)" @click=${resetAllSettings}>
				${t("settings.diag.reset")}
			</button>
		</div>
	`,
};

function replayTutorial(): void {
	closeSettingsModal();
	startTutorial("full");
}

function row(name: TextKey, control: TemplateResult): TemplateResult {
	return html`<label class="row"><b class="what">${t(name)}</b>${control}</label>`;
}

function defaultLocation({ defaultProjectLocation: path }: AppSettings): TemplateResult {
	const clear = () => patchAppSetting({ defaultProjectLocation: null });
	return html`
		<div class="row">
			<p class="what">
				<b>${t("settings.defaultLoc")}</b><small>${path ?? t("settings.defaultLoc.none")}</small>
			</p>
			${path && html`<button class="button quiet" @click=${clear}>${t("settings.defaultLoc.clear")}</button>`}
			<button class="button" @click=${pickDefaultProjectLocation}>${t("settings.defaultLoc.choose")}</button>
		</div>
	`;
}

async function pickDefaultProjectLocation(): Promise<void> {
	const answer = await gigLoom.selectProjectLocation?.();
	if (answer?.ok) patchAppSetting({ defaultProjectLocation: answer.path });
}

type Toggle = "autoCheckUpdates" | "autoMixStems" | "deepSections";

function toggle(name: TextKey, key: Toggle, settings: AppSettings): TemplateResult {
	return row(
		name,
		switchButton(settings[key], () => patchAppSetting({ [key]: !settings[key] })),
	);
}

type Choice = "abletonVersion" | "sampleRate" | "bitDepth" | "ltcFps";

function choice(key: Choice, settings: AppSettings, unit = ""): TemplateResult {
	const { values = [] } = SETTINGS_FIELDS[key];
	return row(
		`settings.${key}`,
		picker({
			options: values.map(String),
			value: String(settings[key]),
			choose: (option) => patchAppSetting({ [key]: values.find((value) => String(value) === option) }),
			format: (option) => option + unit,
		}),
	);
}

function songGapField(): TemplateResult {
	const { min = 0, max = 0 } = SETTINGS_FIELDS.songGapBars;
	const stored = () => state.appSettings?.songGapBars ?? null;
	const store = (entry: string) => {
		const songGapBars = enteredWhole(entry, min, max);
		if (songGapBars !== null) patchAppSetting({ songGapBars });
	};
	return html`<span class="field">${numberField(store, stored)}<span>${t("unit.bars")}</span></span>`;
}
