import { expect, test } from "vitest";
import { findDoubledVersions, findOldVersions } from "./stemVersions.ts";

const ROLES = new Map(
	Object.entries({
		Schlagzeug: "Drums",
		Shaker: "Drums",
		Piano: "Keys",
		Vox: "Vocals",
		Gesang: "Vocals",
		Playback: "Backing Track",
		Instrumental: "MidHighs",
	}),
);

/** "New/Home: Drums 200, Bass 200" */
function readStems(files: string, isAdded: boolean) {
	const [folder, names = ""] = files.split(": ");
	return names.split(", ").map((file) => {
		const [, name = "", seconds] = /^(.*) (\d+)$/.exec(file) ?? [];
		const [instrument = ""] = name.split(" ");
		const role = ROLES.get(instrument) ?? instrument;
		return { path: `/${folder}/${name}.wav`, name, role, durationSeconds: Number(seconds), isAdded };
	});
}

const SONG = "Show/02 Home: Drums 200, Bass 200, Keys 200, Vox 200";
const ALL = "Drums, Bass, Keys, Vox";

test.each([
	["a mix from another folder", "New/Home: Drums 200, Bass 200, Keys 200, Vox 200", ALL, ""],
	["one from a folder of the tour", "Show/New/Home: Drums 200, Bass 200, Keys 200, Vox 200", ALL, ""],
	["one beside the songs", "Show/Lisa: Drums 200, Bass 200, Keys 200, Vox 200", ALL, ""],
	["one with another chorus", "New/Home: Drums 230, Bass 230, Keys 230, Vox 230", ALL, ""],
	["one beside the first", "Show/02 Home: Drums V2 188, Bass V2 188, Keys V2 188, Vox V2 188", ALL, ""],
	["one in a folder of the first", "Show/02 Home/Stems v2: Drums 188, Bass 188, Keys 188, Vox 188", ALL, ""],
	["another in one", "Show/02 Home/NEW MIX: Drums 188, Bass 188, Keys 188, Vox 188", ALL, ""],
	["one as a browser saves it", "New/Home: Drums (1) 200, Bass (1) 200, Keys (1) 200, Vox (1) 200", ALL, ""],
	[
		"one named after its tempo",
		"New/Home: Drums 96bpm 200, Bass 96bpm 200, Keys 96bpm 200",
		"Drums, Bass, Keys",
		"Vox",
	],
	[
		"one with another name for a stem",
		"New/Home: Drums 200, Bass 200, Keys 200, Gesang 200",
		"Drums, Bass, Keys",
		"Vox",
	],
	["a faster one that lacks a stem", "New/Home: Drums 180, Bass 180, Keys 180", "Drums, Bass, Keys", "Vox"],
	["one under other names", "New/Home: Schlagzeug 200, Bass DI 200, Piano 200, Gesang 200", "", ALL],
	[
		"two mixes from dated folders",
		"New/Home/2026-12-28: Drums 200, Bass 200, Keys 200, Vox 200; New/Home/2026-12-30: Drums 210, Bass 210, Keys 210, Vox 210",
		`${ALL}, ${ALL}`,
		"",
	],
	[
		"one beside the first on a disk",
		"Volumes/Disk/New: Drums 200, Bass 200",
		"Drums, Bass",
		"",
		"Volumes/Disk/Stems: Drums 200, Bass 200",
	],
	["a new version of a stem", "Show/02 Home: Drums v2 200", "Drums", ""],
	["one with the day of its mix", "Show/02 Home: Drums 30.12 200", "Drums", ""],
	["one of its first verse", "Show/Home: Vox V1 v2 200", "Vox V1", "", "Show/Home: Drums 200, Vox V1 200"],
	["takes of one day", "Show/02 Home: Gtr 2026-12-30_1215 200, Gtr 2026-12-30_1230 200", "", ""],
	[
		"new ones after others",
		"Show/02 Home: Drums FINAL neu 200, Bass FINAL 2 200, Keys - Kopie (2) 200",
		"Drums, Bass, Keys",
		"",
	],
	[
		"one in a show called final",
		"Show FINAL/Home: Drums V2 200",
		"Drums",
		"",
		"Show FINAL/Home: Drums 200, Bass 200",
	],
	["what may be one", "New/Home: Drums 200, Bass v2 150", "", "Drums, Bass"],
	[
		"one under other names, with more in it",
		"New/Home: Schlagzeug 200, Bass DI 200, Piano 200, Choir 200, Gtr 200",
		"",
		ALL,
	],
	["all of it in one file", "New/Home: Playback 200", "", ALL],
	["the same without its singer", "New/Home: Instrumental 200, Gesang 200", "", ALL],
	["more of the same", "Show/02 Home/Doubles: Drums 200, Bass 200, Keys 200, Vox 200", "", ALL],
	["a second verse", "Show/02 Home/Verse 2: Drums 200, Bass 200, Keys 200, Vox 200", "", ALL],
	[
		"a verse beside the first",
		"Show/Home/Verse 2: Drums 200, Bass 200",
		"",
		"Drums, Bass",
		"Show/Home/Verse 1: Drums 200, Bass 200",
	],
	[
		"a mix, and doubles to that",
		"New/Home: Drums 200, Bass 200, Vox 200; New/Home/Doubles: Bass 200, Vox 200",
		"Drums, Bass, Vox",
		"Drums, Bass, Vox",
		"Show/Home: Drums 200, Bass 200, Vox 200",
	],
	["what may be one", "Show/02 Home: Vox V2 200", "", "Vox"],
	["what it lacked", "Show/02 Home: Drums 2 200, Percussion 200, Gtr 200, Choir 200", "", ""],
	["more of it", "New/Home: Shaker 200, Strings 200, Bass DI 200", "", ""],
])("to a song was added %s: %s", (_, added, replaced, doubtful, song = SONG) => {
	const stems = [...readStems(song, false), ...added.split("; ").flatMap((files) => readStems(files, true))];
	const old = findOldVersions(stems);
	const doubled = new Set(findDoubledVersions(stems, old).map(({ older }) => older));
	const namesOf = (some: Set<{ name: string }>) => [...some].map(({ name }) => name).join(", ");
	expect([old, doubled].map(namesOf)).toEqual([replaced, doubtful]);
});
