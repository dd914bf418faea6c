/*
 * Builds the full report on a set's writing from the few members that a writer fills in. Three
 * layers go over each other: the defaults of nothingWritten, then what conclude derives from the
 * input, then the input itself, so a later layer wins. The capability summary is computed last,
 * from the finished report. The report's type is inferred from the defaults, which makes
 * nothingWritten the one place where a member is added, with its type and its starting value.
 */
import { nowIso } from "../../core/ids.ts";
import type { Message } from "../../core/messages.ts";
import { fillRecord, type RecordInput } from "../../core/records.ts";
import { getAlsWriteCapabilities, summarizeAlsWriteCapabilities } from "./alsWriteCapabilities.ts";

/** What a build did to the project's set. Null means: not known. */
export type AlsWriteReport = ReturnType<typeof nothingWritten>;

/** No writer can say of itself that its set is good: that is up to Live. */
export type AlsWriteReportInput = RecordInput<
	Omit<
		AlsWriteReport,
		"id" | "generatedAt" | "capabilitySummary" | "productionReady" | "experimental" | "verifiedByAbleton"
	>
>;

export function createAlsWriteReport(input: AlsWriteReportInput = {}): AlsWriteReport {
	// Derived values go over the defaults first; the input follows in a step of its own, so that a
	// writer's explicit value beats a derived one.
	const defaults = fillRecord<AlsWriteReport>(nothingWritten(), conclude(input));
	const report = fillRecord<AlsWriteReport>(defaults, input);
	// The summary has to wait until here because the input may bring its own capability snapshot.
	// It replaces the one from nothingWritten, which sums up an empty list, and the input type
	// does not let a writer set it.
	return { ...report, capabilitySummary: summarizeAlsWriteCapabilities(report.capabilityMatrixSnapshot) };
}

/** What follows from other members, where the writer does not say it itself. */
function conclude(input: AlsWriteReportInput): AlsWriteReportInput {
	const { hashBefore, hashAfter } = input;
	// An explicit count wins, even 0: operationsWritten 0 beside five writtenOperations stays 0.
	// With neither given this is undefined, as nothing can be concluded.
	const operationsWritten = input.operationsWritten ?? input.writtenOperations?.length;
	// Equality needs both hashes: "a" and "a" give true, "a" and "b" false, and a missing or empty
	// one null. The counts with two names are copied in one direction: operationsPlanned 7 also
	// sets plannedOperations to 7, but plannedOperations alone leaves operationsPlanned at its
	// default of 0. The same goes for appliedOperations, which follows operationsWritten and not
	// the reverse.
	return {
		hashesEqual: hashBefore && hashAfter ? hashBefore === hashAfter : null,
		finalFileHash: hashAfter,
		operationsWritten,
		appliedOperations: operationsWritten,
		unsupportedOperations: input.unsupportedOps?.length,
		plannedOperations: input.operationsPlanned,
		skippedOperations: input.operationsSkipped,
		failedOperations: input.operationsFailed,
		duplicatePointeeIdCount: input.duplicatePointeeIds?.length,
	};
}

/**
 * The declared return type matters more than the value: a bare null would give the member the type
 * null, and no writer could then fill it. Without a type argument the member is a string or null.
 */
const unknown = <Value = string>(): Value | null => null;
/**
 * Gives a new list at every call, so reports do not share one, and fixes the item type that a bare
 * [] would not carry.
 */
const none = <Item = string>(): Item[] => [];
/**
 * A new object at every call as well, for counts by name.
 */
const counts = (): Record<string, number> => ({});

/**
 * Serves as default value and as source of the AlsWriteReport type at once. Literals widen in the
 * inferred type: status is any string, productionReady any boolean. Removing or renaming a member
 * here changes what writers may pass in.
 */
function nothingWritten() {
	// Describes a run in which no writer did anything, so a member that a writer leaves out reads
	// as not done or not known, not as a success. The id has the resolution of a millisecond; two
	// reports made within the same one share it.
	return {
		id: `als_write_${Date.now()}`,
		generatedAt: nowIso(),
		status: "skipped",
		mode: "template_copy",

		// The set before and after.
		inputAlsPath: unknown(),
		outputAlsPath: unknown(),
		backupPath: unknown(),
		hashBefore: unknown(),
		hashAfter: unknown(),
		hashesEqual: unknown<boolean>(),

		// How many commands of the plan had which outcome. Some counts have two names.
		operationsPlanned: 0,
		operationsWritten: 0,
		appliedOperations: 0,
		operationsSkipped: 0,
		operationsFailed: 0,
		unsupportedOperations: 0,
		plannedOperations: 0,
		skippedOperations: 0,
		failedOperations: 0,
		operationsByType: counts(),
		operationsByStatus: counts(),
		buildOperations: none<object>(),

		// How tracks and groups came into the set.
		buildStrategy: "copy_only",
		visibleStructureWritten: false,
		writtenTrackNames: none(),
		writtenGroupNames: none(),
		writeMode: "copy_only",
		sourceCloneTrackName: unknown(),
		trackWriteStatus: "not_attempted",
		groupWriteStatus: "not_attempted",
		renamedFields: none(),
		idRewriteMode: unknown(),
		hashAfterAttempt: unknown(),

		// The finished file, and the writer that should have made it.
		finalFileHash: unknown(),
		defaultHash: unknown(),
		finalFileEqualsDefault: unknown<boolean>(),
		writerExpected: unknown<boolean>(),
		writerInvoked: unknown<boolean>(),
		writerSkippedReason: unknown(),
		writerFailureCode: unknown(),
		writerAttemptedTrackNames: none(),
		finalWrittenTrackNames: none(),
		writtenClipNames: none(),
		clipFileRefs: none<object>(),
		duplicateClipIds: none<object>(),
		audioClipCountBefore: unknown<number>(),
		audioClipCountAfter: unknown<number>(),
		targetTrackFound: unknown<boolean>(),
		defaultStarterTracksRemoved: unknown<boolean>(),
		removedDefaultStarterTracks: none(),
		legacyGigLoomPrefixTracksRemoved: unknown<boolean>(),
		gigLoomPrefixTrackCount: unknown<number>(),
		groupTrackCount: unknown<number>(),
		clipWriteStatus: "not_attempted",
		midiWriteStatus: "not_attempted",
		automationWriteStatus: "not_attempted",

		// Whether Live will take the set.
		structuralValidationStatus: unknown(),
		duplicateListIds: none<object>(),
		duplicatePointeeIds: none<object>(),
		duplicatePointeeIdCount: 0,
		topLevelTrackIds: none<object>(),
		duplicateTopLevelTrackIds: none<object>(),
		insertPositionMode: unknown(),
		trackOrderValidationStatus: unknown(),
		invalidTrackOrder: none<object>(),
		trackOrder: none(),
		groupParentValidationStatus: unknown(),
		invalidGroupParents: none<object>(),

		// The reference set, and what the show took from it.
		profile: unknown(),
		profileRequested: unknown(),
		referenceAlsPath: unknown(),
		referenceAlsPathOriginal: unknown(),
		referenceAlsPathResolved: unknown(),
		referenceAlsPathExists: unknown<boolean>(),
		referencePathResolutionCandidates: none<object>(),
		profileUsedInRealAppPath: unknown<boolean>(),
		legacyFlatWriterUsed: unknown<boolean>(),
		structureWriteStatus: unknown(),
		timelineMode: unknown(),
		gapBeats: unknown<number>(),
		songTimeline: none<object>(),
		laneAssignments: none<object>(),
		overflowAssignments: none<object>(),
		groupsWritten: none(),
		audioTracksWritten: none(),
		midiTracksWritten: none(),
		missingRequiredProfileTracks: none(),
		midiClipWriteStatus: "planned_not_written",
		locatorWriteStatus: "planned_not_written",
		writtenLocators: none<object>(),
		automationProfileDetected: unknown<boolean>(),
		automationEnvelopeCountFromReference: unknown<number>(),
		automationEventCountFromReference: unknown<number>(),

		// Ids that the write gave out.
		duplicateIdDetails: none<object>(),
		nextPointeeIdBefore: unknown<number>(),
		nextPointeeIdAfter: unknown<number>(),
		allocatedPointeeIds: none<number>(),
		sourceTrackRootId: unknown<number>(),
		clonedTrackRootId: unknown<number>(),

		rollbackAvailable: unknown<boolean>(),
		rollbackStatus: unknown(),
		rollbackReason: unknown(),
		buildOperationsCount: unknown<number>(),
		goldOperationsCount: unknown<number>(),
		groupCreateOperationsCount: unknown<number>(),
		clipOperationsCount: unknown<number>(),

		// The search for tracks that can serve as templates of new ones.
		audioTrackTemplateDiscoveryStatus: unknown(),
		audioTrackTemplateCandidates: none(),
		selectedAudioTrackTemplateName: unknown(),
		midiTrackTemplateDiscoveryStatus: unknown(),
		midiTrackTemplateCandidates: none(),
		selectedMidiTrackTemplateName: unknown(),
		groupTrackTemplateDiscoveryStatus: unknown(),
		selectedGroupTrackTemplateName: unknown(),
		groupTrackTemplateSourceAlsPath: unknown(),
		tracksBlockDiscovery: unknown<object>(),
		projectAfterWriteXmlExists: unknown<boolean>(),
		projectAfterWriteContainsGold: unknown<boolean>(),
		templateCopyAfterWriterDetected: unknown<boolean>(),
		abletonOpenError: unknown(),

		writtenOperations: none<object>(),
		unsupportedOps: none<object>(),
		skippedOps: none<object>(),
		failedOps: none<object>(),
		capabilityMatrixSnapshot: getAlsWriteCapabilities(),
		capabilitySummary: summarizeAlsWriteCapabilities([]),
		m4lVerifyRequired: true,
		abletonOpenRequired: true,
		productionReady: false,
		warnings: none<ReportedFinding>(),
		blockers: none<ReportedFinding>(),
		errors: none<ReportedFinding>(),
		experimental: true,
		verifiedByAbleton: false,
	};
}

/**
 * Whoever reads warnings, blockers or errors has to expect three shapes: bare text, a Message
 * still to be put into words, or a code with its text.
 */
export type ReportedFinding = string | Message | { code: string; message: string };
