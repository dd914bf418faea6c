import { expect, test } from "vitest";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { createDefaultTemplateRoutingConfig } from "../../templates/templateRoutingConfig.ts";
import { computeStatus } from "./exportStatus.ts";

const song = createSetlistSong({ name: "Neon Harbour", bpm: 128, durationSeconds: 222 });
const slot = createSetlistSong({ name: "Umbau & Ansage" });
const ready = { songs: [song], analysisMode: "auto", routingConfig: null } as const;
const oneOutput = { ...createDefaultTemplateRoutingConfig(), busTracks: [], technicalTracks: [] };

test.each([
	["nothing", { ...ready, songs: [] }, "red", ["Add songs to the setlist"]],
	["no choice", { ...ready, analysisMode: null }, "red", ["Choose Analyze or Manual"]],
	["no outputs", { ...ready, routingConfig: oneOutput }, "red", ["At least 2 output routings required"]],
	[
		"incomplete songs",
		{ ...ready, songs: [slot, song, { ...song, bpm: 0 }, { ...song, durationSeconds: 0 }] },
		"red",
		["“Umbau & Ansage” — set BPM & Duration", "“Neon Harbour” — set BPM", "“Neon Harbour” — set Duration"],
	],
	["a whole setlist", ready, "yellow", ["Review General Settings & output routings"]],
])("the light for %s", (_, fields, level, items) => {
	expect(computeStatus({ ...fields, songs: [...fields.songs] })).toMatchObject({ level, items });
});
