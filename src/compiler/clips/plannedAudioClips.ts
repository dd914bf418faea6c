import type { StemDeepAnalysis } from "../../analysis/stems/stemDeepAnalyzer.ts";
import { isAnalysisFile } from "../../core/text.ts";
import type { LaneAssignment, LaneAssignmentPlan } from "../../planning/laneAssignment.ts";

/** One stem as it should play in the set. */
export interface PlannedAudioClip
	extends Pick<
		LaneAssignment,
		"stemId" | "songId" | "groupTarget" | "targetTrack" | "startBeat" | "durationBeats" | "durationSeconds"
	> {
	role: string;
	filePath: string;
	/** From the project folder. */
	relativePath: string | null;
	fileName: string;
}

const ROLES_TO_REVIEW = ["misc", "unknown", "review_required"];

/** The lane assignments with the files that they play, without those that nobody should hear unchecked. */
export function buildSafePlannedAudioClipsFromInputs(
	{ stems }: Pick<StemDeepAnalysis, "stems">,
	{ laneAssignments }: Pick<LaneAssignmentPlan, "laneAssignments">,
): PlannedAudioClip[] {
	const rows = new Map(stems.map((row) => [row.stemId, row]));
	return laneAssignments.flatMap((assignment) => {
		const row = rows.get(assignment.stemId);
		if (!row || needsReview(row.role) || isAnalysisFile(row.filePath)) return [];
		const { role, filePath, relativePath, fileName } = row;
		return [{ ...assignment, role, filePath, relativePath, fileName }];
	});
}

export function needsReview(role: string): boolean {
	return ROLES_TO_REVIEW.includes(role);
}
