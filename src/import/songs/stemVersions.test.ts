import { expect, test } from "vitest";
import { findDoubledVersions, findOldVersions } from "./stemVersions.ts";

const ROLES = new Map(
	Object.entries({ Schlagzeug: "Drums", Shaker: "Drums", Piano: "Keys", Vox: "Vocals", Gesang: "Vocals" }),
);

/** "New: Drums 200, Bass 200" */
function readStems(files: string, isAdded: boolean) {
	const [folder, names = ""] = files.split(": ");
	return names.split(", ").map((file) => {
		const [, name = "", seconds] = /^(.*) (\d+)$/.exec(file) ?? [];
		const [instrument = ""] = name.split(" ");
		const role = ROLES.get(instrument) ?? instrument;
		return { path: `/${folder}/${name}.wav`, name, role, durationSeconds: Number(seconds), isAdded };
	});
}

const SONG = "Home: Drums 200, Bass 200, Keys 200, Vox 200";
const ALL = "Drums, Bass, Keys, Vox";

test.each([
	["a mix from another folder", "New: Drums 200, Bass 200, Keys 200, Vox 200", ALL, ""],
	["one with another chorus", "New: Drums 230, Bass 230, Keys 230, Vox 230", ALL, ""],
	["one beside the first", "Home: Drums V2 188, Bass V2 188, Keys V2 188, Vox V2 188", ALL, ""],
	["one as a browser saves it", "New: Drums (1) 200, Bass (1) 200, Keys (1) 200, Vox (1) 200", ALL, ""],
	[
		"one named after its tempo",
		"New: Drums 96bpm 200, Bass 96bpm 200, Keys 96bpm 200",
		"Drums, Bass, Keys",
		"",
	],
	[
		"one with another name for a stem",
		"New: Drums 200, Bass 200, Keys 200, Gesang 200",
		"Drums, Bass, Keys",
		"Vox",
	],
	["a faster one that lacks a stem", "New: Drums 180, Bass 180, Keys 180", "Drums, Bass, Keys", "Vox"],
	["one under other names", "New: Schlagzeug 200, Bass DI 200, Piano 200, Gesang 200", "", ALL],
	["a new version of a stem", "Home: Drums v2 200", "Drums", ""],
	[
		"new ones after others",
		"Home: Drums FINAL neu 200, Bass FINAL 2 200, Keys - Kopie 200",
		"Drums, Bass, Keys",
		"",
	],
	["what may be one", "New: Drums 200, Bass v2 150", "", "Drums, Bass"],
	["a second verse", "Home/Verse 2: Drums 200, Bass 200, Keys 200, Vox 200", "", ALL],
	["what may be one", "Home: Vox V2 200", "", "Vox"],
	["what it lacked", "Home: Drums 2 200, Percussion 200, Gtr 200, Choir 200", "", ""],
	["more of it", "New: Shaker 200, Strings 200, Bass DI 200", "", ""],
])("to a song was added %s: %s", (_, added, replaced, doubtful) => {
	const stems = [...readStems(SONG, false), ...readStems(added, true)];
	const old = findOldVersions(stems);
	const doubled = new Set(findDoubledVersions(stems, old).map(({ older }) => older));
	const namesOf = (some: Set<{ name: string }>) => [...some].map(({ name }) => name).join(", ");
	expect([old, doubled].map(namesOf)).toEqual([replaced, doubtful]);
});
