import type { Issue } from "../core/issues.ts";
import type { StemAssignment } from "../core/project/songModel.ts";
import type { RoutingStemGroup } from "../core/project/templateRoutingRecords.ts";
import type { ValidationSettings } from "../core/project/validationSettings.ts";
import { isPlayable } from "../core/text.ts";
import {
	classifyArrangementType,
	isIgnoredStem,
	isSkeletonBuildableSong,
	isTechnicalStem,
} from "../import/songs/songArrangement.ts";
import { isNonBlockingOptionalSlot } from "../templates/templateValidator.ts";
import { createBlocker, createWarning, findIssues, type IssueRow, type IssueSubject } from "./planIssues.ts";
import type { SongRow } from "./planSongs.ts";
import type { PlannedStem, RoutingOutcome, RoutingRules } from "./stemRouting.ts";

const RECOMMENDED_SLOTS = ["Drums", "Bass", "Click", "Guide Vocals"];

/** Why a stem takes no part in the build; empty when it does. */
export function checkFile(
	{ stem, slot }: PlannedStem,
	{ targetType }: RoutingOutcome,
	{ requiredStemSlots }: ValidationSettings,
): Issue[] {
	const file = stem.originalFileName;
	const isIgnored = isIgnoredStem(stem) || targetType === "ignore";
	const isUnreadable = !isIgnored && !stem.readable;
	const isRequired =
		requiredStemSlots.includes(slot) &&
		slot !== "Misc" &&
		!isTechnicalStem(stem) &&
		stem.reviewStatus.toLowerCase() === "confirmed";
	return findIssues(
		[
			[isIgnored, createWarning, "ignored_file", `Datei "${file}" ist auf Ignore.`],
			[
				isUnreadable && isRequired,
				createBlocker,
				"stem_file_unreadable",
				`Datei nicht lesbar (Pflichtslot ${slot}): ${file}.`,
			],
			[
				isUnreadable && !isRequired,
				createWarning,
				"excluded_unreadable_file",
				`Datei nicht lesbar und vom Build ausgeschlossen: ${file}.`,
				"Datei ersetzen oder reparieren.",
			],
		],
		about(stem),
	);
}

export function checkMapping(
	{ stem, slot }: PlannedStem,
	{ songName }: SongRow,
	seenSlots: ReadonlySet<string>,
): Issue[] {
	const file = stem.originalFileName;
	return findIssues(
		[
			[
				!stem.songName?.trim(),
				createBlocker,
				"stem_without_song",
				`Stem "${file}" ohne Song.`,
				"Stem einem Song zuordnen.",
			],
			[
				slot === "",
				createBlocker,
				"stem_without_slot",
				`Stem "${file}" ohne StemSlot.`,
				"Im Song eine Rolle wählen.",
			],
			[
				seenSlots.has(slot),
				createWarning,
				"duplicate_slot",
				`Song "${songName}" hat doppelten Slot "${slot}".`,
			],
		],
		about(stem),
	);
}

/** A stem without a place stops the export, unless the show can do without it. */
export function explainMissingTarget(
	{ stem, slot }: PlannedStem,
	{ targetType }: RoutingOutcome,
	{ validationSettings, templateStructureMode }: RoutingRules,
): Issue[] {
	const file = stem.originalFileName;
	const isUnderReview =
		stem.userOverrides?.status === "Review" ||
		stem.reviewStatus === "needs_review" ||
		stem.itemKind === "review_required";
	const isMisc =
		slot === "Misc" &&
		(templateStructureMode === "simple_base_template" ||
			(isUnderReview && !validationSettings.blockBuildOnUnroutedMisc));
	const isOptional = !isMisc && isNonBlockingOptionalSlot(slot);
	const isNeeded = !isMisc && !isOptional;
	const lacksRoute = targetType === "missing";
	const lacksGroup = targetType === "group";
	const remedy = "Im Song eine andere Rolle wählen oder Template & Routing anpassen.";
	return findIssues(
		[
			[
				lacksRoute && isMisc,
				createWarning,
				"misc_unrouted_review_required",
				`Misc-Datei "${file}" bleibt Review Required ohne aktives Ziel.`,
			],
			[
				lacksGroup && isMisc,
				createWarning,
				"misc_unrouted_review_required",
				`Misc-Datei "${file}" ohne aktive Zielgruppe.`,
			],
			[
				lacksRoute && isOptional,
				createWarning,
				"optional_slot_unrouted",
				`Optionaler StemSlot "${slot}" ohne Routing übersprungen: ${file}.`,
			],
			[
				lacksGroup && isOptional,
				createWarning,
				"optional_slot_unrouted",
				`Optionaler StemSlot "${slot}" ohne aktive Zielgruppe übersprungen: ${file}.`,
			],
			[
				lacksRoute && isNeeded,
				createBlocker,
				"stem_slot_routing_missing",
				`Kein Routing für StemSlot ${slot}.`,
				remedy,
			],
			[
				lacksGroup && isNeeded,
				createBlocker,
				"stem_slot_group_disabled",
				`StemSlot ${slot} hat keine aktive Zielgruppe.`,
				remedy,
			],
			[
				targetType === "technical_track",
				createBlocker,
				"technical_track_missing",
				`StemSlot ${slot} hat keinen aktiven technischen Zieltrack.`,
				remedy,
			],
		],
		about(stem),
	);
}

/** What keeps a placed stem out of the set or makes it doubtful. */
export function checkPlayback(
	planned: PlannedStem,
	{ songName }: SongRow,
	fullGroup: RoutingStemGroup | null,
): Issue[] {
	const { stem, format, role } = planned;
	const file = stem.originalFileName;
	return findIssues(
		[
			[
				fullGroup !== null && !isLeftOut(planned),
				createWarning,
				"build_lane_overflow",
				`Lane Overflow in ${songName}: ${fullGroup?.name} benötigt mehr als ${fullGroup?.laneCount} Lanes. Ohne Lane: "${file}".`,
				"Stems zusammenmischen.",
			],
			[
				!isPlayable(format),
				createWarning,
				"lossy_playback_source",
				`Stem "${file}" ist ${format.toUpperCase()}.`,
				"Als WAV neu exportieren.",
			],
			[
				role === "misc",
				createWarning,
				"stem_without_role",
				`Stem "${file}" fehlt im Set, weil die Rolle nicht erkannt wurde.`,
				"Im Song eine Rolle wählen.",
			],
			[isUnsure(stem), createWarning, "low_confidence", `Stem "${file}" hat niedrige Confidence.`],
		],
		about(stem),
	);
}

export function checkRecommendedSlots(
	{ songId, songName, model }: SongRow,
	seenSlots: ReadonlySet<string>,
): Issue[] {
	if (classifyArrangementType(model.stemAssignments) !== "stemmed") return [];
	return findIssues(
		RECOMMENDED_SLOTS.map(
			(slot): IssueRow => [
				!seenSlots.has(slot),
				createWarning,
				"missing_recommended_stem",
				`Song "${songName}" fehlt empfohlener Slot "${slot}".`,
			],
		),
		{ entityType: "song", entityId: songId, entityName: songName },
	);
}

/** Without any stem, only songs with tempo and length make a show: locators, click and cues. */
export function checkEmptyBuild(songs: readonly SongRow[]): Issue[] {
	const hasSongs = songs.length > 0;
	const isSkeleton = hasSongs && songs.every(({ model }) => isSkeletonBuildableSong(model));
	return findIssues([
		[
			isSkeleton,
			createWarning,
			"build_skeleton_only",
			"Skeleton-Build: keine Stems — es werden nur Tempo, Locators und Click/Cue erzeugt (Audio kann später ergänzt werden).",
		],
		[
			hasSongs && !isSkeleton,
			createBlocker,
			"build_no_buildable_items",
			"Keine buildbaren Dateien vorhanden (alle ausgeschlossen, ignoriert oder unlesbar).",
			"Dateien ersetzen oder im Song wieder aktivieren.",
		],
		[
			!isSkeleton,
			createBlocker,
			"build_invalid_mapping",
			"Kein gültiges Mapping: keine baubaren Stem-Platzierungen.",
		],
	]);
}

function about({ id, originalFileName, songName }: StemAssignment): IssueSubject {
	const details = { song: songName };
	return { entityType: "stem_file", entityId: id, entityName: originalFileName, details };
}

/** Whether the set cannot play the stem, even on a free lane. */
export function isLeftOut(planned: PlannedStem): boolean {
	return planned.role === "misc" || !isPlayable(planned.format);
}

export function isUnsure({ confidence }: StemAssignment): boolean {
	return confidence === "low" || confidence === "needs_review";
}
