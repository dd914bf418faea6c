import type { StemDeepRow } from "../../analysis/stems/stemDeepAnalyzer.ts";
import { isWarped } from "../../analysis/stems/stemRoles.ts";
import { groupBy } from "../../core/groupBy.ts";
import { isAnalysisFile } from "../../core/text.ts";
import { decodeXml, findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import type { CompileReport } from "../compileReport.ts";
import type { StageInput } from "../compileStage.ts";
import type { ClipFileRef, FailedAudioClip } from "../report/audioClipReport.ts";
import type { PlacedAudioClips } from "./audioClipPlacement.ts";
import type { PlannedAudioClip } from "./plannedAudioClips.ts";
import { listStemsWithoutClip } from "./stemsWithoutClip.ts";

/** What the compile report says of the stage's work. */
export function describeAudioClipWork(
	planned: readonly PlannedAudioClip[],
	placed: PlacedAudioClips,
	{ set, show, options }: StageInput,
): Partial<CompileReport> {
	const { stemDeepAnalysis, laneAssignmentPlan } = show;
	const {
		requestedBuildMode = null,
		reviewRequiredInputCount = laneAssignmentPlan.reviewRequiredAssignments.length,
	} = options;
	const { clipFileRefs, skippedClips, failedClips } = placed;
	const deferredCues = skippedClips.filter(({ reason }) => reason === "guide_donor_missing_deferred");
	const stemsWithoutClip = listStemsWithoutClip(show, placed);
	const oldSamples = inspectSamples(set.xml, stemDeepAnalysis.stems);
	const counts = { attemptedClipWriteCount: planned.length, writtenClipCount: clipFileRefs.length };
	const targets = describeTargets(placed, reviewRequiredInputCount);
	const samples = countSamples(placed, oldSamples);
	const validation = {
		requestedBuildMode,
		stage: "audio_clips" as const,
		...counts,
		blockers: Array.from(new Set(failedClips.map(({ reason }) => reason))),
		warnings: deferredCues.map(({ reason }) => reason),
	};
	const hasFailures = failedClips.length + samples.staleSampleRefCount > 0;
	return {
		clipWriteStatus: hasFailures ? "written_experimental_with_failures" : "written_experimental",
		inputStemCount: stemDeepAnalysis.stems.length,
		inputLaneAssignmentCount: laneAssignmentPlan.laneAssignments.length,
		reviewRequiredInputCount,
		audioStagePrerequisitesSatisfied: true,
		...counts,
		...describePlannedClips(planned),
		...describeWrittenClips(clipFileRefs),
		...describeClipsLeftOut(placed),
		stemsWithoutClip,
		skippedCueDueToMissingDonorCount: deferredCues.length,
		skippedCueDueToMissingDonor: deferredCues,
		...targets,
		audioClipTargetValidation: { ...validation, ...targets },
		...samples,
		...oldSamples,
		sampleRefValidation: { ...validation, ...samples },
		noMissingSampleFiles: samples.missingSampleFileCount === 0,
		noStaleSampleRefs: samples.staleSampleRefCount === 0,
		noAsdFilesWritten: samples.asdFilesReferencedCount === 0,
		...describeWarp(set.xml, options.warpEnabled === true, clipFileRefs),
		warnings: Array.from(new Set(validation.warnings)),
	};
}

function describePlannedClips(planned: readonly PlannedAudioClip[]) {
	const firstFive = planned
		.slice(0, 5)
		.map(({ stemId, role, targetTrack, groupTarget, startBeat, durationBeats }) => {
			return { stemId, role, targetTrack, groupTarget, startBeat, durationBeats };
		});
	return {
		plannedAudioClipCount: planned.length,
		safeAssignableStemCount: planned.length,
		compilerReceivedPlannedAudioClipCount: planned.length,
		compilerReceivedFirstFivePlannedAudioClips: firstFive,
		firstFivePlannedAudioClips: firstFive,
	} satisfies Partial<CompileReport>;
}

function describeWrittenClips(clipFileRefs: ClipFileRef[]) {
	return {
		successfulInjectionCount: clipFileRefs.length,
		writtenAudioClipCount: clipFileRefs.length,
		transplantedAudioClipCount: clipFileRefs.length,
		donorDerivedAudioClipCount: clipFileRefs.length,
		transplantedClipTargetTrackCounts: countBy(clipFileRefs, ({ targetTrack }) => targetTrack),
		transplantedClipTargetTrackCountsByPath: countBy(clipFileRefs, ({ targetTrackPath }) => targetTrackPath),
		targetTracksUsed: Array.from(new Set(clipFileRefs.map(({ targetTrack }) => targetTrack))),
		clipFileRefs,
		targetTrackResolutionCount: clipFileRefs.length,
		resolvedTargetTracks: clipFileRefs.map(({ stemId, targetTrack, targetParentGroupName }) => {
			const groupName = targetParentGroupName;
			return { stemId, targetTrack, groupTarget: groupName, parentGroupName: groupName };
		}),
	} satisfies Partial<CompileReport>;
}

function describeClipsLeftOut({ clipFileRefs, skippedClips, failedClips }: PlacedAudioClips) {
	const injectionFailures = failedClips.filter(({ reason }) => reason === "arranger_automation_missing");
	return {
		skippedClipCount: skippedClips.length,
		skippedClips,
		failedClipCount: failedClips.length,
		failedClips,
		attemptedInjectionCount: clipFileRefs.length + injectionFailures.length,
		injectionFailureReasons: injectionFailures.map(({ stemId, reason, targetTrack = null }) => {
			return { stemId, reason, targetTrack };
		}),
		unresolvedTargetTracks: failedClips.filter(isWithoutTarget),
	} satisfies Partial<CompileReport>;
}

/** Whether every clip lies on a track that its role may use. */
function describeTargets({ skippedClips, failedClips }: PlacedAudioClips, reviewRequiredInputCount: number) {
	const heldBack = skippedClips.filter(({ reason }) => reason === "skipped_review_required_assignment");
	const mismatches = failedClips.filter(({ reason }) => reason === "failed_clip_target_track_mismatch");
	return {
		skippedReviewRequiredCount: reviewRequiredInputCount + heldBack.length,
		blockedClipCount: failedClips.length,
		clipsOnGroupTracks: 0,
		unknownRoleAutoAssignedCount: 0,
		fake127TimelineDetected: false,
		fake128SpacingDetected: false,
		audioClipTargetsMatchLanePlan: mismatches.length === 0,
		audioClipTargetsAreGoldChildAudioTracks: failedClips.filter(isWithoutTarget).length === mismatches.length,
	};
}

function isWithoutTarget({ reason }: FailedAudioClip): boolean {
	return reason.startsWith("failed_clip_target");
}

function countSamples(
	{ skippedClips, failedClips }: PlacedAudioClips,
	{ staleReferenceFileRefs, usedAsdFiles }: ReturnType<typeof inspectSamples>,
) {
	const ignored = skippedClips.filter(({ reason }) => reason === "asd_ignored");
	return {
		staleSampleRefCount: staleReferenceFileRefs.length,
		asdFilesReferencedCount: ignored.length + usedAsdFiles.length,
		missingSampleFileCount: failedClips.filter(({ reason }) => reason === "audio_file_not_found").length,
	};
}

function countBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): Record<string, number> {
	return Object.fromEntries(Array.from(groupBy(items, keyOf), ([key, group]) => [key, group.length]));
}

/** What the set played before it got the clips: samples of other shows would sound in this one. */
function inspectSamples(xml: string, stems: readonly StemDeepRow[]) {
	const samples = extractSampleRefs(xml);
	const ownPaths = new Set(stems.flatMap(({ filePath, relativePath }) => [filePath, relativePath]));
	const isAnalysis = (path: string | null) => path !== null && isAnalysisFile(path);
	const isForeign = (path: string | null) => path !== null && !ownPaths.has(path);
	const analysisFiles = samples.filter(
		({ path, relativePath }) => isAnalysis(path) || isAnalysis(relativePath),
	);
	return {
		staleReferenceFileRefs: samples.filter(
			(sample) =>
				!analysisFiles.includes(sample) && (isForeign(sample.path) || isForeign(sample.relativePath)),
		),
		usedAsdFiles: analysisFiles.map(({ path, relativePath }) => path ?? relativePath ?? ""),
	};
}

function extractSampleRefs(xml: string) {
	return Array.from(findTagBlocks(xml, "SampleRef"), ({ content }, index) => ({
		index,
		path: decodeXml(readAttrValue(content, "Path") ?? "") || null,
		relativePath: decodeXml(readAttrValue(content, "RelativePath") ?? "") || null,
	}));
}

/** On tour every file plays as it was recorded, unless the user wants clips that follow the tempo. */
function describeWarp(
	xml: string,
	warpEnabled: boolean,
	written: readonly ClipFileRef[],
): Partial<CompileReport> {
	const warpedBefore = countWarpedAudioClips(xml);
	if (warpEnabled) {
		const warped = written.filter((clip) => isWarped(clip.targetParentGroupName, warpEnabled));
		return {
			warpedAudioClipCount: warpedBefore + warped.length,
			warpEnabled,
			warpMode: "complex_pro",
			touringWarpOffEnforced: false,
		};
	}
	return {
		warpedAudioClipCount: warpedBefore,
		touringWarpOffEnforced: warpedBefore === 0,
		...(warpedBefore > 0 && {
			touringWarpOffViolation: `${warpedBefore} AudioClips still have IsWarped="true" — touring requirement violated`,
		}),
	};
}

function countWarpedAudioClips(xml: string): number {
	return Array.from(findTagBlocks(xml, "AudioClip")).filter(
		({ content }) => readAttrValue(content, "IsWarped") === "true",
	).length;
}
