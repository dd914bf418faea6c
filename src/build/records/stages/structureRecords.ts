import type { CompileReport } from "../../../compiler/compileReport.ts";
import type { ReferenceCompileResult } from "../../../compiler/referenceSessionCompiler.ts";
import { nowIso } from "../../../core/ids.ts";
import { countProfileTracks } from "../../../live-set/goldPlaybackProfile.ts";
import { inspectFinalAlsIntegrity } from "../../../live-set/setIntegrity.ts";
import { analyzePlaybackReferenceAls } from "../../../templates/referenceSetReader.ts";
import { readBuildChoices } from "../../set/buildModes.ts";
import type { StagedBuild } from "../../set/buildStage.ts";
import { getFileIdentity, type SoundcheckScan, scanForbiddenDevicesInAls } from "../setScans.ts";
import { check, type StageCheck } from "./acceptanceMatrix.ts";
import type { StageRecords } from "./stageRecords.ts";

/** The tracks of the reference set; another one may have more. */
const LEAST_TRACKS = {
	groupTrackCount: countProfileTracks("group"),
	audioTrackCount: countProfileTracks("audio"),
	midiTrackCount: countProfileTracks("midi"),
};

const DEVICE_LEFT = "failed_forbidden_device_present";
const TRACKS_MISSING = "failed_reference_structure_missing";

export function describeStructure(
	{ report, analysis: reference }: ReferenceCompileResult,
	soundcheck: SoundcheckScan | null,
	build: StagedBuild,
): StageRecords {
	const structure = { ...describeTracks(report, build), ...describeSoundcheck(report, soundcheck) };
	return {
		files: {
			"reference-session-analysis.json": reference,
			...(build.project.buildSettings.referenceAlsPath && {
				"reference-playback-profile.json":
					reference.status === "ok" ? analyzePlaybackReferenceAls(build.referenceAlsPath) : null,
			}),
			"structure-clean-report.json": structure,
			"reference-session-compile-report.json": report,
		},
		checks: [
			check("referenceAlsExists", true, reference.status === "ok", "failed_reference_als_missing"),
			...checkTrackCounts(structure, TRACKS_MISSING),
			check("remainingDeviceCount", 0, structure.remainingDeviceCount, DEVICE_LEFT),
			check("finalAlsForbiddenDeviceCount", 0, structure.finalAlsForbiddenDeviceCount, DEVICE_LEFT),
		],
		summary: { generatedGroupTrackCount: report.generatedGroupTrackCount },
	};
}

export function checkTrackCounts(
	counts: Readonly<Record<keyof typeof LEAST_TRACKS, number>>,
	failureCode: string,
): StageCheck[] {
	const ids = ["groupTrackCount", "audioTrackCount", "midiTrackCount"] as const;
	return ids.map((id) => {
		return check(id, LEAST_TRACKS[id], counts[id], failureCode, counts[id] >= LEAST_TRACKS[id]);
	});
}

function describeTracks(report: CompileReport, build: StagedBuild) {
	const { workingAlsPath, projectAlsPath, referenceAlsPath, defaultAlsPath, sets } = build;
	const { mode } = readBuildChoices(build.project.buildSettings);
	const integrity = inspectFinalAlsIntegrity({ finalAlsPath: workingAlsPath, defaultAlsPath, sets });
	const devices = scanForbiddenDevicesInAls(workingAlsPath, sets);
	return {
		stage: "structure_clean",
		requestedBuildMode: mode.name,
		referenceAlsPath,
		referenceTrackCount: report.referenceTrackCount,
		generatedTrackCount: report.generatedTrackCount,
		groupTrackCount: report.generatedGroupTrackCount,
		audioTrackCount: report.generatedAudioTrackCount,
		midiTrackCount: report.generatedMidiTrackCount,
		removedAudioClipCount: report.removedExampleAudioClipCount,
		removedMidiClipCount: report.removedExampleMidiClipCount,
		removedLocatorCount: report.removedExampleLocatorCount,
		removedAutomationEventCount: report.removedExampleAutomationEventCount,
		removedTempoAutomationCount: report.removedReferenceTempoAutomationEventCount,
		removedTimeSignatureEventCount: report.removedReferenceTimeSignatureCount,
		removedDeviceCount: report.removedDeviceCount,
		remainingDeviceCount: report.remainingDeviceCount,
		forbiddenDeviceCount: report.remainingDeviceCount,
		remainingDeviceTags: report.remainingDeviceTags ?? {},
		tracksWithRemainingDevices: report.tracksWithRemainingDevices ?? [],
		// The stage leaves no automation of the reference set.
		staleAutomationCount: 0,
		staleTempoAutomationCount: 0,
		staleTimeSignatureEventCount: 0,
		defaultStarterTracksPresent: integrity.defaultStarterTracksPresent,
		gigLoomPrefixTrackCount: integrity.gigLoomPrefixTrackCount,
		finalFileEqualsDefault: integrity.finalFileEqualsDefault,
		missingRequiredGoldTracks: integrity.missingRequiredGoldTracks,
		blockers: devices.finalAlsForbiddenDeviceCount > 0 ? [DEVICE_LEFT] : [],
		warnings: [],
		referenceVisibleEditBasis: report.referenceVisibleEditBasis,
		...getFileIdentity(workingAlsPath),
		finalAlsPath: projectAlsPath,
		...build.reference,
		reportGeneratedAt: nowIso(),
		...devices,
	};
}

function describeSoundcheck(report: CompileReport, soundcheck: SoundcheckScan | null) {
	if (!soundcheck) return {};
	const { removedSoundcheckGroup, removedSoundcheckTrackCount, soundcheckGroupPresent } = report;
	return { ...soundcheck, removedSoundcheckGroup, removedSoundcheckTrackCount, soundcheckGroupPresent };
}
