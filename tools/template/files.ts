import { packAlsXml } from "../../src/live-set/setFile.ts";
import { type ShowTrack, showTracks } from "../../src/live-set/showTracks.ts";
import { createDefaultTemplateManifest } from "../../src/templates/manifest/templateManifest.ts";
import { createDefaultTemplateRoutingConfig } from "../../src/templates/templateRoutingConfig.ts";
import { builtInDonors } from "../../src/writers/builtInDonors.ts";
import { liveSet, singleTrack } from "./liveSet.ts";

/** Fixed, so that the same layout always gives the same files. */
const createdAt = "2027-01-01T00:00:00.000Z";

/** Cloned for the MIDI devices of a show: the track of one device, and the group around them. */
const midiDeviceTrack: ShowTrack = {
	kind: "midi",
	name: "MIDI DEVICE",
	output: "Group",
	color: 24,
	open: true,
	members: [],
};
const midiDeviceGroup: ShowTrack = { ...midiDeviceTrack, kind: "group", name: "MIDI DEVICES" };

/** Every file that the layout gives, by its place below assets/. */
export function templateFiles(): Record<string, string | Uint8Array> {
	const donors = {
		...builtInDonors,
		"midi_device_group_donor.xml": singleTrack(midiDeviceGroup),
		"midi_device_track_donor.xml": singleTrack(midiDeviceTrack),
	};
	const donorFiles = Object.entries(donors).map(([name, xml]) => [`donors/${name}`, `${xml.trim()}\n`]);
	return {
		"templates/default/GIG_LOOM_Default.als": packAlsXml(liveSet(showTracks)),
		"templates/default/template-manifest.json": json({
			...createDefaultTemplateManifest(createDefaultTemplateRoutingConfig()),
			createdAt,
		}),
		"templates/default/template-meta.json": json({
			templateId: "gig_loom_default",
			name: "GIG LOOM Default Ableton Template",
			oldestLiveVersion: "12.1",
			createdAt,
		}),
		...Object.fromEntries(donorFiles),
	};
}

function json(value: unknown): string {
	return `${JSON.stringify(value, null, "\t")}\n`;
}
