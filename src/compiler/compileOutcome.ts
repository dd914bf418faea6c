/*
 * Closes a stage of the compile: the set's text is repaired and checked, written to the project's
 * path, and then described in the report. A failure found before writing ends the work and leaves
 * the file at that path alone. One found afterwards only marks the report, as the set is already
 * on the disk. Each step returns part of a report that is laid over the earlier ones, so the order
 * of the spreads decides which value stands.
 */
import { existsSync } from "node:fs";
import { dirname } from "node:path";
import { repairScaleInformationNames } from "../live-set/alsExternalDeviceSanitizer.ts";
import { type OpenSets, type SetText, setText } from "../live-set/openSets.ts";
import type { TrackType } from "../live-set/tracks.ts";
import { sha256File } from "../services/digest.ts";
import type { CompileFailure, CompileReport } from "./compileReport.ts";
import {
	collectGeneratedXmlValidationIssues,
	collectVisibleArrangementPlacement,
	validateGeneratedAudioClipObjectGraph,
} from "./generatedSetChecks.ts";
import { writeSideFiles } from "./sideFiles.ts";
import { collectForbiddenDeviceUsage, countElements, findSoundcheck, writeAlsFromXml } from "./structure.ts";

const AUTOMATION_EVENTS = ["FloatEvent", "EnumEvent", "BoolEvent", "TempoEvent"];

/** What the report of a written set says of the stages that did not run. */
const otherStages = {
	removedReferenceLocatorCount: 0,
	meterWriteStatus: "not_attempted",
	skippedLowConfidenceMeterChanges: [],
	tempoWriteStatus: "not_attempted",
	tempoAutomationDeferred: false,
	resetRoutingCount: 0,
	resetSendCount: 0,
	removedInvalidReferenceCount: 0,
} as const satisfies Partial<CompileReport>;

export interface SetPlaces {
	referenceAlsPath: string;
	projectAlsPath: string;
	defaultAlsPath: string | null;
	/** The title that AbleSet shows. */
	projectName: string | undefined;
	sets: OpenSets;
}

/** Checks the text that a stage made, writes it as the project's set and completes the stage's report. */
export function finishStage(xml: string, report: CompileReport, places: SetPlaces): CompileReport {
	// Only these two stages are repaired and checked before writing; the text of any other stage
	// is written as it came.
	const fillsArrangement = report.stage === "audio_clips" || report.stage === "locators";
	// The repair has to come before the check, which then fails only on scale names that the
	// repair could not mend.
	const set = setText(fillsArrangement ? repairScaleInformationNames(xml).xml : xml);
	const checked = fillsArrangement ? { ...report, ...checkArrangement(set, report) } : report;
	// This also stops for a failure that the stage itself had already reported. Such a report
	// comes back without file hashes and without the counts of the set.
	if (checked.failureCode) return checked;

	writeAlsFromXml(places.projectAlsPath, set.xml, places.projectName, places.sets);
	// Both side files get the same bytes, the text exactly as it went into the set.
	const snapshot = Buffer.from(set.xml);
	writeSideFiles(dirname(places.projectAlsPath), {
		"project-after-write.xml": snapshot,
		"generated-one-group.xml": snapshot,
	});
	// Later parts win: the defaults for stages that did not run give way to what the report says,
	// and fresh counts replace older ones. The files can be compared only now, because the hash is
	// taken from the set on the disk.
	const written = { ...otherStages, ...checked, ...describeSet(set, checked), ...compareFiles(places) };
	// A second step, since `findFailure` needs the merged counts. Its "failed" must also come
	// after the `validationStatus` from `describeSet`, which would otherwise replace it.
	return { ...written, ...findFailure(written) };
}

/** Would Live read the new clips and locators, and show them? */
function checkArrangement(set: SetText, report: CompileReport): Partial<CompileReport> {
	// The first fault found decides the failure code, scale names before numeric nodes. The
	// numbers are returned in either case, so the report shows both counts.
	const numbers = collectGeneratedXmlValidationIssues(set.xml);
	if (numbers.invalidScaleInformationNameCount > 0) {
		return { ...numbers, ...fail("failed_generated_als_scale_information_invalid") };
	}
	if (numbers.invalidNumericNodeCount > 0) {
		return { ...numbers, ...fail("failed_generated_als_numeric_node_invalid") };
	}

	const placement = collectVisibleArrangementPlacement(
		set,
		report.clipFileRefs,
		report.generatedLocators.length,
	);
	// Locators are done here; the object graph below concerns audio clips only. Locators in the
	// wrong container do not stop the writing, they only show in the report.
	if (report.stage === "locators") {
		return {
			...numbers,
			...placement,
			referenceEquivalentLocatorPlacementValid: placement.locatorsInWrongContainerCount === 0,
			transplantedLocatorWrongContainerCount: placement.locatorsInWrongContainerCount,
			transplantedLocatorCount: report.generatedLocators.length,
			donorDerivedLocatorCount: report.generatedLocators.length,
		};
	}

	// If the graph is broken, the report gets its findings but no placement counts, and nothing is
	// written.
	const graph = validateGeneratedAudioClipObjectGraph(set.tracks, report.clipFileRefs);
	if (!graph.generatedAudioClipObjectGraphValid) {
		return { ...numbers, ...graph, ...fail("failed_generated_audio_clip_object_graph_invalid") };
	}
	// Counts of clips by the path of their target track, such as "SOUNDCHECK/CLICK". With no clips
	// at all, `noSoundcheckTargetsUsed` is true.
	const clipCounts = new Map(Object.entries(report.transplantedClipTargetTrackCountsByPath));
	return {
		...numbers,
		...graph,
		...placement,
		referenceEquivalentAudioClipPlacementValid: placement.clipsInWrongContainerCount === 0,
		transplantedClipWrongContainerCount: placement.clipsInWrongContainerCount,
		noSoundcheckTargetsUsed: !Array.from(clipCounts.keys()).some((path) => path.startsWith("SOUNDCHECK/")),
		clickClipsInSoundcheckCount: clipCounts.get("SOUNDCHECK/CLICK") ?? 0,
		clickClipsInPlaybackClickGroup: clipCounts.has("11 CLICK/CLICK"),
	};
}

function describeSet({ xml, tracks }: SetText, report: CompileReport): Partial<CompileReport> {
	const countTracks = (type: TrackType) => tracks.filter((track) => track.type === type).length;
	const counts = countElements(xml, ["AudioClip", "MidiClip", "Locator", ...AUTOMATION_EVENTS]);
	// An element that the counts do not hold is reported as 0.
	const count = (element: string) => counts.get(element) ?? 0;
	const devices = collectForbiddenDeviceUsage(tracks);
	const soundcheck = findSoundcheck(tracks);
	// As soon as one device was removed, `cleanedTrackDeviceCount` is the number of all tracks:
	// three devices taken out of a set with 40 tracks give 40. `validationStatus` looks at failed
	// audio and MIDI clips together.
	return {
		generatedTrackCount: tracks.length,
		generatedGroupTrackCount: countTracks("GroupTrack"),
		generatedAudioTrackCount: countTracks("AudioTrack"),
		generatedMidiTrackCount: countTracks("MidiTrack"),
		cleanedTrackDeviceCount: report.removedDeviceCount > 0 ? tracks.length : 0,
		remainingAudioClipCount: count("AudioClip"),
		remainingMidiClipCount: count("MidiClip"),
		remainingLocatorCount: count("Locator"),
		remainingAutomationEventCount: AUTOMATION_EVENTS.reduce((sum, event) => sum + count(event), 0),
		...devices,
		forbiddenDeviceCount: devices.remainingDeviceCount,
		...soundcheck,
		soundcheckGroupPresentInFinalAls: soundcheck.soundcheckGroupPresent,
		soundcheckChildTracksPresentInFinalAls: soundcheck.soundcheckChildTracksPresent,
		repairMode: report.stage === "structure_repair" ? "minimal_devices_and_routing" : null,
		locatorTemplateSource: "reference",
		validationStatus: report.failedClipCount + report.failedMidiClipCount > 0 ? "failed" : "ok",
	};
}

function compareFiles({ projectAlsPath, referenceAlsPath, defaultAlsPath }: SetPlaces) {
	const finalFileHash = sha256File(projectAlsPath);
	// Null in the report means that there was no default set to compare with, false that it
	// differs. The reference has no such check and must exist.
	const hasDefault = defaultAlsPath !== null && existsSync(defaultAlsPath);
	return {
		finalFileHash,
		finalFileEqualsReference: finalFileHash === sha256File(referenceAlsPath),
		finalFileEqualsDefault: hasDefault ? finalFileHash === sha256File(defaultAlsPath) : null,
	};
}

/**
 * Keeps code and status together, so that a report with one of these failures cannot still say
 * "ok".
 */
function fail(failureCode: CompileFailure) {
	return { failureCode, validationStatus: "failed" as const };
}

/** What makes a written set useless. It stays on the disk, for the next build or for a look at it. */
function findFailure(report: CompileReport): Partial<CompileReport> {
	const { stage, writtenAudioClipCount, insertedLocatorCount, remainingDeviceCount, blockers = [] } = report;
	// A stage that wrote no clips cannot have lost any, so nothing is compared then. The total
	// loss is asked about first, as it has the more telling code: 12 written and none left is "not
	// persisted", 12 written and 11 visible is a mismatch.
	if (stage === "audio_clips" && writtenAudioClipCount > 0) {
		if (report.remainingAudioClipCount === 0) return fail("failed_audio_clip_not_persisted");
		if (report.visibleArrangementAudioClipCount !== writtenAudioClipCount) {
			return fail("failed_visible_arrangement_audio_clip_mismatch");
		}
	}
	if (stage === "locators" && insertedLocatorCount > 0) {
		if (report.visibleArrangementLocatorCount !== insertedLocatorCount) {
			return fail("failed_visible_arrangement_locator_mismatch");
		}
	}
	// Leftover devices are a failure only in the two structure stages. Blockers from earlier steps
	// stay, and the new one is added after them.
	if ((stage === "structure_clean" || stage === "structure_repair") && remainingDeviceCount > 0) {
		return {
			failureCode: "failed_forbidden_device_present",
			blockers: [...blockers, `forbidden devices remaining after clean: ${remainingDeviceCount}`],
		};
	}
	// Spread over the report, an empty object changes nothing.
	return {};
}
