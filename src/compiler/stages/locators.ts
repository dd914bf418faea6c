/*
 * Rewrites a set's locators, time signatures and starting tempo from the show's plans. The request
 * is checked first; then a locator found in the reference set serves as the pattern for each
 * planned one. Locator edits, timing edits and the id counter share one allocator and one unedited
 * text, and are applied together. Old content is counted from that same text, so the report can
 * state what was replaced.
 */
import { createIdAllocator, nextPointeeIdEdits } from "../../live-set/ids.ts";
import { countTag } from "../../live-set/tagBlocks.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import type { TimelinePlan } from "../../planning/setlistTimeline.ts";
import { BOOT_TIME } from "../../writers/automationEnvelopes.ts";
import { locatorEdits } from "../../writers/locatorWriter.ts";
import {
	type GeneratedLocator,
	locatorsFromPlan,
	rewriteLocatorXmlFromDonor,
} from "../arrangementLocators.ts";
import { timingEdits } from "../automation/automationEdits.ts";
import { planMeterAutomation } from "../automation/meterAutomation.ts";
import type { CompileReport } from "../compileReport.ts";
import type { StageInput, StageRefusal, StageResult } from "../compileStage.ts";
import { inspectReferenceVisiblePlacement } from "../referencePlacement.ts";
import { findGateFailures } from "../stageGate.ts";

/** Puts the show's locators on the ruler and gives the set its time signatures and its first tempo. */
export function compileLocators(input: StageInput): StageResult {
	const { set, reference, show } = input;
	const { timelinePlan, locatorPlan, meterPlan, tempoPlan } = show;
	// Nothing below runs for a refused request, so such a result has no side files either.
	const refusal = checkRequest(input);
	if (refusal) return refusal;

	const placement = inspectReferenceVisiblePlacement(reference);
	// Built this early so that the placement report also goes out when the locator container is
	// not found.
	const sideFiles = { "reference-visible-placement-report.json": placement };
	const allocId = createIdAllocator(set.xml);
	const locators = locatorsFromPlan(locatorPlan);
	// Each row is written into a copy of the donor locator's text with ids from the shared
	// allocator.
	const newLocators = locatorEdits(
		set.xml,
		locators.map((row) => rewriteLocatorXmlFromDonor(placement.locator.donorLocatorXml, row, allocId)),
	);
	// No edits at all is read as a set without a place for locators, and the stage stops before
	// any timing is planned.
	if (newLocators.length === 0) return { failureCode: "failed_locator_container_missing", sideFiles };

	const { tempoPolicy, projectDefaultBpm, songBpms } = tempoPlan;
	const meter = planMeterAutomation(timelinePlan, meterPlan);
	// One event at boot time only. With a policy of "per_song_bpm" the later tempos are reported
	// as deferred instead of being written here.
	const tempo = [{ time: BOOT_TIME, value: projectDefaultBpm }];
	const newTiming = timingEdits(set, { tempo, meter: meter.events }, allocId);
	// An edit with empty text is a pure deletion. Cutting the same ranges out of the unedited text
	// gives back the old envelopes, in which the report counts the removed EnumEvent and
	// FloatEvent elements.
	const oldTiming = newTiming.filter(({ text }) => !text).map(({ start, end }) => set.xml.slice(start, end));
	const hasSongTempos = tempoPolicy === "per_song_bpm";
	// All edits hold positions in the unedited text, so they are applied in a single call. The
	// next free id is read after locators and timing have drawn theirs; read earlier, the counter
	// could fall behind ids in use.
	return {
		xml: applyEdits(set.xml, [
			...newLocators,
			...newTiming,
			...nextPointeeIdEdits(set.xml, allocId.peekNext()),
		]),
		report: {
			...describeLocators(locators, timelinePlan),
			removedReferenceLocatorCount: countTag(set.xml, "Locator"),

			timeSignaturePolicy: meterPlan.timeSignaturePolicy,
			removedReferenceTimeSignatureCount: countTag(oldTiming.join(""), "EnumEvent"),
			insertedProjectTimeSignatureCount: meter.insertedEventCount,
			meterWriteStatus: meter.insertedEventCount > 0 ? "written_experimental" : "skipped_low_confidence",
			skippedLowConfidenceMeterChanges: meter.skippedSongs.map(({ songId, sourceMeter, confidence }) => {
				return { songId, meter: sourceMeter, confidence };
			}),

			tempoPolicy,
			projectDefaultBpm,
			songBpms,
			removedReferenceTempoAutomationEventCount: countTag(oldTiming.join(""), "FloatEvent"),
			tempoWriteStatus: hasSongTempos ? "deferred_per_song_tempo" : "written_initial_tempo",
			tempoAutomationDeferred: hasSongTempos,
		},
		sideFiles,
	};
}

/**
 * Returns undefined when the stage may go on. The timeline is tested before the gate, so a request
 * that fails both is reported as a low-confidence timeline.
 */
function checkRequest(input: StageInput): StageRefusal | undefined {
	const { show, options, manualVerify } = input;
	// Only an explicit true lets a timeline with fallback durations pass.
	if (show.timelinePlan.fixedDurationFallbackUsed && options.allowFallbackTimeline !== true) {
		return {
			failureCode: "failed_low_confidence_timeline",
			report: { timelineFallbackUsed: true, fallbackReason: "timeline_plan_has_fallback" },
		};
	}
	if (findGateFailures("locators", input).length === 0) return undefined;
	return {
		failureCode: "failed_structure_not_verified",
		report: {
			verifiedByAbleton: manualVerify?.verifiedByAbleton === true,
			manualVerifyRequired: true,
			allowUnverifiedLocatorWrite: options.allowUnverifiedLocatorWrite === true,
		},
	};
}

/**
 * Counts the locators by type and lists the titles of songs that have no section locator. Songs
 * without a title are left out of that list, as there is nothing to show for them.
 */
function describeLocators(locators: GeneratedLocator[], timeline: TimelinePlan): Partial<CompileReport> {
	const ofType = (type: GeneratedLocator["type"]) => locators.filter((locator) => locator.type === type);
	const sections = ofType("section");
	const songsWithSections = new Set(sections.map(({ songId }) => songId));
	// Can be true here only if the options allowed a fallback timeline, since checkRequest refuses
	// it otherwise.
	const isFallback = timeline.fixedDurationFallbackUsed;
	return {
		locatorWriteStatus: "written_experimental",
		insertedLocatorCount: locators.length,
		generatedLocators: locators,
		songStartLocatorCount: ofType("song_start").length,
		stopLocatorCount: ofType("stop").length,
		sectionLocatorCount: sections.length,
		songsWithoutReliableSections: timeline.songs.flatMap(({ songId, title }) =>
			title && !songsWithSections.has(songId) ? [title] : [],
		),
		timelineFallbackUsed: isFallback,
		fallbackReason: isFallback ? "timeline_fallback_low_confidence" : null,
	};
}
