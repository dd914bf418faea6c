import { expect, test } from "vitest";
import { createSetlistSong, longestStemSeconds, type SetlistStem } from "./setlistSong.ts";
import { addToMix, doubledStems, keepDoubledStems, removeFromMix, stemsInMix } from "./songMix.ts";

const ROLES = new Map(
	Object.entries({ Lead: "Main Vocals", Vox: "Main Vocals", Home: "MidHighs", Arp: "Keys", Pad: "Keys" }),
);

/** "Drums, Lead muted" */
function readStems(folder: string, files: string): SetlistStem[] {
	return files.split(", ").map((file) => {
		const [name = "", muted] = file.split(" ");
		const path = `/${folder}/Home/${name}.wav`;
		const names = { id: path, fileName: `${name}.wav`, path, role: ROLES.get(name) ?? name };
		return {
			...names,
			isRoleGuessed: name === "Home",
			isAdded: folder !== "Old",
			muted: muted ? true : undefined,
		};
	});
}

test.each([
	["the new mix plays alone", "Drums, Bass, Lead", "Drums, Bass, Lead"],
	["who sings live wants no singer in it either", "Drums, Bass, Lead muted", "Drums, Bass"],
	["nor where it has another name", "Drums, Bass, Lead muted", "Drums, Bass", "Drums, Bass, Vox"],
	[
		"but a pad may be new where an arpeggio is played",
		"Drums, Bass, Arp muted",
		"Drums, Bass, Pad",
		"Drums, Bass, Pad",
	],
	["who has muted the last one has made room", "Drums muted, Bass muted, Lead muted", "Drums, Bass, Lead"],
	["so do the stems of a song that came as one file", "Home", "Drums, Bass, Lead"],
	["so does its next mix", "Home", "Master", "Master"],
])("%s", (_, first, sounding, next = "Drums, Bass, Lead") => {
	const song = createSetlistSong({ name: "Home", stems: readStems("Old", first) });
	addToMix(song, readStems("New", next));
	const inMix = () => stemsInMix(song).map(({ path }) => path);
	const expected = readStems("New", sounding).map(({ path }) => path);
	expect(inMix()).toEqual(expected);
	for (const stem of song.stems.filter(({ muted }) => muted)) removeFromMix(song, stem);
	expect(inMix()).toEqual(expected);
});

test.each(["Drums, Bass", "Drums, Bass, Vox"])(
	"who sings live wants no singer after a mix of %s either",
	(second) => {
		const song = createSetlistSong({ name: "Home", stems: readStems("Old", "Drums, Bass, Lead muted") });
		addToMix(song, readStems("Tim", second));
		addToMix(song, readStems("New", "Drums, Bass, Lead"));
		expect(stemsInMix(song).map(({ role }) => role)).toEqual(["Drums", "Bass"]);
	},
);

test("a second verse silences no mix, also if that came from elsewhere", () => {
	const song = createSetlistSong({ name: "Home", stems: readStems("Show", "Drums, Bass") });
	const mix = readStems("Tim", "Drums, Bass");
	const verse = readStems("Show/Home/Verse 2", "Drums, Bass");
	for (const stems of [mix, verse]) addToMix(song, stems);
	expect(stemsInMix(song)).toEqual([...mix, ...verse]);
});

test.each([
	["First v2, Tim, First", "Drums, Bass"],
	["First v2, First new", "Drums, Bass"],
	["First v2, First", "Drums muted, Bass muted"],
])("the mix that was added last plays, even where another is called newer: %s", (folders, before) => {
	const mixes = folders.split(", ");
	const last = readStems(mixes.pop() ?? "", "Drums, Bass");
	const song = createSetlistSong({ name: "Home" });
	for (const folder of mixes) addToMix(song, readStems(folder, before));
	addToMix(song, last);
	expect(stemsInMix(song)).toEqual(last);
});

test.each([
	["as long as what is played on stage", "New", "Bass, Keys", 200, 260],
	["as long as that also beside its doubles", "Old/Home/Doubles", "Drums", 200, 260],
	["no longer than a new arrangement", "New", "Bass, Keys", 150, 150],
])("a song lasts %s", (_, folder, files, durationSeconds, expected) => {
	const song = createSetlistSong({ name: "Home", stems: readStems("Old", "Drums muted, Bass, Keys") });
	for (const stem of song.stems) stem.durationSeconds = stem.role === "Drums" ? 260 : 200;
	addToMix(
		song,
		readStems(folder, files).map((stem) => ({ ...stem, durationSeconds })),
	);
	expect(longestStemSeconds(song)).toBe(expected);
});

test("a new mix has the faders and roles that the user has set for the last one", () => {
	const song = createSetlistSong({ name: "Home", stems: readStems("Old", "Drums, Bass, Lead") });
	Object.assign(song.stems[0] ?? {}, { volumeDb: -12, volumeDbSource: "manual" });
	Object.assign(song.stems[2] ?? {}, { role: "Guitars" });
	addToMix(song, readStems("New", "Drums, Bass, Lead"));
	expect(stemsInMix(song)).toMatchObject([
		{ path: "/New/Home/Drums.wav", volumeDb: -12 },
		{ path: "/New/Home/Bass.wav" },
		{ path: "/New/Home/Lead.wav", role: "Guitars" },
	]);
});

test("what somebody has heard as a part of its own outlasts the next mix", () => {
	const song = createSetlistSong({ name: "Home", stems: readStems("Old", "Drums, Bass, Guitars, Strings") });
	const pathsOf = (stems: SetlistStem[]) => stems.map(({ path }) => path);
	addToMix(song, readStems("Tim", "Guitars"));
	expect(pathsOf(doubledStems(song))).toEqual(["/Old/Home/Guitars.wav"]);
	keepDoubledStems(song);
	addToMix(song, readStems("New", "Drums, Bass, Guitars"));
	expect(pathsOf(doubledStems(song))).toEqual(["/Old/Home/Strings.wav"]);
	keepDoubledStems(song);
	expect(doubledStems(song)).toEqual([]);
	const newMix = ["/New/Home/Drums.wav", "/New/Home/Bass.wav", "/New/Home/Guitars.wav"];
	expect(pathsOf(stemsInMix(song))).toEqual(["/Old/Home/Strings.wav", "/Tim/Home/Guitars.wav", ...newMix]);
	// The next mix may have the strings again.
	addToMix(song, readStems("Newest", "Drums, Bass, Guitars, Strings"));
	expect(pathsOf(doubledStems(song))).toEqual(["/Old/Home/Strings.wav"]);
});
