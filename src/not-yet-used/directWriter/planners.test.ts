import { expect, onTestFinished, test, vi } from "vitest";
import { logger } from "../../core/logger.ts";
import { createSongModel } from "../../core/project/songModel.ts";
import {
	buildAutomationIntents,
	buildSongMarkers,
	buildTempoEvents,
	createAbletonLauncher,
	dedupeMarkers,
	validateAutomationIntents,
} from "./earlyBuilders.ts";
import { createPatchPlan } from "./patchPlan.ts";
import { buildProjectDirtyState, createRebuildPlan } from "./rebuildPlan.ts";

/** Songs of 16 beats, named by their ids. */
const songs = (ids: string) =>
	Array.from(ids, (id) => createSongModel({ id, name: id.toUpperCase(), lengthBeats: 16 }));

test.each([
	["nothing changes", "abc", "abc", [], "low", "ready", []],
	["two songs change places", "abc", "bac", ["b 2→1 17→1", "a 1→2 1→17"], "medium", "planned", ["required"]],
	["the first song goes", "abc", "bc", ["b 2→1 17→1", "c 3→2 33→17"], "medium", "planned", ["required"]],
	["the last song goes", "abc", "ab", [], "low", "planned", ["required"]],
	["a song comes", "a", "ab", ["b null→2 null→17"], "medium", "planned", ["required"]],
	["many songs move", "abcdef", "xabcdef", 7, "high", "planned", ["required", "high_risk"]],
])("the rebuild plan when %s", (_what, before, after, rows, riskLevel, status, issues) => {
	const plan = createRebuildPlan(songs(before), songs(after), { remoteReal: true });
	const moved = plan.affectedSongs.map(
		({ songId, oldOrder, newOrder, oldStartBeat, newStartBeat }) =>
			`${songId} ${oldOrder}→${newOrder} ${oldStartBeat}→${newStartBeat}`,
	);
	expect(typeof rows === "number" ? moved.length : moved).toEqual(rows);
	expect(plan).toMatchObject({ riskLevel, status });
	const codes = plan.issues.map(({ code }) => code.replace("rebuild_", ""));
	expect(codes.filter((code) => code === "required" || code === "high_risk")).toEqual(issues);
});

test("a project needs a rebuild until the next build, whatever changes after", () => {
	const moved = buildProjectDirtyState({}, { reasonCodes: ["setlist_order_changed"], requiresPatch: false });
	const renamed = { reasonCodes: ["song_metadata_changed"], requiresRebuild: false, requiresPatch: false };
	expect(buildProjectDirtyState({ maintenance: { dirtyState: moved } }, renamed)).toMatchObject({
		isDirty: true,
		dirtySince: moved.dirtySince,
		requiresRebuild: true,
		requiresPatch: false,
		changedAreas: ["setlist_order", "markers", "tempo", "automation_config", "song_metadata"],
	});
});

const able = { supported: "partial" };
test.each([
	["nothing changes", "ab", true, {}, 0, "manual_required", []],
	[
		"there is no link to Live",
		"ba",
		false,
		{},
		6,
		"pending_remote",
		["canSetTransport", "canCreateMarkers", "canVerifyTracks"],
	],
	[
		"the link cannot verify",
		"ba",
		true,
		{ canSetTransport: able, canCreateMarkers: able },
		6,
		"manual_required",
		["canVerifyTracks"],
	],
	[
		"the link can do all",
		"ba",
		true,
		{ canSetTransport: able, canCreateMarkers: able, canVerifyTracks: able },
		6,
		"possible",
		[],
	],
])("the patch plan when %s", (_what, after, remoteReal, capabilities, count, status, missingCapabilities) => {
	const rebuildPlan = createRebuildPlan(songs("ab"), songs(after));
	const plan = createPatchPlan(rebuildPlan, { remoteReal, capabilities });
	expect(plan.patchOperations).toHaveLength(count);
	expect(plan).toMatchObject({ status, missingCapabilities });
});

const [song = createSongModel()] = songs("a");
const markers = buildSongMarkers([{ ...song, absoluteStartBeat: 1, absoluteEndBeat: 16 }]);
test.each([
	[
		"markers",
		markers,
		[
			{ name: "A", absoluteBeat: 1 },
			{ name: "STOP", absoluteBeat: 16, localBeat: 16 },
		],
	],
	["markers without their doubles", dedupeMarkers([...markers, ...markers]), markers],
	["automation", validateAutomationIntents(buildAutomationIntents(song)), [{ valid: true }]],
	[
		"tempo events",
		buildTempoEvents([{ id: "a", absoluteStartBeat: 1 }]),
		[{ bpm: 120, source: "fallback", confidence: "medium" }],
	],
	[
		"a launcher of the web",
		[createAbletonLauncher().launch("Show.als")],
		[{ status: "manual_required", alsPath: "Show.als" }],
	],
])("the early builders make %s", (_what, built, expected) => {
	expect(built).toMatchObject(expected);
});

test("a launcher that finds no program to open a set with says so in the log", async () => {
	const warn = vi.spyOn(logger, "warn").mockImplementation(() => {});
	vi.stubEnv("PATH", "");
	onTestFinished(() => {
		vi.unstubAllEnvs();
		warn.mockRestore();
	});
	expect(createAbletonLauncher({ mode: "desktop" }).launch("Show.als")).toMatchObject({ status: "launched" });
	await vi.waitFor(() =>
		expect(warn).toHaveBeenCalledWith("Show.als could not be opened.", expect.any(String)),
	);
});
