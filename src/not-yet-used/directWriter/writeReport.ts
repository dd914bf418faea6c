import type { AlsWriteReportInput } from "../../build/records/setWriteReport.ts";
import { countProfileTracks, GOLD_PLAYBACK_PROFILE_ID } from "../../live-set/goldPlaybackProfile.ts";
import { readNextPointeeId } from "../../live-set/ids.ts";
import { DIRECT_WRITER_PREFIX, type FinalAlsIntegrity } from "../../live-set/setIntegrity.ts";
import { countTag } from "../../live-set/tagBlocks.ts";
import { parseTrackId, plainName, type TrackType } from "../../live-set/tracks.ts";
import { countCommands, type PreparedRun } from "./preparedRun.ts";
import type { SetCommand } from "./setCommands.ts";
import { type CommandOutcome, type EditedSet, isWrittenOutcome } from "./setEdits.ts";
import { discoverMainTracksBlock } from "./setInspection.ts";
import type { AlsStructureValidation } from "./structureCheck.ts";

export interface FinishedRun {
	run: PreparedRun;
	edited: EditedSet;
	validation: AlsStructureValidation;
	/** There are changes, they have passed all checks, and the set has them. */
	isWritten: boolean;
	backupPath: string | null;
	integrity: FinalAlsIntegrity;
	writtenSet: { ok: boolean; reason: string };
}

/** The tracks by which one knows that the stage "one_group" has worked. */
const ONE_GROUP = ["BACKINGTRACKS + VI", "Inst 1"];

/** What is known before anything is written. */
export function describeRun(run: PreparedRun): AlsWriteReportInput {
	const { options, set, hashBefore, isGold, commands, clipPlan, templates, groupTemplate, reference } = run;
	const namesOf = (wanted: TrackType) => set.tracks.filter(({ type }) => type === wanted).map(plainName);
	const { block, ...discovery } = discoverMainTracksBlock(set.xml);
	const { referenceAlsPath } = options;
	return {
		buildStrategy: "direct_als_xml_writer",
		hashBefore,
		operationsPlanned: commands.length,
		buildOperationsCount: commands.length,
		goldOperationsCount: isGold ? commands.length : 0,
		groupCreateOperationsCount: countCommands(run, "create_group_track"),
		clipOperationsCount: countCommands(run, "place_audio_clip"),
		buildOperations: commands.map(describeCommand),
		writerExpected: true,
		writerInvoked: true,
		writerAttemptedTrackNames: commands.flatMap(({ name }) => name || []),
		profile: isGold ? GOLD_PLAYBACK_PROFILE_ID : null,
		profileRequested: options.playbackProfileId,
		profileUsedInRealAppPath: isGold,
		legacyFlatWriterUsed: !isGold,
		referenceAlsPath,
		referenceAlsPathResolved: referenceAlsPath,
		referenceAlsPathExists: reference.exists,
		timelineMode: clipPlan?.timelineMode,
		songTimeline: clipPlan?.songTimeline,
		laneAssignments: clipPlan?.laneAssignments,
		overflowAssignments: clipPlan?.overflowAssignments,
		audioTrackTemplateDiscoveryStatus: templates.AudioTrack ? "ok" : "failed",
		audioTrackTemplateCandidates: namesOf("AudioTrack"),
		selectedAudioTrackTemplateName: templates.AudioTrack && plainName(templates.AudioTrack),
		midiTrackTemplateDiscoveryStatus: templates.MidiTrack ? "found" : "failed",
		midiTrackTemplateCandidates: namesOf("MidiTrack"),
		selectedMidiTrackTemplateName: templates.MidiTrack && plainName(templates.MidiTrack),
		groupTrackTemplateDiscoveryStatus: groupTemplate ? "found_in_reference" : "unavailable",
		selectedGroupTrackTemplateName: groupTemplate?.selectedName,
		groupTrackTemplateSourceAlsPath: groupTemplate?.sourcePath,
		tracksBlockDiscovery: {
			...discovery,
			mainTracksBlockSelected: block !== null,
			mainTracksBlockLength: block?.content.length ?? null,
		},
	};
}

function describeCommand(command: SetCommand) {
	const { type, targetTrack = null, name = targetTrack, trackName = targetTrack } = command;
	const { clipName = null, filePath = null, relativePath = null, startBeat = null } = command;
	return { type, name, trackName, clipName, filePath, relativePath, startBeat };
}

/** The report of a run that has nothing to make new tracks from. */
export function describeMissingTemplate(run: PreparedRun): AlsWriteReportInput {
	const { isGold, hashBefore, reference, templates } = run;
	const stopped = { hashAfter: hashBefore, rollbackStatus: "no_rollback_needed" };
	if (!templates.AudioTrack) {
		const message = "Kein AudioTrack-Template zum Klonen gefunden.";
		return {
			...stopped,
			status: isGold ? "failed_audio_track_template_discovery_bug" : "unsupported",
			writerFailureCode: isGold ? "failed_writer_stopped_before_xml_write" : "audio_track_template_missing",
			warnings: [{ code: "als_write_unsupported_operation", message }],
			blockers: isGold ? ["gold_writer_audio_track_template_missing"] : [],
			errors: ["AudioTrack template not found in ALS XML."],
		};
	}
	const hasGroups = reference.groupTrackCount > 0;
	const code = hasGroups
		? "failed_reference_grouptrack_extraction_bug"
		: "failed_group_track_template_unavailable";
	const message = hasGroups
		? "Referenz enthält GroupTracks, aber Extraktion schlug fehl."
		: "Kein echtes GroupTrack-Template in Default/Referenz gefunden.";
	return {
		...stopped,
		status: code,
		writerFailureCode: code,
		warnings: [{ code: "group_template_unavailable", message }],
		blockers: [code],
		errors: ["GroupTrack template unavailable for safe gold write."],
	};
}

/** What became of a run that got as far as its commands. */
export function describeWrite(finished: FinishedRun): AlsWriteReportInput {
	const { run, edited, validation, isWritten, backupPath, integrity, writtenSet } = finished;
	const { outcomes, newTracks, clipFileRefs, newIds, nextId } = edited;
	const withStatus = (...statuses: string[]) => outcomes.filter(({ status }) => statuses.includes(status));
	const writtenOperations = outcomes.filter(isWrittenOutcome);
	const failedOps = withStatus("failed");
	const unsupportedOps = withStatus("unsupported", "planned_not_written", "skipped_missing_target");
	const verdict = judge(finished);
	const isComplete = verdict.status === "written_structure_only";
	const written = (isAny: boolean, otherwise: string) => (isAny ? "written_experimental" : otherwise);

	const namesOf = (type: TrackType) => newTracks.filter((track) => track.type === type).map(plainName);
	const writtenTrackNames = newTracks.map(plainName);
	const groupsWritten = namesOf("GroupTrack");
	const removedNames = run.removedTracks.map(plainName);
	const removedStarters = removedNames.filter((name) => !name.startsWith(DIRECT_WRITER_PREFIX));
	const isFullStage = run.stage !== "one_group";
	const required = [...integrity.goldRequiredTracksPresent, ...integrity.missingRequiredGoldTracks].filter(
		(name) => isFullStage || ONE_GROUP.includes(name),
	);
	const lastTrack = newTracks.at(-1);
	const model = lastTrack && run.templates[lastTrack.type];
	return {
		...verdict,
		backupPath,
		buildStrategy: describeStrategy(finished),
		hashAfter: integrity.finalFileHash,
		defaultHash: integrity.defaultHash,
		finalFileEqualsDefault: integrity.finalFileEqualsDefault,

		operationsWritten: writtenOperations.length,
		operationsFailed: failedOps.length,
		writtenOperations,
		unsupportedOps,
		failedOps,
		operationsByType: countBy(outcomes, "type"),
		operationsByStatus: countBy(outcomes, "status"),

		visibleStructureWritten: isWritten,
		structureWriteStatus: written(isWritten, "unsupported"),
		trackWriteStatus: written(newTracks.length > 0, "unsupported"),
		groupWriteStatus: written(groupsWritten.length > 0, "unsupported"),
		writeMode: run.isGold ? "clone_reference_group_and_track_templates" : "clone_existing_audio_track",
		writtenTrackNames,
		groupsWritten,
		audioTracksWritten: namesOf("AudioTrack"),
		midiTracksWritten: namesOf("MidiTrack"),
		finalWrittenTrackNames: isComplete ? writtenTrackNames : [],
		writtenClipNames: isComplete ? clipFileRefs.map(({ clipName }) => clipName) : [],
		missingRequiredProfileTracks: integrity.missingRequiredGoldTracks.filter((name) =>
			required.includes(name),
		),
		projectAfterWriteXmlExists: isWritten,
		projectAfterWriteContainsGold: required.every((name) =>
			integrity.goldRequiredTracksPresent.includes(name),
		),
		defaultStarterTracksRemoved: isWritten && removedStarters.length > 0,
		removedDefaultStarterTracks: isWritten ? removedStarters : [],
		legacyGigLoomPrefixTracksRemoved: isWritten && removedNames.length > removedStarters.length,
		gigLoomPrefixTrackCount: integrity.gigLoomPrefixTrackCount,
		groupTrackCount: integrity.groupTrackCount,

		clipFileRefs,
		audioClipCountBefore: countTag(run.set.xml, "AudioClip"),
		audioClipCountAfter: integrity.audioClipCount,
		clipWriteStatus: countCommands(run, "place_audio_clip")
			? written(clipFileRefs.length > 0, "planned_not_written")
			: "not_attempted",
		targetTrackFound: clipFileRefs.length > 0,
		locatorWriteStatus: countCommands(run, "create_locator") ? "planned_not_written" : "not_attempted",
		automationWriteStatus: "planned_not_written",

		...validation,
		structuralValidationStatus: validation.ok ? "ok" : "failed",
		duplicateIdDetails: validation.duplicateListIds,
		abletonOpenError: nameOpenError(validation),
		insertPositionMode: "before_first_return_track",
		idRewriteMode: "pointee_id_rewrite",
		renamedFields: newTracks.length > 0 ? ["EffectiveName", "UserName"] : [],
		nextPointeeIdBefore: readNextPointeeId(run.set.xml),
		nextPointeeIdAfter: nextId,
		allocatedPointeeIds: newIds,
		sourceCloneTrackName: model && plainName(model),
		sourceTrackRootId: model && parseTrackId(model.xml, model.type),
		clonedTrackRootId: lastTrack?.id,
		rollbackAvailable: backupPath !== null,
		rollbackStatus: "no_rollback_needed",
		rollbackReason: !validation.ok ? "structural_validation_failed" : null,
		warnings: [
			{
				code: "als_write_pending_verify",
				message: "Offline ALS Write ist experimental und muss per Ableton/M4L verifiziert werden.",
			},
			...(writtenSet.ok
				? []
				: [
						{
							code: "als_write_unsupported_operation",
							message: `Roundtrip validation warning: ${writtenSet.reason}`,
						},
					]),
		],
	};
}

/** The first fault that applies names the run. */
function judge(finished: FinishedRun): { status: string; writerFailureCode: string | null } {
	const { run, validation, isWritten, integrity, writtenSet } = finished;
	const { isGold, stage, commands } = run;
	const isFullGold = isGold && stage !== "one_group";
	const lacksGroups = isFullGold && integrity.groupTrackCount < countProfileTracks("group");
	const createsGroups = countCommands(run, "create_group_track") > 0;
	const hasWork = commands.length > 0;
	const faults: [applies: boolean, status: string, code: string | null][] = [
		[!validation.ok, "failed_invalid_als", "failed_writer_stopped_before_xml_write"],
		[!writtenSet.ok, "failed", null],
		[hasWork && !isWritten, "failed_writer_not_applied", "writer_not_invoked"],
		[lacksGroups && !createsGroups, "failed_writer_not_applied", "gold_operations_missing"],
		[lacksGroups, "failed_wrong_build_profile", null],
		[isGold && integrity.gigLoomPrefixTrackCount > 0, "failed_wrong_build_profile", null],
	];
	const fault = faults.find(([applies]) => applies);
	if (fault) return { status: fault[1], writerFailureCode: fault[2] };
	return { status: hasWork ? "written_structure_only" : "copy_only", writerFailureCode: null };
}

function describeStrategy({ run, isWritten }: FinishedRun): string {
	if (isWritten) return "direct_als_xml_writer";
	return run.commands.length > 0 ? "m4l_live_api_builder" : "copy_only";
}

function nameOpenError(validation: AlsStructureValidation): string | null {
	if (validation.ok) return null;
	if (validation.invalidTrackOrder.length > 0) return "normal_track_after_return_track";
	return validation.invalidGroupParents.length > 0
		? "invalid_group_parent_reference"
		: "non_unique_pointee_ids";
}

function countBy(outcomes: readonly CommandOutcome[], member: "type" | "status"): Record<string, number> {
	const counts: Record<string, number> = {};
	for (const outcome of outcomes) counts[outcome[member]] = (counts[outcome[member]] ?? 0) + 1;
	return counts;
}
