import { clamp } from "../../core/clamp.ts";
import type { MidiDeviceEntry } from "../../core/project/projectModel.ts";
import { type SectionFlagMap, type SectionSpan, sectionOption } from "../../core/sections/sectionFlags.ts";

/** A kind of device. It changes its scene when a controller gets the scene's number, from 0 on. */
interface MidiDeviceProfile {
	label: string;
	cc: number;
	/** What the device calls a scene before its number; nothing where scenes are letters. */
	sceneWord?: string;
	ccConfigurable?: boolean;
	countConfigurable?: boolean;
}

const QUAD_CORTEX: MidiDeviceProfile = { label: "Quad Cortex", cc: 43 };

/** In the order in which they are offered. */
export const MIDI_DEVICE_PROFILES: ReadonlyMap<string, MidiDeviceProfile> = new Map([
	["quad_cortex", QUAD_CORTEX],
	["helix", { label: "Line 6 Helix / HX", cc: 69, sceneWord: "Snapshot" }],
	["fractal", { label: "Fractal Axe-FX / FM", cc: 34, sceneWord: "Scene", ccConfigurable: true }],
	["generic_cc", { label: "Generic (CC)", cc: 43, ccConfigurable: true, countConfigurable: true }],
]);

const USUAL_SCENE_COUNT = 8;

type Device = Pick<MidiDeviceEntry, "profileId" | "cc" | "sceneCount">;

export function getProfile(profileId: string): MidiDeviceProfile {
	return MIDI_DEVICE_PROFILES.get(profileId) ?? QUAD_CORTEX;
}

/** How a device changes its scene, and what its scenes are called. Settings of another kind of device do not count. */
export function resolveSectionControl(device: Device): { cc: number; labels: string[] } {
	const profile = getProfile(device.profileId);
	const { cc, ccConfigurable, countConfigurable } = profile;
	const { sceneCount = USUAL_SCENE_COUNT } = countConfigurable ? device : {};
	return {
		cc: ccConfigurable ? clamp(Math.round(device.cc ?? cc), 0, 127) : cc,
		labels: sceneLabels(profile, sceneCount),
	};
}

function sceneLabels({ sceneWord }: MidiDeviceProfile, count: number): string[] {
	return Array.from({ length: clamp(Math.round(count), 1, 128) }, (_, scene) =>
		sceneWord ? `${sceneWord} ${scene + 1}` : sceneLetter(scene),
	);
}

function sceneLetter(scene: number): string {
	return scene < 26 ? String.fromCharCode(65 + scene) : String(scene);
}

/** The place of a controller among a track's targets: Live counts pitch bend and pressure before them. */
export function controllerIndexForCc(cc: number): number {
	return cc + 2;
}

/**
 * The scene that a device has at a section, for page and set alike. One that the device lacks, as after a change of
 * its type, is the first.
 */
export function sceneOfSection(
	device: Device,
	chosenScenes: Readonly<SectionFlagMap<number>> | undefined,
	sections: readonly SectionSpan[],
	index: number,
): number {
	const scene = sectionOption(chosenScenes, sections, index) ?? 0;
	return scene < resolveSectionControl(device).labels.length ? scene : 0;
}
