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
	const songs = [stems, stems.slice(0, -1)].map((files) =>
		createSetlistSong({
			stems: files.map(([fileName, role]): SetlistStem => {
				const file = { id: fileName, fileName, path: `/${fileName}`, role };
				return { ...file, muted: role === "Bass" || undefined, volumeDb: role === "Strings" ? -60 : 0 };
			}),
		}),
	);
	const [own, generated] = buildDeskProject(songs).songs;
	expect(own?.stems).toEqual(stems.map(([fileName, , category]) => ({ path: `/${fileName}`, category })));
	expect([own?.hasOwnTimecode, generated?.hasOwnTimecode]).toEqual([true, false]);
});
