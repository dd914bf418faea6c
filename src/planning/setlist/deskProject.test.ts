import { expect, test } from "vitest";
import { buildDeskProject } from "./deskProject.ts";
import { createSetlistSong, type SetlistStem } from "./setlistSong.ts";

test("a desk gets what the set plays of a song, and hears of timecode that the song brings", () => {
	const stems = [
		["Drums.wav", "Drums", "song"],
		["Bass.wav", "Bass", "silent"],
		["Strings.wav", "Strings", "silent"],
		["Full Mix.wav", "Full Mix", "silent"],
		["Keys.m4a", "Keys", "silent"],
		["Click.wav", "Click", "technical"],
		["Timecode.wav", "LTC", "technical"],
	] as const;
	const songs = [["Bass"], ["Bass", "LTC"]].map((muted) =>
		createSetlistSong({
			stems: stems.map(([fileName, role]): SetlistStem => {
				const file = { id: fileName, fileName, path: `/${fileName}`, role };
				return { ...file, muted: muted.includes(role) || undefined, volumeDb: role === "Strings" ? -60 : 0 };
			}),
		}),
	);
	const [own, generated] = buildDeskProject(songs).songs;
	expect(own?.stems).toEqual(stems.map(([fileName, , category]) => ({ path: `/${fileName}`, category })));
	expect([own?.hasOwnTimecode, generated?.hasOwnTimecode]).toEqual([true, false]);
});
