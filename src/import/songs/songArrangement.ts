/** What the arrangement rules read of a stem, be it freshly imported or part of a project. */
export interface ArrangedStem {
	technicalRole?: string | null;
	stemCategory?: string;
	assignedStemSlot?: string | null;
	detectedRole?: string | null;
	reviewStatus?: string;
	userOverrides?: { status?: string };
}

export interface ArrangedSong {
	stemAssignments?: readonly ArrangedStem[];
	stems?: readonly ArrangedStem[];
	bpm?: number | null;
	durationSeconds?: number | null;
	lengthTime?: number | null;
}

export type ArrangementType = ReturnType<typeof classifyArrangementType>;
export type ArrangementDescription = ReturnType<typeof describeArrangement>;

export const TECHNICAL_ROLES = ["click", "cue", "ltc", "timecode", "guide", "loop_guide", "sections_cc"];
const SINGLE_FILE_TYPES = ["single_file", "fullmix", "backing_track", "instrumental_only"];
const REASONS: Partial<Record<ArrangementType, string>> = {
	playback_bundle: "buildable_plus_technical",
	single_file: "single_buildable_no_technical",
};

export function isTechnicalStem(stem: ArrangedStem): boolean {
	return TECHNICAL_ROLES.includes(technicalRole(stem)) || stem.stemCategory === "technical";
}

export function isIgnoredStem(stem: ArrangedStem): boolean {
	return (
		effectiveSlot(stem) === "Ignore" ||
		stem.userOverrides?.status === "Ignorieren" ||
		stem.reviewStatus === "ignored"
	);
}

export function partitionStems<Stem extends ArrangedStem>(stems: readonly Stem[] = []) {
	const technical = stems.filter(isTechnicalStem);
	const buildable = stems.filter((stem) => !isTechnicalStem(stem) && !isIgnoredStem(stem));
	return { technical, buildable, slots: new Set(buildable.map(effectiveSlot)) };
}

export function classifyArrangementType(stems: readonly ArrangedStem[] = []) {
	const { technical, buildable, slots } = partitionStems(stems);
	if (buildable.length === 0) return technical.length > 0 ? "technical_only" : "unknown_review";
	if (technical.length > 0) return "playback_bundle";
	if (buildable.length === 1) {
		if (slots.has("Instrumental") || slots.has("MidHighs")) return "instrumental_only";
		return slots.has("Backing Track") ? "backing_track" : "single_file";
	}
	if (slots.has("Full Mix")) return "fullmix";
	return slots.has("Backing Track") ? "backing_track" : "stemmed";
}

export function describeArrangement(stems: readonly ArrangedStem[] = []) {
	const type = classifyArrangementType(stems);
	const { technical, buildable, slots } = partitionStems(stems);
	const roles = new Set(technical.map(technicalRole));
	return {
		songArrangementType: type,
		isSingleFileSong: SINGLE_FILE_TYPES.includes(type),
		isPlaybackBundle: type === "playback_bundle",
		hasBackingTrack: slots.has("Backing Track"),
		hasClick: roles.has("click"),
		hasCue: roles.has("cue"),
		hasLtc: roles.has("ltc") || roles.has("timecode"),
		technicalFileCount: technical.length,
		buildableFileCount: buildable.length,
		arrangementConfidence: type === "unknown_review" ? "low" : "medium",
		arrangementReason: REASONS[type] ?? type,
	};
}

/** The import's name for the same description. */
export const inferSongArrangementType = describeArrangement;

export function hasBuildableStems(song: ArrangedSong): boolean {
	return partitionStems(song.stemAssignments ?? song.stems).buildable.length > 0;
}

export function isEmptySlotSong(song: ArrangedSong): boolean {
	return !hasBuildableStems(song);
}

/** Without stems a song still gets tempo, locators, click and cues, once its tempo and length are known. */
export function isSkeletonBuildableSong(song: ArrangedSong): boolean {
	const seconds = song.durationSeconds ?? song.lengthTime ?? 0;
	return isEmptySlotSong(song) && (song.bpm ?? 0) > 0 && seconds > 0;
}

function technicalRole(stem: ArrangedStem): string {
	return stem.technicalRole?.toLowerCase() ?? "";
}

function effectiveSlot(stem: ArrangedStem): string {
	return stem.assignedStemSlot ?? stem.detectedRole ?? "Misc";
}
