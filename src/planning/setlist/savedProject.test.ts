import { expect, test } from "vitest";
import { createDefaultTemplateRoutingConfig } from "../../templates/templateRoutingConfig.ts";
import { buildProjectModel } from "./exportModel.ts";
import {
	createSnapshot,
	deriveProjectPathFromFile,
	followFolder,
	readSavedProject,
	type SavedProject,
} from "./savedProject.ts";
import { createProjectSettings, createSetlistSong, type SetlistSong } from "./setlistSong.ts";

const sections = [0, 30].map((startSeconds) => ({
	name: "Part",
	startSeconds,
	endSeconds: startSeconds + 30,
	confidence: 1,
}));
const stem = { id: "stem1", fileName: "Kick.wav", path: "/Show/Kick.wav", role: "Drums" };
const project: SavedProject = {
	id: "project1",
	name: "Tour",
	analysisMode: "auto",
	settings: createProjectSettings({ songGapBars: 0, abletonVersion: "Live 11" }),
	routingConfig: createDefaultTemplateRoutingConfig(),
	songs: [
		createSetlistSong({
			id: "song1",
			name: "Weiße Nächte",
			bpm: 93.6,
			bpmSource: "audio",
			heard: { bpm: 93.6, meter: "4/4" },
			madeFor: { tempo: { seconds: 60 }, sections: { seconds: 60, heardBpm: 93.6 } },
			filesCountIn: true,
			key: "C Min",
			keySource: "user",
			durationSeconds: 60,
			sections,
			sectionLoops: { "1": 4 },
			placementGapBars: 0,
			stems: [{ ...stem, volumeDb: -3, volumeDbSource: "manual", muted: true }],
		}),
	],
	dismissedHints: ["Weiße Nächte::length_outlier"],
	folder: "/Show",
};

/** What reading a file gives back of what was written into it. */
const reopen = (file: object) => readSavedProject(JSON.parse(JSON.stringify(file)));

test("a project comes back from its file as it was saved", () => {
	const song = { ...project.songs[0], sectionLoops: { "30.0": 4 } };
	expect(reopen(createSnapshot(project))).toEqual({ ...project, songs: [song], phase: "ready" });
});

test.each([
	["/Show", "/Show 2027", "/Show/Stems/Kick.wav", "/Show 2027/Stems/Kick.wav"],
	["E:\\Show", "/Volumes/Stick/Show", "E:\\Show\\Stems\\Kick.wav", "/Volumes/Stick/Show/Stems/Kick.wav"],
	["/Volumes/Stick/Show", "E:\\Show", "/Volumes/Stick/Show/Stems/Kick.wav", "E:\\Show\\Stems\\Kick.wav"],
	["/Show", "/Other", "/Show 2/Kick.wav", "/Show 2/Kick.wav"],
])("of a project that went from %s to %s, the stem %s is %s", (former, folder, path, expected) => {
	const song = createSetlistSong({ stems: [{ ...stem, path }] });
	followFolder({ ...project, songs: [song], folder: former }, folder);
	expect(song.stems[0]?.path).toBe(expected);
});

test.each([
	["the choice between analysis and manual work is still open", project.songs, null, "imported"],
	["there is nothing to work on", [], "manual", "empty"],
] as const)("%s when the project is opened again", (_, songs, analysisMode, phase) => {
	expect(reopen(createSnapshot({ ...project, songs, analysisMode }))).toMatchObject({ analysisMode, phase });
});

test("a file that an older build left behind has kept settings, routing and levels", () => {
	const model = buildProjectModel(project);
	const reopened = reopen({ project: model, setlist: model.setlist, songs: model.setlist.songs });
	const { name, settings, routingConfig, songs } = project;
	expect(reopened).toMatchObject({ name, settings, routingConfig, analysisMode: "manual", phase: "ready" });
	expect(reopened && buildProjectModel(reopened).setlist).toEqual(model.setlist);
	expect(reopened?.songs[0]?.stems).toEqual(songs[0]?.stems);
});

test("the oldest files have their songs in the setlist, and stems without id, name and role", () => {
	const [song] = buildProjectModel(project).setlist.songs;
	const songs = [{ ...song, stemAssignments: [{ filePath: "C:\\Show\\Kick.wav" }] }];
	expect(reopen({ songs: [], setlist: { songs } })?.songs).toMatchObject([
		{ name: song?.name, stems: [{ id: expect.stringMatching(/./), fileName: "Kick.wav", role: "Misc" }] },
	]);
});

test("a file's options lie where their sections are edited", () => {
	const heard = sections.map((section) => ({ ...section, startSeconds: section.startSeconds + 12.4 }));
	const song = { ...project.songs[0], sections: heard, sectionLoops: { "13.0": 4, "40.0": 2 } };
	expect(reopen({ ...createSnapshot(project), songs: [song] })?.songs).toMatchObject([
		{ sections: [{ startSeconds: 0 }, { startSeconds: 42.4 }], sectionLoops: { "0.0": 4, "42.4": 2 } },
	]);
});

test("a new project is empty, and other files hold none", () => {
	const model = buildProjectModel({ ...project, songs: [] });
	const created = { project: model, currentWorkflowState: "project_created" };
	expect(reopen(created)).toMatchObject({ name: "Tour", songs: [], analysisMode: null, phase: "empty" });
	const damaged = [null, { stems: 5 }, { stems: [null] }].map((song) => ({ songs: [song] }));
	for (const file of [null, "text", [], {}, { name: "Tour" }, ...damaged]) {
		expect(readSavedProject(file)).toBeNull();
	}
});

test.each([
	["/Shows/Tour/GigLoom/project.gigloom.json", "/Shows/Tour"],
	["/Shows/Tour/project.gigloom.json", "/Shows/Tour"],
	["C:\\Shows\\Tour\\GigLoom\\project.gigloom.json", "C:\\Shows\\Tour"],
	["/Shows/Tour/GigLoom/project.gigloom copy.json", null],
])("%s belongs to the project in %s", (file, folder) => {
	expect(deriveProjectPathFromFile(file)).toBe(folder);
});

test("a song in one file is no longer turned down, unless by hand", () => {
	const playback = {
		...stem,
		fileName: "Playback.wav",
		role: "Instrumental",
		loudnessLufs: -14,
		volumeDb: -6,
	};
	const levelOf = (volumeDbSource: "auto" | "manual") => {
		const song = createSetlistSong({ integratedLufs: -14, stems: [{ ...playback, volumeDbSource }] });
		return reopen(createSnapshot({ ...project, songs: [song] }))?.songs[0]?.stems[0]?.volumeDb;
	};
	expect([levelOf("auto"), levelOf("manual")]).toEqual([0, -6]);
});

test("a show from an older version keeps the click that its tempo was heard in", () => {
	const older = Object.assign(createSetlistSong(), { clickPath: "/Home/CLK.wav" });
	const [song] = reopen(createSnapshot({ ...project, songs: [older] }))?.songs ?? [];
	expect(song).toMatchObject({ ownClick: { fileName: "CLK.wav", path: "/Home/CLK.wav", role: "Click" } });
	expect(song).not.toHaveProperty("clickPath");
});

test("a show from an older version keeps its count and meter, and what was heard in it", () => {
	const reopened = (song: Partial<SetlistSong>) =>
		reopen(createSnapshot({ ...project, songs: [createSetlistSong({ bpm: 58, ...song })] }))?.songs[0];
	const heard = { bpm: 58, meter: "4/4" };
	expect(reopened({ bpmSource: "audio" })).toMatchObject({ heard, filesCountIn: false });
	expect(reopened({ bpm: 116, bpmSource: "user", tempoAlternatives: [58] })).toMatchObject({ heard });
	expect(reopened({ bpmSource: "hint" })?.filesCountIn).toBeUndefined();
	// "Letzter Walzer" was played in three, whatever the page showed.
	expect(reopened({ timeSignatureSource: undefined })?.timeSignatureSource).toBeUndefined();
});
