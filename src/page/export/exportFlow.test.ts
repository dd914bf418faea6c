import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ExportProgressEvent } from "../../build/exportProgress.ts";
import { createBuildPlan } from "../../build-plan/buildPlan.ts";
import { createBlocker } from "../../build-plan/planIssues.ts";
import { tell } from "../../core/messages.ts";
import type { ExportResult } from "../../main/bridge.ts";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { gigLoom } from "../bridge.ts";
import { IDLE_EXPORT, state, update } from "../store.ts";
import { t } from "../texts/texts.ts";
import { startExport } from "./exportFlow.ts";

const built: ExportResult = {
	projectPath: "/Shows/Tour",
	targetAlsPath: "/Shows/Tour/Tour.als",
	hasAls: true,
	buildMode: "experimental_als_write",
	buildStatus: "generated_with_real_als",
	blockers: [],
	warnings: [],
};

let result: ExportResult;
let requests: string[];
let tellProgress: (event: ExportProgressEvent) => void;

beforeEach(() => {
	requests = [];
	gigLoom.onExportProgress = (listener) => {
		tellProgress = listener;
		return () => requests.push("unsubscribe");
	};
	gigLoom.saveProject = async ({ projectPath: path }) => {
		requests.push("save");
		return { ok: true, path, othersWorkAt: null };
	};
	gigLoom.generateBuildPlan = async () => createBuildPlan();
	gigLoom.generateProjectFolder = async ({ outputRoot }) => {
		requests.push(`build in ${outputRoot}`);
		return result;
	};
	const song = createSetlistSong({ name: "Opener", bpm: 120, durationSeconds: 200 });
	const project = { ...state.project, path: "/Shows/Tour" };
	update({ songs: [song], analysisMode: "manual", phase: "ready", project, export: IDLE_EXPORT });
});

afterEach(() => vi.useRealTimers());

test("the project is saved before it is built, and what its set lacks is listed once, what concerns a whole song first", async () => {
	const missing = tell("source_missing", { song: "Opener", file: "Kick.wav" });
	const unknown = tell("tempo_unknown", { song: "Opener" });
	result = { ...built, blockers: [], warnings: [unknown, missing, missing] };
	await startExport();
	expect(requests).toEqual(["save", "build in /Shows/Tour", "unsubscribe"]);
	expect(state.export).toMatchObject({
		status: "done",
		result: { projectPath: "/Shows/Tour", alsPath: "/Shows/Tour/Tour.als" },
		missingStems: 1,
		notes: [
			"Song “Opener”: The tempo is not known; click and bars run at 120 BPM. Enter the tempo in the song. If it has none, any value will do, with “Generate click track” switched off.",
			"Song “Opener”: Source file is missing: Kick.wav",
		],
	});
});

test("what may be an older mix is named after the export, too", async () => {
	const stems = ["/Home/Drums.wav", "/New/Drums.wav"].map((path, index) => {
		return { id: path, fileName: "Drums.wav", path, role: "Drums", isAdded: index > 0 };
	});
	update({ songs: state.songs.map((song) => ({ ...song, stems })) });
	result = built;
	await startExport();
	expect(state.export.notes).toEqual([expect.stringContaining("“Drums.wav” may be of an older mix")]);
});

test.each<[string, Partial<ExportResult>, string]>([
	[
		"stopped half-way",
		{ buildStatus: "failed", blockers: [tell("template_not_found")] },
		"The template file was not found.",
	],
	["had no template", { buildStatus: "assisted_only", targetAlsPath: null }, "Unknown error."],
])("an export that %s is a failure, whatever set lies in the project", async (_, outcome, error) => {
	result = { ...built, ...outcome };
	await startExport();
	expect(state.export).toMatchObject({ status: "error", error, result: null });
});

test("a project that cannot be saved is not built, and the user learns why", async () => {
	const error = "There is no project folder any more.";
	gigLoom.saveProject = async () => ({ ok: false, reason: "no_folder", error });
	await startExport();
	expect(state.export).toMatchObject({ status: "error", error: t("export.notSaved"), notes: [error] });
	expect(requests).toEqual(["unsubscribe"]);
});

test("an export that the disk stops says so in the user's words", async () => {
	gigLoom.generateProjectFolder = async () => {
		throw new Error("ENOSPC: no space left on device, write");
	};
	await startExport();
	expect(state.export.error).toBe(
		"There is no room left on the disk. (ENOSPC: no space left on device, write)",
	);
});

test("a plan that cannot be built says what to do, and where", async () => {
	const blocker = createBlocker("stem_slot_routing_missing", "Kein Routing für StemSlot Misc.");
	gigLoom.generateBuildPlan = async () =>
		createBuildPlan({ blockers: [{ ...blocker, entityName: "Pad.wav", details: { song: "Opener" } }] });
	await startExport();
	expect(state.export.error).toBe(
		"Build blocked: Song “Opener”: The routing has no place for “Pad.wav”. Choose another role in the song.",
	);
	expect(requests).toEqual(["save", "unsubscribe"]);
});

test("the bar waits for the build, creeps on while it works and never goes back", async () => {
	vi.useFakeTimers();
	const shown: number[] = [];
	gigLoom.generateProjectFolder = async () => {
		const events = [
			{ stage: "prepare", percent: 1, nextPercent: 4 },
			{ stage: "audio_clips", percent: 34, nextPercent: 57 },
			{ stage: "audio_clips", percent: 34, nextPercent: 57 },
		];
		for (const event of events) {
			await vi.advanceTimersByTimeAsync(60_000);
			shown.push(state.export.percent);
			tellProgress(event);
			shown.push(state.export.percent);
		}
		return built;
	};
	await startExport();
	const [waiting = 0, , preparing = 0, , placing = 0, after] = shown;
	expect(waiting).toBeLessThan(1);
	expect(preparing).toBeLessThan(4);
	expect(placing).toBeGreaterThan(50);
	expect(placing).toBeLessThan(57);
	expect(after).toBe(placing);
});
