import { expect, test } from "vitest";
import { changeStems, createSetlistSong, longestStemSeconds } from "./setlistSong.ts";

test.each([
	["a full mix beside its stems", 200, "Drums 200, Keys 190, Full Mix 212 muted"],
	["one that nobody has muted", 200, "Drums 200, Keys 190, Full Mix 212"],
	["an older version", 188, "Drums 200 muted, Drums v2 188, Keys 180"],
	["a stem that somebody plays on stage", 200, "Drums 200 muted, Keys 180"],
	["a mix that a band plays along with", 240, "FX 30, Full Mix 240 muted"],
	["the only mix", 240, "Full Mix 240 muted"],
])("with %s, a song lasts %i s", (_, seconds, files) => {
	const stems = files.split(", ").map((file) => {
		const [, name = "", length, muted] = /^(.*?) (\d+)( muted)?$/.exec(file) ?? [];
		const fileName = `${name}.wav`;
		const facts = { durationSeconds: Number(length), muted: muted ? true : undefined };
		return { id: name, fileName, path: `/${fileName}`, role: name.replace(" v2", ""), ...facts };
	});
	expect(longestStemSeconds(createSetlistSong({ stems }))).toBe(seconds);
});

test.each([
	["as long as a silent mix, as older versions made it, goes back to its stems", 212.4, 200],
	["that somebody made longer stays so", 212, 212],
])("a song %s", (_, durationSeconds, expected) => {
	const stem = { fileName: "", path: "/Home.wav" };
	const stems = [
		{ ...stem, id: "drums", role: "Drums", durationSeconds: 200 },
		{ ...stem, id: "mix", role: "Full Mix", durationSeconds, muted: true },
	];
	const song = createSetlistSong({ stems, durationSeconds });
	changeStems(song, () => {});
	expect(song.durationSeconds).toBe(expected);
});
