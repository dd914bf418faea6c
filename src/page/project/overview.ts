import { html, type TemplateResult } from "lit-html";
import type { ProjectSettings } from "../../core/project/projectModel.ts";
import type { TemplateRoutingConfig } from "../../core/project/templateRoutingRecords.ts";
import { numberField, optionRow, picker, switchButton } from "../helpers/controls.ts";
import { renamableTitle } from "../helpers/renamableTitle.ts";
import { type PageState, state } from "../store.ts";
import { getLang, t } from "../texts/texts.ts";
import { renameProject, setRoutingOutput, toggleTimecode } from "./projectCommands.ts";
import { setProjectSetting, setSongGapBars, toggleProjectSetting } from "./projectSettings.ts";
import {
	outputOptionLabel,
	outputWidth,
	type RoutingRow,
	routingChannelOptions,
	routingRows,
} from "./routing.ts";

export function overview({ project, routingConfig }: PageState): TemplateResult {
	return html`
		<header class="group head">
			<div class="what">
				<p class="note">${t("eyebrow.project")}</p>
				${renamableTitle(project.name, renameProject, "project-name")}
				<p class="soft">${projectPathDisplay(project)}</p>
			</div>
		</header>
		<div class="body columns">
			<section>
				<h2 class="heading">${t("settings.general")}</h2>
				<div class="card">${settingRows(project.settings, routingConfig)}</div>
			</section>
			${routingConfig ? routings(routingConfig) : html`<p class="soft">${t("routings.loading")}</p>`}
		</div>
	`;
}

/** Where the project lies, or would lie while it has no folder yet. */
function projectPathDisplay({ path, name }: PageState["project"]): string {
	if (path) return path;
	const words = name.toLowerCase().match(/[a-z0-9]+/g) ?? ["untitled", "project"];
	return `~/Documents/GigLoom/${words.join("-")}.gigloom.json`;
}

function settingRows(settings: ProjectSettings, routingConfig: TemplateRoutingConfig | null) {
	const { abletonVersion, sampleRate, bitDepth, songGapBars } = settings;
	const choice = (key: "abletonVersion" | "sampleRate" | "bitDepth") => (option: string) =>
		setProjectSetting(key, option);
	const toggle = (key: "warp" | "ableSet" | "deepSections" | "autoMixStems") =>
		switchButton(settings[key], () => toggleProjectSetting(key));
	const kilohertz = (rate: string) => `${(Number(rate) / 1000).toLocaleString(getLang())} kHz`;
	return [
		settingRow("timecode", switchButton(routingConfig?.ltcConfig.enabled ?? false, toggleTimecode)),
		settingRow("warp", toggle("warp")),
		settingRow("ableset", toggle("ableSet")),
		settingRow("deepsections", toggle("deepSections")),
		settingRow("automix", toggle("autoMixStems")),
		settingRow(
			"ableton",
			picker({
				options: ["Live 11", "Live 12"],
				// Older projects say "Live 12 Suite".
				value: abletonVersion === "Live 11" ? "Live 11" : "Live 12",
				choose: choice("abletonVersion"),
			}),
		),
		settingRow(
			"samplerate",
			picker({
				options: ["44100", "48000", "96000"],
				value: sampleRate,
				choose: choice("sampleRate"),
				format: kilohertz,
			}),
		),
		settingRow(
			"bitdepth",
			picker({
				options: ["16", "24", "32"],
				value: bitDepth,
				choose: choice("bitDepth"),
				format: (bits) => `${bits}-bit`,
			}),
		),
		optionRow(
			t("songgap.label"),
			t("songgap.desc", { bars: songGapBars, sec: t("songgap.seconds", { n: songGapBars * 2 }) }),
			html`
				<span class="field">
					${numberField(setSongGapBars, () => state.project.settings.songGapBars)}
					<span>${t("unit.bars")}</span>
				</span>
			`,
			"song-gap",
		),
	];
}

const SETTING_HELP = {
	timecode: "timecode",
	warp: "warp",
	ableset: "ableset",
	deepsections: "deep-sections",
	automix: "auto-mix-stems",
	ableton: "ableton-version",
	samplerate: "sample-rate",
	bitdepth: "bit-depth",
} as const;

function settingRow(topic: keyof typeof SETTING_HELP, control: TemplateResult): TemplateResult {
	return optionRow(t(`${topic}.label`), t(`${topic}.desc`), control, SETTING_HELP[topic]);
}

function routings(config: TemplateRoutingConfig): TemplateResult {
	const rows = routingRows(config);
	return html`
		<section>
			<h2 class="heading">
				${t("routings.head")}&ensp;<small>${t("routings.count", { n: rows.length })}</small>
			</h2>
			<div class="card">${rows.map((row) => routingRow(row, config))}</div>
			<p class="note">${t("routings.note")}</p>
		</section>
	`;
}

function routingRow(row: RoutingRow, config: TemplateRoutingConfig): TemplateResult {
	const { label, output, tone } = row;
	const width = outputWidth(output);
	return html`
		<label class="row" data-help="routing">
			<i class="dot" style="--tone: var(--${tone})"></i>
			<span class="what"><b>${label}</b><small>${width ? `${width} · Channel ${output}` : output}</small></span>
			<span class="badge">${(width ?? output).toUpperCase()}</span>
			${picker({
				options: routingChannelOptions(config, output),
				value: output,
				choose: (channel) => setRoutingOutput(row, channel),
				format: outputOptionLabel,
			})}
		</label>
	`;
}
