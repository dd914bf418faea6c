import { writeBoth } from "../../build/records/projectRecords.ts";
import type { BuildExecutionPlan } from "../../build-plan/buildExecutionPlan.ts";
import type { BuildPlan } from "../../build-plan/buildPlan.ts";
import { writeSideFiles } from "../../compiler/sideFiles.ts";
import { GOLD_PLAYBACK_PROFILE_ID } from "../../live-set/goldPlaybackProfile.ts";
import type { SetText } from "../../live-set/openSets.ts";
import { DIRECT_WRITER_PREFIX, STARTER_TRACKS } from "../../live-set/setIntegrity.ts";
import { plainName, type TrackEntry, type TrackType } from "../../live-set/tracks.ts";
import { sha256File } from "../../services/digest.ts";
import type { TemplateContract } from "../../templates/templateContract.ts";
import { TRACK_TYPES } from "./newTracks.ts";
import {
	buildDefaultTrackOperations,
	buildGoldClipOperations,
	type GoldClipPlan,
	type SetCommand,
} from "./setCommands.ts";
import {
	extractGroupTrackTemplateFromReference,
	type GroupTemplate,
	inspectReferenceAls,
} from "./setInspection.ts";

export interface DirectWriteRequest {
	alsPath: string;
	buildPlan: BuildPlan;
	templateContract: Pick<TemplateContract, "technicalTracks"> | null;
	executionPlan: DirectExecutionPlan | null;
	options: DirectWriteOptions;
}

export type DirectExecutionPlan = Partial<Omit<BuildExecutionPlan, "commands">> & {
	commands: readonly SetCommand[];
};

interface DirectWriteOptions {
	/** Without it, nothing is touched. */
	experimentalAlsWriteEnabled: boolean;
	projectPath: string;
	/** The reference layout's id; any other value makes the flat layout. */
	playbackProfileId: string | null;
	/** "one_group" writes tracks only, "clips" also what plays on them. */
	alsWriteStage: string | null;
	/** Where the form of new groups comes from. */
	referenceAlsPath: string | null;
	clipFixtureAlsPath: string | null;
	/** Only compared with the set. */
	defaultTemplatePath: string | null;
	/** Nobody has worked on the set yet, so it needs no backup. */
	isFreshCopy: boolean;
}

/** What a run is going to do, and with what. */
export interface PreparedRun {
	options: DirectWriteOptions;
	set: SetText;
	hashBefore: string;
	/** Whether it makes the reference layout rather than the flat one. */
	isGold: boolean;
	stage: string;
	commands: readonly SetCommand[];
	/** Only reported. */
	clipPlan: GoldClipPlan | null;
	removedTracks: TrackEntry[];
	templates: Partial<Record<TrackType, TrackEntry>>;
	groupTemplate: GroupTemplate | null;
	reference: ReturnType<typeof inspectReferenceAls>;
}

const CLIP_COMMANDS = ["place_audio_clip", "create_locator"];
const AUTOMATION_COMMANDS = ["set_tempo", "set_track_volume"];

export function prepareRun(
	set: SetText,
	planned: readonly SetCommand[],
	{ alsPath, buildPlan, options }: DirectWriteRequest,
): PreparedRun {
	const { projectPath, referenceAlsPath } = options;
	const isGold = options.playbackProfileId === GOLD_PLAYBACK_PROFILE_ID;
	const stage = options.alsWriteStage?.trim() || "one_group";
	const structure = isGold
		? planned.filter(({ type }) => TRACK_TYPES.has(type))
		: buildDefaultTrackOperations(buildPlan);
	const contents = isGold ? CLIP_COMMANDS : [...CLIP_COMMANDS, ...AUTOMATION_COMMANDS];
	const removedTracks = isGold ? set.tracks.filter(isOfOtherLayout) : [];
	// A starter track has the form of the set's Live, even when it does not stay.
	const models = [...set.tracks.filter((track) => !removedTracks.includes(track)), ...removedTracks];
	const findModel = (wanted: TrackType) => models.find(({ type }) => type === wanted);
	const groupTemplate = extractGroupTrackTemplateFromReference(referenceAlsPath);
	return {
		options,
		set,
		hashBefore: sha256File(alsPath),
		isGold,
		stage,
		commands: [
			...structure,
			...(stage === "clips" ? planned.filter(({ type }) => contents.includes(type)) : []),
		],
		clipPlan: isGold ? buildGoldClipOperations(projectPath, buildPlan) : null,
		removedTracks,
		templates: {
			AudioTrack: findModel("AudioTrack"),
			MidiTrack: findModel("MidiTrack"),
			GroupTrack: groupTemplate?.template,
		},
		groupTemplate,
		reference: inspectReferenceAls(referenceAlsPath),
	};
}

/** The tracks of an empty set, and those of the flat layout. */
function isOfOtherLayout(track: TrackEntry): boolean {
	const name = plainName(track);
	return STARTER_TRACKS.includes(name.replace(" ", "-")) || name.startsWith(DIRECT_WRITER_PREFIX);
}

export function countCommands({ commands }: PreparedRun, wanted: string): number {
	return commands.filter(({ type }) => type === wanted).length;
}

/** Groups of the reference layout are made from a real one, or not at all. */
export function lacksGroupTemplate(run: PreparedRun): boolean {
	return run.isGold && !run.groupTemplate && countCommands(run, "create_group_track") > 0;
}

/** Keeps for support what the run begins with. */
export function fileSources({ options, set, groupTemplate, reference }: PreparedRun): void {
	const { projectPath } = options;
	writeSideFiles(projectPath, {
		"project-before-write.xml": set.xml,
		...(groupTemplate && { "grouptrack-template-source.xml": groupTemplate.template.xml }),
	});
	writeBoth(projectPath, "reference-als-inspection.json", reference);
}
