import type { StemDeepRow } from "../../analysis/stemDeepAnalyzer.ts";
import { groupBy } from "../../import/groupBy.ts";
import { decodeXml, findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import { isWarped } from "../../planning/roleLanes.ts";
import type { CompileReport } from "../compileReport.ts";
import type { ClipFileRef } from "../report/audioClipReport.ts";
import type { PlacedAudioClips } from "./audioClipPlacement.ts";
import type { ClipStageInput } from "./clipPlans.ts";
import { isAnalysisFile, type PlannedAudioClip } from "./plannedAudioClips.ts";
import { listStemsWithoutClip, warnOfStemsWithoutClip } from "./stemsWithoutClip.ts";

/** What the compile report says of the stage's work. */
export function describeAudioClipWork(
	planned: readonly PlannedAudioClip[],
	placed: PlacedAudioClips,
	{ set, plans, options }: ClipStageInput,
): Partial<CompileReport> {
	const {
		requestedBuildMode = null,
		reviewRequiredInputCount = plans.laneAssignmentPlan.reviewRequiredAssignments.length,
	} = options;
	const { clipFileRefs, skippedClips, failedClips } = placed;
	const skippedFor = (reason: string) => skippedClips.filter((clip) => clip.reason === reason);
	const failedFor = (reason: string) => failedClips.filter((clip) => clip.reason === reason);
	const deferredCues = skippedFor("guide_donor_missing_deferred");
	const unresolvedTargetTracks = failedClips.filter(({ reason }) => reason.startsWith("failed_clip_target"));
	const injectionFailures = failedFor("arranger_automation_missing");
	const mismatches = failedFor("failed_clip_target_track_mismatch");
	const stemsWithoutClip = listStemsWithoutClip(plans, placed);
	const oldSamples = inspectSamples(set.xml, plans.stemDeepAnalysis.stems);
	const firstFive = planned
		.slice(0, 5)
		.map(({ stemId, role, targetTrack, groupTarget, startBeat, durationBeats }) => {
			return { stemId, role, targetTrack, groupTarget, startBeat, durationBeats };
		});

	const targets = {
		attemptedClipWriteCount: planned.length,
		writtenClipCount: clipFileRefs.length,
		skippedReviewRequiredCount:
			reviewRequiredInputCount + skippedFor("skipped_review_required_assignment").length,
		blockedClipCount: failedClips.length,
		clipsOnGroupTracks: 0,
		unknownRoleAutoAssignedCount: 0,
		fake127TimelineDetected: false,
		fake128SpacingDetected: false,
		audioClipTargetsMatchLanePlan: mismatches.length === 0,
		audioClipTargetsAreGoldChildAudioTracks: unresolvedTargetTracks.length === mismatches.length,
	};
	const samples = {
		staleSampleRefCount: oldSamples.staleReferenceFileRefs.length,
		asdFilesReferencedCount: skippedFor("asd_ignored").length + oldSamples.usedAsdFiles.length,
		missingSampleFileCount: failedFor("audio_file_not_found").length,
	};
	const validation = {
		requestedBuildMode,
		stage: "audio_clips" as const,
		attemptedClipWriteCount: planned.length,
		writtenClipCount: clipFileRefs.length,
		blockers: Array.from(new Set(failedClips.map(({ reason }) => reason))),
		warnings: deferredCues.map(({ reason }) => reason),
	};
	const hasFailures = failedClips.length + samples.staleSampleRefCount > 0;
	return {
		...targets,
		...samples,
		...oldSamples,
		...describeWarp(set.xml, options.warpEnabled === true, clipFileRefs),
		clipWriteStatus: hasFailures ? "written_experimental_with_failures" : "written_experimental",
		inputStemCount: plans.stemDeepAnalysis.stems.length,
		inputLaneAssignmentCount: plans.laneAssignmentPlan.laneAssignments.length,
		reviewRequiredInputCount,
		compilerReceivedPlannedAudioClipCount: planned.length,
		compilerReceivedFirstFivePlannedAudioClips: firstFive,
		firstFivePlannedAudioClips: firstFive,
		audioStagePrerequisitesSatisfied: true,
		plannedAudioClipCount: planned.length,
		safeAssignableStemCount: planned.length,
		attemptedInjectionCount: clipFileRefs.length + injectionFailures.length,
		successfulInjectionCount: clipFileRefs.length,
		writtenAudioClipCount: clipFileRefs.length,
		transplantedAudioClipCount: clipFileRefs.length,
		donorDerivedAudioClipCount: clipFileRefs.length,
		transplantedClipTargetTrackCounts: countBy(clipFileRefs, ({ targetTrack }) => targetTrack),
		transplantedClipTargetTrackCountsByPath: countBy(clipFileRefs, ({ targetTrackPath }) => targetTrackPath),
		targetTracksUsed: Array.from(new Set(clipFileRefs.map(({ targetTrack }) => targetTrack))),
		clipFileRefs,
		stemsWithoutClip,
		skippedClipCount: skippedClips.length,
		skippedClips,
		skippedCueDueToMissingDonorCount: deferredCues.length,
		skippedCueDueToMissingDonor: deferredCues,
		failedClipCount: failedClips.length,
		failedClips,
		injectionFailureReasons: injectionFailures.map(({ stemId, reason, targetTrack = null }) => {
			return { stemId, reason, targetTrack };
		}),
		targetTrackResolutionCount: clipFileRefs.length,
		resolvedTargetTracks: clipFileRefs.map(({ stemId, targetTrack, targetParentGroupName }) => {
			const groupName = targetParentGroupName;
			return { stemId, targetTrack, groupTarget: groupName, parentGroupName: groupName };
		}),
		unresolvedTargetTracks,
		audioClipTargetValidation: { ...validation, ...targets },
		sampleRefValidation: { ...validation, ...samples },
		noMissingSampleFiles: samples.missingSampleFileCount === 0,
		noStaleSampleRefs: samples.staleSampleRefCount === 0,
		noAsdFilesWritten: samples.asdFilesReferencedCount === 0,
		warnings: [
			...new Set(deferredCues.map(({ reason }) => reason)),
			...warnOfStemsWithoutClip(stemsWithoutClip),
		],
	};
}

function countBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): Record<string, number> {
	return Object.fromEntries(Array.from(groupBy(items, keyOf), ([key, group]) => [key, group.length]));
}

/** What the set played before it got the clips: samples of other shows would sound in this one. */
function inspectSamples(xml: string, stems: readonly StemDeepRow[]) {
	const samples = Array.from(findTagBlocks(xml, "SampleRef"), ({ content }, index) => ({
		index,
		path: decodeXml(readAttrValue(content, "Path") ?? "") || null,
		relativePath: decodeXml(readAttrValue(content, "RelativePath") ?? "") || null,
	}));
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

/** On tour every file plays as it was recorded, unless the user wants clips that follow the tempo. */
function describeWarp(
	xml: string,
	warpEnabled: boolean,
	written: readonly ClipFileRef[],
): Partial<CompileReport> {
	const warpedBefore = Array.from(findTagBlocks(xml, "AudioClip")).filter(
		({ content }) => readAttrValue(content, "IsWarped") === "true",
	).length;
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
