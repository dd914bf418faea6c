import { findCoveredMixes } from "../analysis/stems/fullMix.ts";
import { lanePriorityTier } from "../analysis/stems/lanePriority.ts";
import { countAudioStems } from "../analysis/stems/stemDeepAnalyzer.ts";
import { classifyRole, type StemRole } from "../analysis/stems/stemRoles.ts";
import type { Issue } from "../core/issues.ts";
import { safePathSegment } from "../core/pathSegment.ts";
import type { StemAssignment } from "../core/project/songModel.ts";
import type {
	RoutingStemGroup,
	RoutingTechnicalTrack,
	StemSlotRoute,
	TemplateRoutingConfig,
} from "../core/project/templateRoutingRecords.ts";
import type { ValidationSettings } from "../core/project/validationSettings.ts";
import { extOf, isPackedAudio, isPlayable, twoDigits } from "../core/text.ts";
import type { TemplateStructureMode } from "../templates/manifest/manifestVerification.ts";
import type { StemPlacement } from "./buildPlan.ts";
import type { SongRow } from "./planSongs.ts";
import {
	checkFile,
	checkMapping,
	checkPlayback,
	checkRecommendedSlots,
	explainMissingTarget,
	isLeftOut,
	isUnsure,
} from "./stemChecks.ts";

export interface RoutingRules {
	config: TemplateRoutingConfig;
	validationSettings: ValidationSettings;
	templateStructureMode: TemplateStructureMode;
}

/** Where the configuration sends a slot. Without a group and a track, the stem has no place in the set. */
export interface RoutingOutcome {
	targetType: StemSlotRoute["targetType"] | "missing";
	routing: StemSlotRoute | null;
	targetGroup: RoutingStemGroup | null;
	targetTrack: RoutingTechnicalTrack | null;
}

/** A stem with what planning needs to know of it. */
export interface PlannedStem {
	stem: StemAssignment;
	slot: string;
	/** In lower case. */
	format: string;
	role: StemRole;
}

type StemTarget = Pick<
	StemPlacement,
	| "targetGroupName"
	| "targetTrackName"
	| "targetBusTrack"
	| "targetOutput"
	| "templateRole"
	| "laneIndex"
	| "overflow"
>;

/**
 * Finds a track and a place in the project folder for every stem of a song. The lanes on which the set plays them
 * come from planning/laneAssignment.ts, which knows the songs before and after.
 */
export function placeStems(song: SongRow, rules: RoutingRules) {
	const placements: StemPlacement[] = [];
	const issues: Issue[] = [];
	const seenSlots = new Set<string>();
	const laneCounters = new Map<string, number>();
	for (const planned of inLaneOrder(song)) {
		const outcome = resolveRouting(planned.slot, rules.config);
		const exclusion = checkFile(planned, outcome, rules.validationSettings);
		if (exclusion.length > 0) {
			issues.push(...exclusion);
			continue;
		}
		issues.push(...checkMapping(planned, song, seenSlots));
		seenSlots.add(planned.slot);
		const target = chooseTarget(outcome, laneCounters);
		if (!target) {
			issues.push(...explainMissingTarget(planned, outcome, rules));
			continue;
		}
		placements.push(describePlacement(planned, song, target));
		issues.push(...checkPlayback(planned, song, target.overflow ? outcome.targetGroup : null));
	}
	return { placements, issues: [...issues, ...checkRecommendedSlots(song, seenSlots)] };
}

/** The order in which the build gives out lanes: last come stems that it leaves out of the set anyway. */
function inLaneOrder({ model }: SongRow): PlannedStem[] {
	const isOnlyStem = countAudioStems(model) === 1;
	const stems = model.stemAssignments.map((stem) => ({
		stem,
		slot: stem.assignedStemSlot ?? stem.detectedRole,
		format: formatOf(stem),
		role: classifyRole(stem, model, isOnlyStem).role,
		muted: stem.muted,
	}));
	const covered = findCoveredMixes(stems.filter((planned) => !isLeftOut(planned)));
	const rankOf = (planned: (typeof stems)[number]) => {
		if (isLeftOut(planned)) return Number.POSITIVE_INFINITY;
		const { stem, role, muted } = planned;
		return lanePriorityTier({
			fileName: stem.originalFileName,
			muted: muted ?? covered.includes(planned),
			isSpare: stem.isSpare,
			role,
		});
	};
	return stems.toSorted((a, b) => rankOf(a) - rankOf(b) || 0);
}

function formatOf({ format, originalFileName, filePath }: StemAssignment): string {
	return format?.toLowerCase() || extOf(originalFileName || filePath) || "wav";
}

export function resolveRouting(
	stemSlot: string,
	{ stemSlotRouting, stemGroups, technicalTracks }: TemplateRoutingConfig,
): RoutingOutcome {
	const routeOf = (slot: string) => stemSlotRouting.findLast((route) => route.stemSlot === slot);
	const routing = routeOf(stemSlot) ?? routeOf("Misc") ?? null;
	const targetType = routing?.targetType ?? "missing";
	return {
		targetType,
		routing,
		targetGroup:
			targetType === "group"
				? findEnabled(stemGroups, routing?.targetGroupName, routing?.fallbackGroupName)
				: null,
		targetTrack:
			targetType === "technical_track"
				? findEnabled(technicalTracks, routing?.targetTrackName, routing?.fallbackTrackName)
				: null,
	};
}

function findEnabled<Target extends { name: string; enabled: boolean }>(
	targets: readonly Target[],
	...names: (string | null | undefined)[]
): Target | null {
	const found = names.map((wanted) => targets.findLast(({ name }) => name === wanted));
	return found.find((target) => target?.enabled) ?? null;
}

function chooseTarget(
	{ routing, targetGroup, targetTrack }: RoutingOutcome,
	laneCounters: Map<string, number>,
): StemTarget | null {
	if (targetGroup) {
		const { laneIndex, laneName, overflow } = laneAllocator(targetGroup, laneCounters);
		return {
			targetGroupName: targetGroup.name,
			targetTrackName: laneName,
			targetBusTrack: targetGroup.busTrack,
			targetOutput: routing?.output || targetGroup.output,
			templateRole: "group",
			laneIndex,
			overflow,
		};
	}
	if (!targetTrack) return null;
	return {
		targetGroupName: "TECH",
		targetTrackName: targetTrack.name,
		targetBusTrack: routing?.targetBusTrack ?? null,
		targetOutput: routing?.output || targetTrack.output,
		templateRole: "technical_track",
		laneIndex: null,
		overflow: false,
	};
}

/** The next lane of a group; `counters` holds how many of them the song has taken. */
function laneAllocator({ name, laneNames, laneCount }: RoutingStemGroup, counters: Map<string, number>) {
	const laneIndex = counters.get(name) ?? 0;
	counters.set(name, laneIndex + 1);
	const laneName = laneNames[laneIndex] ?? `${name} Lane ${laneIndex + 1}`;
	return { laneIndex, laneName, overflow: laneIndex >= laneCount };
}

function describePlacement(planned: PlannedStem, song: SongRow, target: StemTarget): StemPlacement {
	const { stem, slot } = planned;
	const { songId, songName, absoluteStartBeat, absoluteEndBeat } = song;
	return {
		stemFileId: stem.id,
		originalFileName: stem.originalFileName,
		songId,
		songName,
		assignedStemSlot: slot,
		...target,
		targetLaneName: target.targetTrackName,
		targetFilePath: stemPath(planned, song),
		clipName: stem.originalFileName.replace(/\.[^./]*$/, "") || slot,
		clipStartBeat: absoluteStartBeat,
		clipEndBeat: absoluteEndBeat,
		absoluteStartBeat,
		absoluteEndBeat,
		riskLevel: getRiskLevel(planned),
		status: stem.reviewStatus,
	};
}

function stemPath({ slot, format }: PlannedStem, { order, songName }: SongRow): string {
	const folder = `${twoDigits(order)}_${songName.replace(/\s+/g, "_")}`;
	const file = `${slot.replace(/\s+/g, "")}.${isPackedAudio(format) ? "wav" : format}`;
	return `Samples/Imported/Stems/${safePathSegment(folder)}/${safePathSegment(file)}`;
}

function getRiskLevel(planned: PlannedStem): StemPlacement["riskLevel"] {
	return isUnsure(planned.stem) || !isPlayable(planned.format) ? "medium" : "safe";
}
