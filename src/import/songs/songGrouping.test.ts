import { expect, test } from "vitest";
import { type ExactSongGroup, stage0MergeGroups } from "./songGrouping.ts";

/** "Drums Bass" of one length, in one folder. */
function group(name: string, roles: string, durationSeconds = 200, folder = "Show"): ExactSongGroup {
	const stems = roles.split(" ").map((detectedRole) => ({
		originalFileName: `${name} ${detectedRole}.wav`,
		detectedRole,
		durationSeconds,
		sampleRate: 48000,
		channels: 2,
		bitDepth: 24,
	}));
	return { name, title: name.toUpperCase(), folder, version: 0, restsOnLength: false, stems };
}

test.each<[string, ExactSongGroup[], string[]]>([
	["a spelling", [group("glass tower", "Drums Bass"), group("glas tower", "LV")], ["glas tower"]],
	["a year", [group("home 2024", "Drums"), group("home", "LV")], ["home"]],
	[
		"equal length with other roles",
		[group("nachtfahrt", "LV", 200.01), group("night drive", "Drums Bass")],
		["nachtfahrt"],
	],
	[
		"no title",
		[group("Unbekannter Song", "LV"), group("a much longer night drive", "Drums")],
		["a much longer night drive"],
	],
	[
		"the number of their archive",
		[group("home 1", "Drums", 200, "1.zip"), group("home 2", "LV", 200, "2.zip")],
		["home 1"],
	],
])("joins groups that differ by %s", (_, groups, names) => {
	expect(stage0MergeGroups(groups).map(({ songName }) => songName)).toEqual(names);
});

test.each<[string, ExactSongGroup[]]>([
	["songs cut to one length", ["home", "sky", "river", "stone"].map((name) => group(name, "Drums Bass LV"))],
	[
		"songs of one length with other roles",
		[group("home", "Drums"), group("sky", "Bass"), group("river", "LV")],
	],
	["songs with similar names", [group("heartbeat", "Drums Bass LV"), group("heartbeats", "Drums Bass LV")]],
	["numbered songs", [group("medley 1", "Drums", 100), group("medley 2", "Bass", 120)]],
	["other folders", [group("glass tower", "Drums"), group("glas tower", "LV", 200, "Encore")]],
	[
		"archives whose names say nothing",
		[
			group("Unbekannter Song", "Drums", 200, "Stems.zip"),
			group("Unbekannter Song", "LV", 180, "Stems (1).zip"),
		],
	],
	["one song of two evenings", [group("home", "Drums LV"), group("home", "Drums Bass", 230, "Encore")]],
	["short sounds", [group("home", "Drums", 4.99), group("sky", "LV", 4.99)]],
])("keeps apart %s", (_, groups) => {
	expect(stage0MergeGroups(groups).map(({ songName }) => songName)).toEqual(groups.map(({ name }) => name));
});

test("a joined song has the title that most of its stems spell", () => {
	const groups = [group("glas tower", "LV"), group("glass tower", "Drums Bass")];
	expect(stage0MergeGroups(groups)).toMatchObject([{ songName: "glas tower", title: "GLASS TOWER" }]);
});

test("what rests on lengths is marked for the user", () => {
	const byLength = stage0MergeGroups([group("nachtfahrt", "LV"), group("night drive", "Drums")]);
	expect(byLength).toMatchObject([
		{
			title: "NACHTFAHRT",
			confidence: "yellow",
			hints: [{ code: "merged_by_length", stems: ["nachtfahrt LV.wav", "night drive Drums.wav"] }],
		},
	]);

	const home = group("home", "Drums Bass LV", 180);
	const [, , vocals] = home.stems;
	if (vocals) vocals.durationSeconds = 183;
	expect(stage0MergeGroups([home])[0]).toMatchObject({
		confidence: "yellow",
		hints: [{ code: "length_outlier", stems: ["home LV.wav"] }],
	});
});
