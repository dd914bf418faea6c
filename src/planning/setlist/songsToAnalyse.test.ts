import { expect, test } from "vitest";
import { createSetlistSong, type SetlistStem } from "./setlistSong.ts";
import { type AnalysisScope, engineRequestFor, songsToAnalyse, stemsToAnalyse } from "./songsToAnalyse.ts";

function stem(role: string, fileName = `${role}.wav`): SetlistStem {
	return { id: role, fileName, path: `/stems/${fileName}`, role };
}

test("the engine hears the music of a song, first what carries the tempo, and then its clicks", () => {
	const stems = ["Keys", "Guide Vocals", "Bass", "Click", "Drums", "LTC", "Instrumental"].map((role) =>
		stem(role),
	);
	const others = [stem("FX", "Kick.wav.asd"), { ...stem("Misc"), path: "" }];
	const heard = stemsToAnalyse({ stems: [...stems, ...others], ownClick: stem("Click", "Klick 2.wav") });
	expect(engineRequestFor(heard)).toEqual({
		filePaths: ["Drums", "Instrumental", "Bass", "Keys", "Click", "Klick 2"].map(
			(name) => `/stems/${name}.wav`,
		),
		roles: ["Drums", "Instrumental", "Bass", "Keys", "Click", "Click"],
	});
});

test("the engine hears no version that is silent beside another, and any other muted stem", () => {
	const stems = ["Drums", "Drums v2", "Keys"].map((name) => stem("Drums", `${name}.wav`));
	const heardWithout = (...muted: string[]) => {
		const heard = stemsToAnalyse({
			stems: stems.map((stem) => ({ ...stem, muted: muted.includes(stem.fileName) })),
		});
		return heard.map(({ fileName }) => fileName);
	};
	expect(heardWithout("Drums.wav", "Keys.wav")).toEqual(["Drums v2.wav", "Keys.wav"]);
	expect(heardWithout("Drums v2.wav")).toEqual(["Drums.wav", "Keys.wav"]);
});

const SONGS = [
	createSetlistSong({
		id: "measured",
		bpm: 120,
		bpmSource: "audio",
		analysisSource: "audio",
		stems: [stem("Drums")],
	}),
	createSetlistSong({ id: "guessed", bpm: 120, bpmSource: "hint", stems: [stem("Drums")] }),
	createSetlistSong({
		id: "outdated",
		bpmSource: "user",
		bpm: 120,
		analysisSource: "audio",
		analysisStale: true,
		stems: [stem("Drums")],
	}),
	createSetlistSong({
		id: "by hand",
		bpmSource: "user",
		bpm: 120,
		analysisStale: true,
		stems: [stem("Drums")],
	}),
	createSetlistSong({ id: "slot" }),
	createSetlistSong({ id: "guide", stems: [stem("Guide Vocals")] }),
	createSetlistSong({ id: "memo", stems: [stem("Full Mix", "Demo.m4a")] }),
	createSetlistSong({ id: "damaged", stems: [{ ...stem("Full Mix"), durationSeconds: 0 }] }),
];

test.each<[string, AnalysisScope, string[]]>([
	["all songs", {}, ["measured", "guessed", "outdated", "by hand", "slot", "guide", "memo", "damaged"]],
	["new songs and new stems", { onlyUnanalyzed: true }, ["guessed", "outdated"]],
	[
		"songs that were not reached",
		{ onlyUnheard: true },
		["guessed", "outdated", "by hand", "slot", "guide", "memo", "damaged"],
	],
	["chosen songs", { songIds: ["guide", "memo", "damaged", "measured"] }, ["measured"]],
])("%s are analysed", (_, scope, ids) => {
	expect(songsToAnalyse(SONGS, scope).map(({ id }) => id)).toEqual(ids);
});
