import { expect, test } from "vitest";
import { runImportPipeline } from "../importPipeline.ts";
import { nameAddedStems } from "./rolesInSong.ts";

const FILES = ["Kick", "Bass", "Lead Vox"].map((name) => `/Stems/Home - ${name}.wav`);

test.each([
	["Home", "Master"],
	["Home mit Klick", "Click"],
	["Home - Main", "Master"],
	["Home - Swirl", "MidHighs"],
	["Vocals/Home", "Main Vocals"],
	["Mit Klick/Home", "Click"],
])("%s is the %s of its song, whether it comes with the stems or later", (name, role) => {
	const path = `/Stems/${name}.wav`;
	const [song] = runImportPipeline([...FILES, path]).songs;
	expect(song?.stems.find(({ filePath }) => filePath === path)?.detectedRole).toBe(role);

	const stems = FILES.map((file, index) => ({
		fileName: file,
		role: ["Drums", "Bass", "Main Vocals"][index] ?? "",
	}));
	expect(nameAddedStems([path], { name: "Home", stems })).toMatchObject([{ path, role }]);
});

test("beside nothing but a click, a song that holds one is the music", () => {
	const stems = [{ fileName: "Click.wav", role: "Click" }];
	expect(nameAddedStems(["/Home mit Klick.wav"], { name: "Home", stems })).toMatchObject([
		{ role: "MidHighs" },
	]);
});
