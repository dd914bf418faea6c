import { expect, test } from "vitest";
import { computeAbsoluteSongBeats } from "../beats.ts";
import { createProjectModel } from "./projectModel.ts";
import { createSongModel } from "./songModel.ts";
import { createStemModel } from "./stemModel.ts";
import { createDefaultValidationSettings } from "./validationSettings.ts";

test("a project is complete, and given records replace the default ones whole", () => {
	const project = createProjectModel({ name: null, templatePath: "/sets/Mine.als" });
	expect(project).toMatchObject({
		name: "Untitled Project",
		setlist: { name: "Setlist", songs: [] },
		templateSettings: { templatePath: "/sets/Mine.als", templateManifestStatus: "generated_from_profile" },
		validationSettings: createDefaultValidationSettings(),
	});
	expect(project.createdAt).toBe(project.updatedAt);
	const given = createProjectModel({
		buildSettings: { ableSet: true },
		validationSettings: { treatClippingAsBlocker: true },
	});
	expect(given.buildSettings).toEqual({ ableSet: true });
	expect(given.validationSettings.treatClippingAsBlocker).toBe(true);
});

test("songs and stems take what is given, derive what follows from it, and drop the rest", () => {
	const given = { name: "Über uns", lengthTime: 95, artist: "", folderName: "x" };
	const song = createSongModel(given);
	expect(song).toMatchObject({
		normalizedName: "uber uns",
		durationSeconds: 95,
		lengthBeats: 128,
		artist: "",
	});
	expect(song).not.toHaveProperty("folderName");
	expect(createStemModel({ originalFileName: "Kick_01.WAV", stemCategory: "technical" })).toMatchObject({
		normalizedFileName: "kick 01",
		itemKind: "technical_stem",
		assignedStemSlot: null,
	});
});

test("songs lie end to end from beat 1", () => {
	const songs = computeAbsoluteSongBeats([{ lengthBeats: 128 }, { lengthBeats: 0 }, {}, { lengthBeats: 64 }]);
	const spans = songs.map((song) => [song.absoluteStartBeat, song.absoluteEndBeat]);
	expect(spans).toEqual([
		[1, 128],
		[129, 129],
		[130, 130],
		[131, 194],
	]);
});
