import { nowIso } from "../core/ids.ts";
import { hashString, isAnalysisFile } from "../core/text.ts";
import type { TemplateContract } from "../templates/templateContract.ts";
import type { BuildPlan, StemPlacement } from "./buildPlan.ts";
import type { PlanMarker } from "./planSongs.ts";

/** A build plan as steps that a set writer can carry out one by one. */
export interface BuildExecutionPlan {
	id: string;
	generatedAt: string;
	executionMode: ExecutionMode;
	writeStatus: WriteStatus;
	commands: ExecutionCommand[];
	summary: Record<string, number>;
}

export type ExecutionMode = "template_copy_only" | "m4l_remote_write_planned";
export type WriteStatus = "m4l_remote_write_planned" | "pending_m4l_verify";

export type ExecutionCommand = TrackCommand | ClipCommand | LocatorCommand;

interface Command {
	id: string;
	songId: string | null;
	/** The stem's file name. */
	sourceFile: string | null;
	targetTrack: string;
	targetTimeBeat: number | null;
	/** Beats. */
	duration: number | null;
	parameters: Record<string, string | null>;
	/** "planned" or "pending_experimental_write" until a writer says more. */
	status: string;
	risk: string;
	reason: string;
}

export interface TrackCommand extends Command {
	type: "create_group_track" | "create_technical_track" | "create_audio_track";
}

export interface ClipCommand extends Command {
	type: "place_audio_clip";
	stemFileId: string;
	trackName: string;
	clipName: string;
	/** The build fills it in once the stem is copied. */
	filePath: string | null;
	/** Below the project folder. */
	relativePath: string | null;
	startBeat: number;
}

export interface LocatorCommand extends Command {
	type: "create_locator";
}

const TECHNICAL_TARGETS = new Set(["CLICK", "CUE", "LTC", "GUIDE", "TECHNICAL TRACKS", "LISTEN BUS"]);

/** The statuses that the summary counts, by the name of their count. */
const COUNTED_STATUSES = {
	planned: "planned",
	writeAttempted: "write_attempted",
	skipped: "skipped",
	skippedMissingTarget: "skipped_missing_target",
	skippedUnsupported: "skipped_unsupported",
	writtenExperimental: "written_experimental",
	failed: "failed",
	unsupported: "unsupported",
	manualRequired: "manual_required",
	pendingM4LVerify: "pending_m4l_verify",
	verifiedReal: "verified_real",
};

export function createBuildExecutionPlan(
	{ stemPlacements, markers }: Pick<BuildPlan, "stemPlacements" | "markers">,
	{
		templateStructureMode,
		writerCreatedTargets,
	}: Pick<TemplateContract, "templateStructureMode" | "writerCreatedTargets">,
	{ executionMode, writeStatus }: Pick<BuildExecutionPlan, "executionMode" | "writeStatus">,
): BuildExecutionPlan {
	const missingTracks = templateStructureMode === "simple_base_template" ? writerCreatedTargets : [];
	const commands = [
		...missingTracks.map(createTrack),
		...stemPlacements.filter(({ originalFileName }) => !isAnalysisFile(originalFileName)).map(placeClip),
		...markers.map(createLocator),
	];
	return {
		id: `execution_plan_${Date.now()}`,
		generatedAt: nowIso(),
		executionMode,
		writeStatus,
		commands,
		summary: countCommands(commands),
	};
}

function createTrack(target: string): TrackCommand {
	const isGroup = target === "STEM GROUPS";
	const type = TECHNICAL_TARGETS.has(target) ? "create_technical_track" : "create_audio_track";
	return {
		id: `cmd_${isGroup ? "group" : "track"}_${hashString(target).slice(0, 6)}`,
		type: isGroup ? "create_group_track" : type,
		songId: null,
		sourceFile: null,
		targetTrack: target,
		targetTimeBeat: null,
		duration: null,
		parameters: {},
		status: "pending_experimental_write",
		risk: "experimental",
		reason: `Simple base template: ${isGroup ? "group targets" : "target"} planned_by_als_writer.`,
	};
}

function placeClip(placement: StemPlacement): ClipCommand {
	const { stemFileId, targetTrackName, absoluteStartBeat, absoluteEndBeat } = placement;
	return {
		id: `cmd_clip_${stemFileId}`,
		type: "place_audio_clip",
		songId: placement.songId,
		sourceFile: placement.originalFileName,
		stemFileId,
		targetTrack: targetTrackName,
		trackName: targetTrackName,
		clipName: placement.clipName,
		filePath: null,
		relativePath: placement.targetFilePath,
		startBeat: absoluteStartBeat,
		targetTimeBeat: absoluteStartBeat,
		duration: absoluteEndBeat - absoluteStartBeat + 1,
		parameters: { stemSlot: placement.assignedStemSlot, output: placement.targetOutput },
		status: "planned",
		risk: placement.riskLevel,
		reason: "Execution planned from BuildPlan placement.",
	};
}

function createLocator({ songId, absoluteBeat, name }: PlanMarker): LocatorCommand {
	return {
		id: `cmd_marker_${songId}_${absoluteBeat}`,
		type: "create_locator",
		songId,
		sourceFile: null,
		targetTrack: "Arrangement",
		targetTimeBeat: absoluteBeat,
		duration: null,
		parameters: { name },
		status: "planned",
		risk: "low",
		reason: "Execution planned from BuildPlan markers.",
	};
}

function countCommands(commands: readonly ExecutionCommand[]): Record<string, number> {
	const count = (field: "type" | "status", value: string) =>
		commands.filter((command) => command[field] === value).length;
	return {
		totalCommands: commands.length,
		clipCommands: count("type", "place_audio_clip"),
		markerCommands: count("type", "create_locator"),
		...Object.fromEntries(
			Object.entries(COUNTED_STATUSES).map(([name, status]) => [name, count("status", status)]),
		),
	};
}
