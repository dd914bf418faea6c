import { describe, expect, test } from "vitest";
import { importSongs } from "../../test/importedSongs.ts";
import { assignStem } from "../../test/stemAssignments.ts";
import { createAutomationIntent } from "../core/project/planningRecords.ts";
import {
	createProjectModel,
	type ProjectModel,
	type ProjectModelInput,
} from "../core/project/projectModel.ts";
import { createSongModel, type SongModel, type StemAssignment } from "../core/project/songModel.ts";
import { createStemModel } from "../core/project/stemModel.ts";
import { buildProjectModel } from "../planning/setlist/exportModel.ts";
import { createProjectSettings, createSetlistSong } from "../planning/setlist/setlistSong.ts";
import { createDefaultTemplateRoutingConfig } from "../templates/templateRoutingConfig.ts";
import { buildPlanFromProject } from "./buildPlanFromProject.ts";

function stem(originalFileName: string, slot: string, more: Partial<StemAssignment> = {}): StemAssignment {
	return assignStem(`/stems/${originalFileName}`, {
		id: originalFileName,
		originalFileName,
		assignedStemSlot: slot,
		detectedRole: slot,
		songName: "Night Drive",
		...more,
	});
}

const kick = stem("Kick.wav", "Drums");

/** 200 s at 120 BPM with one drum stem, unless it says otherwise. */
function song(values: Partial<SongModel> = {}): SongModel {
	return createSongModel({
		id: "song1",
		name: "Night Drive",
		bpm: 120,
		bpmSource: "user",
		durationSeconds: 200,
		key: "Am",
		stemAssignments: [kick],
		...values,
	});
}

function project(songs: SongModel[], values: ProjectModelInput = {}): ProjectModel {
	return createProjectModel({
		id: "tour",
		name: "Tour",
		setlist: { id: "setlist", name: "Setlist", songs, order: [] },
		templateRoutingConfig: createDefaultTemplateRoutingConfig(),
		...values,
	});
}

/** The plan of one song with these stems: where they go, and what is said of them by code. */
function planStems(stemAssignments: StemAssignment[], values: ProjectModelInput = {}) {
	const plan = buildPlanFromProject(project([song({ stemAssignments })], values));
	const tracks = plan.stemPlacements.map(
		({ originalFileName, targetGroupName, targetTrackName }) =>
			`${originalFileName} → ${targetGroupName}/${targetTrackName}`,
	);
	const issues = [...plan.warnings, ...plan.blockers].filter(({ entityType }) => entityType === "stem_file");
	return { plan, tracks, issues, codes: issues.map(({ code }) => code) };
}

test("nothing speaks against a folder of stems, and its songs keep the order of the setlist", () => {
	const imported = importSongs({
		"/Show/1 - Weiße Nächte/Kick.wav": 200,
		"/Show/1 - Weiße Nächte/Bläser.wav": 200,
		"/Show/2 - Tom & Jerry_120bpm_Am/Drums.wav": 181,
		"/Show/2 - Tom & Jerry_120bpm_Am/Klick.wav": 181,
	});
	const encore = createSetlistSong({ name: "Zugabe", durationSeconds: 0.1, bpm: 60, isEmptySlot: true });
	const songs = [encore, ...imported.reverse()];
	const settings = createProjectSettings();
	const plan = buildPlanFromProject(
		buildProjectModel({ id: "tour", name: "Tour", settings, routingConfig: null, songs }),
	);
	expect(plan.blockers).toEqual([]);
	expect(plan.songs.map(({ songName }) => songName)).toEqual(["Zugabe", "Tom & Jerry", "Weiße Nächte"]);
	expect(plan.stemPlacements.map(({ clipName }) => clipName)).toEqual(["Drums", "Kick", "Bläser"]);
});

test("songs follow each other in play order with their real length, sections at their own beat", () => {
	const songs = [
		song({ id: "c", name: "C", bpm: 119, durationSeconds: 201 }),
		song({ id: "b", name: "B", bpm: null, durationSeconds: 0 }),
		song({
			id: "a",
			name: "A",
			sections: [
				{ name: "Chorus 2", startSeconds: 40, endSeconds: 60, confidence: 1 },
				{
					id: "end",
					name: "Outro",
					localStartBeat: 360,
					localEndBeat: 400,
					startSeconds: 0,
					endSeconds: 0,
					confidence: 1,
				},
			],
		}),
	];
	const setlist = { id: "", name: "", songs, order: ["a", "gone"] };
	const plan = buildPlanFromProject(project([], { setlist }));

	expect(plan.songs.map((row) => [row.songName, row.absoluteStartBeat, row.absoluteEndBeat])).toEqual([
		["A", 1, 400],
		["C", 401, 799],
		["B", 800, 927],
	]);
	expect(plan.markers.slice(0, 5).map(({ name, beat }) => `${beat} ${name}`)).toEqual([
		"1 A",
		"400 STOP",
		"81 Chorus 2",
		"361 Outro",
		"401 C",
	]);
	expect(plan.tempoEvents).toMatchObject([
		{ bpm: 120, absoluteBeat: 1, source: "user", confidence: "medium" },
		{ bpm: 119, absoluteBeat: 401 },
		{ bpm: 120, absoluteBeat: 800, source: "fallback", confidence: "low" },
	]);
	expect(plan.sectionClipPlans).toMatchObject([
		{ id: "scp_a_80", absoluteStartBeat: 81, absoluteEndBeat: 121, colorRole: "red" },
		{ id: "scp_a_end", absoluteStartBeat: 361, absoluteEndBeat: 401 },
	]);
	expect(plan.blockers).toEqual([]);
});

test("the plan of a project as the page sends it", () => {
	const plan = buildPlanFromProject(project([song()], { templateRoutingConfig: null }));
	expect(plan.warnings.map(({ code }) => code)).toEqual([
		"build_missing_template_config",
		"build_template_manifest_missing",
		"manifest_missing",
		"template_routing_warning",
		"template_routing_warning",
	]);
	expect(plan).toMatchObject({
		ok: true,
		targetAlsName: "Tour.als",
		blockers: [],
		requiresConfirmation: false,
		estimatedRisk: "medium",
		summary: { songs: 1, stems: 1, markers: 2, automations: 3, warnings: 5, blockers: 0 },
		schemaValidation: { status: "ok" },
		executionMode: "template_copy_only",
		buildExecutionPlan: { summary: { totalCommands: 3, clipCommands: 1, markerCommands: 2, planned: 3 } },
	});
});

test("the same project gives the same plan", () => {
	const tour = project([song()]);
	const withoutStamps = () =>
		JSON.stringify(buildPlanFromProject(tour), (key, value) =>
			["id", "buildId", "createdAt", "generatedAt"].includes(key) ? undefined : value,
		);
	expect(withoutStamps()).toBe(withoutStamps());
});

test("stems take the lanes of their group as the build does, and technical ones their tracks", () => {
	const { tracks, codes } = planStems([
		stem("Main FX.wav", "Keys"),
		stem("Pad.wav", "Instrumental", { muted: true }),
		stem("Guitar.wav", "Guitars"),
		stem("Guide.wav", "Guide Vocals"),
		stem("Click.wav", "Click"),
		stem("Piano.wav", "Theremin"),
	]);
	expect(tracks).toEqual([
		"Guitar.wav → INSTRUMENTAL/Inst 1",
		"Guide.wav → TECH/12 CUE",
		"Click.wav → TECH/11 CLICK",
		"Piano.wav → INSTRUMENTAL/Inst 2",
		"Main FX.wav → INSTRUMENTAL/Inst 3",
		"Pad.wav → INSTRUMENTAL/Inst 4",
	]);
	expect(codes).toEqual([]);
});

test("every stem that will be missing in the set is named", () => {
	const { plan, issues } = planStems([
		stem("Noise.wav", "Misc"),
		stem("Loop.m4a", "Drums"),
		...["1", "2", "3", "4", "5", "6"].map((name) => stem(`${name}.wav`, "Drums")),
	]);
	const missing = issues.filter(({ code }) => code !== "duplicate_slot");
	expect(missing.map(({ entityId, message }) => [entityId, message])).toEqual([
		["6.wav", 'Lane Overflow in Night Drive: DRUMS benötigt mehr als 5 Lanes. Ohne Lane: "6.wav".'],
		["Noise.wav", 'Stem "Noise.wav" fehlt im Set, weil die Rolle nicht erkannt wurde.'],
		["Loop.m4a", 'Stem "Loop.m4a" ist M4A.'],
	]);
	expect(plan.blockers).toEqual([]);
});

test.each([
	["My  Song", "Backing Vocals", "bv.WAV", "01_My_Song/BackingVocals.wav"],
	["AC/DC", "Drums", "Take 3", "01_AC_DC/Drums.wav"],
	["../../..", "../../Drums", "a.wav", "01_.._.._/_.._Drums.wav"],
	["..\\..", "Drums", "a./../../x", "01_.._/Drums._x"],
])("a stem of %j in the slot %j stays in its song's folder", (name, slot, fileName, path) => {
	const stemAssignments = [stem(fileName, slot)];
	const { stemPlacements } = buildPlanFromProject(project([song({ name, stemAssignments })]));
	expect(stemPlacements.map(({ targetFilePath }) => targetFilePath)).toEqual([
		`Samples/Imported/Stems/${path}`,
	]);
});

describe("a stem without a place in the set", () => {
	const routing = createDefaultTemplateRoutingConfig();
	const withoutMisc = {
		...routing,
		stemSlotRouting: routing.stemSlotRouting.filter(({ stemSlot }) => !["Misc", "Master"].includes(stemSlot)),
	};
	const withoutInstrumental = {
		...routing,
		stemGroups: routing.stemGroups.map((group) => ({ ...group, enabled: group.name === "DRUMS" })),
	};
	const ownTemplate = { templatePath: "/tour.als", templateName: null };

	test.each<[string, StemAssignment, ProjectModelInput, string[]]>([
		["ignored", stem("a.wav", "Drums", { userOverrides: { status: "Ignorieren" } }), {}, ["ignored_file"]],
		["unreadable", stem("a.wav", "Drums", { readable: false }), {}, ["excluded_unreadable_file"]],
		[
			"unreadable but required",
			stem("a.wav", "Drums", { readable: false }),
			{ validationSettings: { requiredStemSlots: ["Drums"] } },
			["stem_file_unreadable"],
		],
		[
			"unrouted",
			stem("a.wav", "Theremin"),
			{ templateRoutingConfig: withoutMisc },
			["stem_slot_routing_missing"],
		],
		[
			"unrouted but optional",
			stem("a.wav", "Master"),
			{ templateRoutingConfig: withoutMisc },
			["optional_slot_unrouted"],
		],
		[
			"unrouted on the default template",
			stem("a.wav", "Misc"),
			{ templateRoutingConfig: withoutMisc },
			["misc_unrouted_review_required"],
		],
		[
			"unrouted on another template",
			stem("a.wav", "Misc"),
			{ templateRoutingConfig: withoutMisc, templateSettings: ownTemplate },
			["stem_slot_routing_missing"],
		],
		[
			"of a disabled group",
			stem("a.wav", "Keys"),
			{ templateRoutingConfig: withoutInstrumental },
			["stem_slot_group_disabled"],
		],
	])("is %s", (_, lostStem, values, expected) => {
		const { tracks, codes } = planStems([kick, lostStem], values);
		expect(tracks).toEqual(["Kick.wav → DRUMS/Drums 1"]);
		expect(codes).toEqual(expected);
	});
});

test.each<[string, ProjectModel, string, string]>([
	["a nameless project", project([song()], { name: " " }), "build_no_project", "Projekt"],
	["no songs", project([]), "build_no_songs", "Tour"],
	["a nameless song", project([song({ name: "" })]), "empty_song_name", "Song #1"],
	[
		"a stem without a song",
		project([song({ stemAssignments: [{ ...kick, songName: null }] })]),
		"stem_without_song",
		"Kick.wav",
	],
	[
		"only unreadable stems",
		project([song({ stemAssignments: [{ ...kick, readable: false }] })]),
		"build_no_buildable_items",
		"Tour",
	],
	[
		"an imported stem without a route",
		{ ...project([song()]), importResult: { stems: [createStemModel({ assignedStemSlot: "Zither" })] } },
		"template_routing_blocker",
		"Tour",
	],
])("%s stops the export with a name and a remedy", (_, stopped, code, entityName) => {
	const { blockers, requiresConfirmation } = buildPlanFromProject(stopped);
	expect(blockers[0]).toMatchObject({ code, entityName });
	expect(blockers.filter((blocker) => !blocker.entityName || !blocker.suggestion)).toEqual([]);
	expect(requiresConfirmation).toBe(true);
});

test("songs without stems make a show of locators, click and cues", () => {
	const { warnings, blockers } = buildPlanFromProject(project([song({ stemAssignments: [] })]));
	expect(warnings.at(-1)?.code).toBe("build_skeleton_only");
	expect(blockers).toEqual([]);
});

test("the stem validation stops the export as its settings say", () => {
	const report = {
		status: "blocker",
		summary: { songsChecked: 1, stemsChecked: 2 },
		issues: [],
		hardBlockersCount: 0,
		reviewRequiredCount: 3,
		infosCount: 0,
		blockers: ["zu kurz"],
		warnings: [],
		settingsSnapshot: project([]).validationSettings,
	};
	const codes = (values: object, validationSettings: object) =>
		buildPlanFromProject(
			project([song()], { stemValidationReport: { ...report, ...values }, validationSettings }),
		).blockers.map(({ message }) => message);
	const tolerant = { buildBlockedByValidationBlockers: false };
	expect(codes({}, {})).toEqual(["Stem Validation enthält 1 Blocker."]);
	expect(codes({}, tolerant)).toEqual([]);
	expect(codes({ hardBlockersCount: 2 }, tolerant)).toEqual(["Stem Validation enthält 2 Hard Blocker."]);
	expect(codes({}, { ...tolerant, buildBlockedByReviewRequired: true })).toEqual([
		"Stem Validation enthält 3 Review-Required Einträge.",
	]);
});

test("a failure is a plan with one blocker that tells it", () => {
	const broken = { ...project([song()]), templateSettings: null };
	// @ts-expect-error: a project file from elsewhere
	const plan = buildPlanFromProject(broken);
	expect(plan).toMatchObject({ ok: false, projectId: "tour", requiresConfirmation: true, songs: [] });
	expect(plan.blockers).toMatchObject([{ code: "build_plan_internal_error", entityName: "Tour" }]);
});

test("automation goes where its type or, for other types, its write mode says", () => {
	const routing = createDefaultTemplateRoutingConfig();
	const entry = {
		enabled: true,
		writeMode: "manual",
		resetAtSongEnd: false,
		riskLevel: "medium",
		status: "",
	};
	const automationConfig = [
		{ ...entry, type: "master_tempo", writeMode: "template" },
		{ ...entry, type: "auto_tune", writeMode: "remote_script_patch" },
		{ ...entry, type: "lights", writeMode: "maxforlive_patch" },
		{ ...entry, type: "smoke" },
		{ ...entry, type: "loop_guide", enabled: false },
	];
	const automationIntents = ["template", "unsupported"].map((writeMode) =>
		createAutomationIntent({ id: writeMode, targetTrack: "Vox", targetParameter: "Retune", writeMode }),
	);
	const { automationPlans } = buildPlanFromProject(
		project([song({ automationIntents })], { templateRoutingConfig: { ...routing, automationConfig } }),
	);
	const planned = Object.entries(automationPlans).flatMap(([bucket, automations]) =>
		automations.map(({ id, status }) => `${bucket}: ${id} ${status}`),
	);
	expect(planned).toEqual([
		"tempoAutomation: auto_tempo_song1 planned",
		"deviceAutomation: auto_auto_tune_song1 manual_required",
		"deviceAutomation: auto_lights_song1 pending_remote",
		"deviceAutomation: template template_reference",
		"unsupportedAutomation: auto_smoke_song1 manual_required",
		"unsupportedAutomation: unsupported unsupported",
	]);
});
