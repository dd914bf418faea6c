import { html, nothing, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import { makeId } from "../../core/ids.ts";
import type { MidiDeviceEntry } from "../../core/project/projectModel.ts";
import type { SectionRecord } from "../../core/sections/sectionEditing.ts";
import { sectionsInShow } from "../../planning/setlist/sectionsInShow.ts";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import {
	getProfile,
	MIDI_DEVICE_PROFILES,
	resolveSectionControl,
	sceneOfSection,
} from "../../writers/midiDevices/profiles.ts";
import type { HelpKey } from "../help/helpMode.ts";
import { once } from "../helpers/clicks.ts";
import {
	blankPage,
	icon,
	numberField,
	onEntry,
	optionRow,
	picker,
	switchButton,
} from "../helpers/controls.ts";
import { enteredWhole } from "../helpers/numbers.ts";
import { setProjectSetting, toggleProjectSetting } from "../project/projectSettings.ts";
import { ask } from "../question.ts";
import { emit, type PageState, state, update } from "../store.ts";
import { t } from "../texts/texts.ts";
import { setMidiScene } from "./sectionOptions.ts";
import { sectionRow } from "./sectionRow.ts";
import { mutateSongs } from "./songCommands.ts";

const OUTPUT_LIST = "midi-outputs";
const CHANNELS = Array.from({ length: 16 }, (_, index) => String(index + 1));

export function tabMidi(song: SetlistSong, state: PageState): TemplateResult {
	const { midiEnabled, midiDevices } = state.project.settings;
	const device = activeMidiDevice(state);
	const globalSwitch = optionRow(
		t("midi.global.name"),
		t("midi.global.desc"),
		switchButton(midiEnabled, () => toggleProjectSetting("midiEnabled")),
		"midi-global",
	);
	if (!midiEnabled) {
		return html`
			<div class="body">
				<div class="card">${globalSwitch}</div>
				${blankPage("note", t("midi.off.title"), t("midi.off.desc"))}
			</div>
		`;
	}
	return html`
		<div class="body columns" ${ref(loadMidiOutputs)}>
			<section>
				<div class="card">${globalSwitch}</div>
				<h2 class="heading">${t("midi.devices.heading")}</h2>
				${
					device
						? html`<div class="card">${midiDevices.map((each) => deviceRow(each, each === device))}</div>`
						: html`<p class="soft">${t("midi.none")}</p>`
				}
				<button class="button dashed" @click=${once(addMidiDevice)}>${t("midi.add.device.full")}</button>
				${device ? scenesOfSections(song, device) : nothing}
			</section>
			<section>
				${device ? deviceDetails(device, state.midiOutputs ?? []) : nothing}
				<p class="note">${t("midi.note.onetrack")}</p>
				<p class="note">${t("midi.note.build")}</p>
			</section>
		</div>
	`;
}

/** The one whose details are shown. */
function activeMidiDevice({ project, midiDeviceId }: PageState): MidiDeviceEntry | undefined {
	const { midiDevices } = project.settings;
	return midiDevices.find(({ id }) => id === midiDeviceId) ?? midiDevices[0];
}

function deviceRow(device: MidiDeviceEntry, isShown: boolean): TemplateResult {
	const { id, name, port, channel } = device;
	const facts = [getProfile(device.profileId).label, ...(port ? [port] : []), `Ch ${channel}`];
	return html`
		<div class="row">
			${icon("note", { tone: isShown ? "accent-text" : "faint" })}
			<button class="what" style="text-align: start" aria-pressed=${isShown} @click=${() => update({ midiDeviceId: id })}>
				<b>${name || "—"}</b><small>${facts.join(" · ")}</small>
			</button>
			<button
				class="button quiet square"
				title=${t("midi.remove")}
				aria-label=${t("midi.remove")}
				@click=${once(() => removeMidiDevice(device))}
			>
				${icon("bin")}
			</button>
		</div>
	`;
}

function deviceDetails(device: MidiDeviceEntry, outputs: readonly string[]): TemplateResult {
	const name = textField(
		(entry) => setMidiDeviceField(device, { name: entry }),
		() => device.name,
	);
	const type = picker({
		options: [...MIDI_DEVICE_PROFILES.keys()],
		value: device.profileId,
		choose: (profileId) => setMidiDeviceField(device, { profileId }),
		format: (profileId) => getProfile(profileId).label,
	});
	const controller = numberField(
		(entry) => setController(device, entry),
		() => resolveSectionControl(device).cc,
	);
	const port = textField(
		(entry) => setMidiDeviceField(device, { port: entry }),
		() => device.port,
		{ placeholder: t("midi.port.placeholder"), suggestions: OUTPUT_LIST },
	);
	const channel = picker({
		options: CHANNELS,
		value: String(device.channel),
		choose: (chosen) => setMidiDeviceField(device, { channel: Number(chosen) }),
		format: (chosen) => `Ch ${chosen}`,
	});
	const hasOwnController = getProfile(device.profileId).ccConfigurable;
	return html`
		<div class="card">
			${detailRow(t("midi.device.name"), name, "midi-device")}
			${detailRow(t("midi.device.type"), type)}
			${hasOwnController ? detailRow(t("midi.device.cc"), html`<span class="field">${controller}</span>`) : nothing}
			${detailRow(t("midi.device.port"), port, "midi-port")}
			${detailRow(t("midi.device.channel"), channel, "midi-channel")}
		</div>
		<datalist id=${OUTPUT_LIST}>${outputs.map((output) => html`<option value=${output}></option>`)}</datalist>
		<h2 class="heading">${t("midi.scenenames.heading")}</h2>
		<div class="card">${sceneNameRows(device)}</div>
	`;
}

function sceneNameRows(device: MidiDeviceEntry): TemplateResult[] {
	return resolveSectionControl(device).labels.map((label, scene) => {
		const field = textField(
			(entry) => setMidiSceneName(device, scene, entry),
			() => device.sceneNames?.[scene] ?? "",
			{ placeholder: t("midi.scenename.placeholder") },
		);
		return detailRow(label, field);
	});
}

function detailRow(name: string, control: TemplateResult, help?: HelpKey): TemplateResult {
	return html`
		<label class="row slim" data-help=${help ?? nothing}><b class="what">${name}</b>${halfRow(control)}</label>
	`;
}

/** The names of ports, devices and scenes need room. */
function halfRow(control: TemplateResult): TemplateResult {
	return html`<span class="what" style="display: grid">${control}</span>`;
}

function textField(
	store: (entry: string) => void,
	stored: () => string,
	{ placeholder, suggestions }: { placeholder?: string; suggestions?: string } = {},
): TemplateResult {
	return html`
		<span class="field">
			<input
				list=${suggestions ?? nothing}
				placeholder=${placeholder ?? nothing}
				.value=${stored()}
				@change=${onEntry(store, stored)}
			>
		</span>
	`;
}

function scenesOfSections(song: SetlistSong, device: MidiDeviceEntry): TemplateResult {
	const sections = sectionsInShow(song);
	const { labels } = resolveSectionControl(device);
	const scenes = labels.map((label, scene) => {
		const name = device.sceneNames?.[scene]?.trim();
		return name ? `${label} · ${name}` : label;
	});
	const scenePicker = ({ name }: SectionRecord, index: number) =>
		picker({
			options: scenes,
			value: scenes[sceneOfSection(device, song.midiScenes?.[device.id], sections, index)] ?? "",
			choose: (scene) => setMidiScene(device.id, index, scenes.indexOf(scene)),
			label: `${t("midi.scene.label")}: ${name}`,
		});
	return html`
		<h2 class="heading">${t("midi.scenes.heading")}</h2>
		${
			sections.length === 0
				? html`<p class="soft">${t("midi.nosections")}</p>`
				: html`<div class="card">${sections.map((section, index) => sectionRow(section, halfRow(scenePicker(section, index))))}</div>`
		}
	`;
}

function addMidiDevice(): void {
	const { midiDevices } = state.project.settings;
	const name = midiDevices.length === 0 ? "Cortex – Git" : `Device ${midiDevices.length + 1}`;
	const device = { id: makeId("device"), name, port: "", channel: 1, profileId: "quad_cortex" };
	state.midiDeviceId = device.id;
	setProjectSetting("midiDevices", [...midiDevices, device]);
}

async function removeMidiDevice({ id, name }: MidiDeviceEntry): Promise<void> {
	const songs = state.songs.filter(({ midiScenes }) => midiScenes?.[id]);
	const isWanted =
		songs.length === 0 ||
		(await ask(t("midi.remove.title", { name }), t("midi.remove.text"), t("midi.remove")));
	if (!isWanted) return;
	mutateSongs(songs, ({ midiScenes }) => delete midiScenes?.[id]);
	const { midiDevices } = state.project.settings;
	setProjectSetting(
		"midiDevices",
		midiDevices.filter((device) => device.id !== id),
	);
}

function setMidiDeviceField(device: MidiDeviceEntry, changes: Partial<MidiDeviceEntry>): void {
	Object.assign(device, changes);
	emit();
}

function setMidiSceneName(device: MidiDeviceEntry, scene: number, name: string): void {
	const names = [...(device.sceneNames ?? [])];
	names[scene] = name;
	// Scenes before it may have none yet.
	setMidiDeviceField(device, { sceneNames: Array.from(names, (known = "") => known) });
}

function setController(device: MidiDeviceEntry, entry: string): void {
	const cc = enteredWhole(entry, 0, 127);
	if (cc !== null) setMidiDeviceField(device, { cc });
}

/** The system's MIDI outputs, asked for when the tab is shown for the first time. Any other name can be typed. */
async function loadMidiOutputs(tab?: Element): Promise<void> {
	if (!tab || state.midiOutputs) return;
	state.midiOutputs = [];
	const access = await navigator.requestMIDIAccess?.().catch(() => null);
	if (!access) return;
	const listOutputs = () => {
		const names = Array.from(access.outputs.values(), ({ name }) => name ?? "");
		update({ midiOutputs: [...new Set(names.filter(Boolean))] });
	};
	access.addEventListener("statechange", listOutputs);
	listOutputs();
}
