import { expect, test } from "vitest";
import { annotateXml } from "./setAnnotation.ts";
import { buildGoldProfileOperations, classifyRoleFromPlacement, normalizeSongKey } from "./setCommands.ts";

test.each([
	["Click", "a.wav", { role: "click", trackName: "Click Audio", laneIndex: 1 }],
	["Drums", "a.wav", { role: "drums", trackName: null, laneIndex: null }],
	["Misc", "Lead Vox.wav", { role: "lead_vocal", trackName: null, laneIndex: null }],
])("a stem in the slot %s called %s", (assignedStemSlot, originalFileName, expected) => {
	const placement = { songName: "Eis", assignedStemSlot, originalFileName };
	expect(classifyRoleFromPlacement(placement)).toEqual(expected);
});

test("songs of any script count their lanes apart", () => {
	const titles = ["Eis_Zeit", "eis zeit", "Дом", "夜", "?"];
	expect(titles.map(normalizeSongKey)).toEqual(["eis zeit", "eis zeit", "дом", "夜", "unknown_song"]);
});

test("a set says at its end what a plan had for it", () => {
	const clip = { id: "clip", type: "place_audio_clip" };
	const { xmlText } = annotateXml("<Ableton></Ableton>", {
		commands: [clip, ...buildGoldProfileOperations()],
	});
	expect(xmlText).toMatch(/^<Ableton>\s<!-- \S+ \S+ clipCommands=1 markerCommands=0 \S+ -->\s<\/Ableton>$/);
	expect(annotateXml("<X />", { commands: [] })).toMatchObject({ ok: false, xmlText: "<X />" });
});
