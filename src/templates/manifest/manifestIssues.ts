/*
 * Turns findings about a manifest into issues and sorts, merges and details those issues for
 * reports. Checks create findings with blocker or warning, and manifestIssue passes them to
 * createIssue under a common source. The later steps classify an issue largely by parts of its
 * code, so the wording of a code decides which list and which type it gets.
 */
import { createIssue, type Issue } from "../../core/issues.ts";

/** A finding about a manifest; the issue catalog adds the texts that it leaves out. */
export interface ManifestFinding {
	code: string;
	severity: "blocker" | "warning";
	message?: string;
	suggestion?: string;
	entityType?: "track" | "group" | "lane" | "bus";
	entityName?: string;
	details?: Record<string, unknown>;
}

export interface IssueLists {
	missingRequiredItems: string[];
	missingOptionalItems: string[];
	mismatches: string[];
	blockers: string[];
	warnings: string[];
}

export interface IssueDetail {
	code: string;
	type: string;
	requiredKey: string;
	expectedName: string;
	currentStatus: "missing_or_invalid" | "review";
	severity: string;
	message: string;
	source: string;
	suggestedFix: string;
}

type FindingFacts = Omit<ManifestFinding, "code" | "severity" | "message">;

export function blocker(code: string, message?: string, facts?: FindingFacts): ManifestFinding {
	return { code, severity: "blocker", message, ...facts };
}

export function warning(code: string, message?: string, facts?: FindingFacts): ManifestFinding {
	return { code, severity: "warning", message, ...facts };
}

/**
 * The code is passed separately because createIssue takes it as its first argument. The source is
 * set last, so it is the same for each issue made here.
 */
export function manifestIssue({ code, ...facts }: ManifestFinding): Issue {
	return createIssue(code, { ...facts, source: "template_manifest" });
}

/** The messages of the issues, sorted by what they mean for the template; one issue can stand in several lists. */
export function issueListsFromIssues(issues: Issue[]): IssueLists {
	const messages = (belongs: (issue: Issue) => boolean) =>
		issues.filter(belongs).map(({ message }) => message);
	return {
		missingRequiredItems: messages(isMissingRequired),
		missingOptionalItems: messages(isMissingOptional),
		mismatches: messages(isMismatch),
		blockers: messages(({ severity }) => severity === "blocker"),
		warnings: messages(({ severity }) => severity === "warning"),
	};
}

/**
 * Matches required tracks, groups, lanes and buses alike, since their codes share this part. A new
 * code that contains it joins the list automatically.
 */
export const isMissingRequired = ({ code }: Issue) => code.includes("missing_required");
/**
 * Covers optional groups and buses too, which are reported under this same code.
 */
export const isMissingOptional = ({ code }: Issue) => code === "manifest_optional_track_missing";
/**
 * Takes in more than outputs: alias matches, lane counts, profile ids and the version of Live also
 * have codes with this part.
 */
export const isMismatch = ({ code }: Issue) => code.includes("mismatch");

/** Keeps the first issue of each code about the same thing, whatever the messages say. */
export function dedupeIssues(issues: Issue[]): Issue[] {
	const first = new Map<string, Issue>();
	for (const issue of issues) {
		const { code, category, entityType, entityName, entityId } = issue;
		// An encoded array keeps the parts apart, so ["a", "bc"] and ["ab", "c"] stay different
		// keys. The id counts only when there is no name.
		const key = JSON.stringify([code, category, entityType, entityName ?? entityId]);
		if (!first.has(key)) first.set(key, issue);
	}
	return [...first.values()];
}

/**
 * Pairs of a part of a code and the type shown for it. The search runs from the top and the first
 * match wins, so a more specific part belongs above a general one.
 */
const detailTypes = [
	["required_group", "group"],
	["required_track", "technicalTrack"],
	["required_lane", "lane"],
	["required_bus", "track"],
	["optional_track", "track"],
	["mismatch", "output"],
] as const;

/**
 * For manifest_missing_required_track the type is "technicalTrack", while requiredKey is the
 * issue's own entity type, "track". Without an entity, the type and the message step in. The
 * status follows the severity, so a blocker lowered to a warning reads as "review".
 */
export function detailForIssue(issue: Issue, source: string): IssueDetail {
	const type = detailTypes.find(([part]) => issue.code.includes(part))?.[1] ?? "unknown";
	return {
		code: issue.code,
		type,
		requiredKey: issue.entityType ?? type,
		expectedName: issue.entityName ?? issue.message,
		currentStatus: issue.severity === "blocker" ? "missing_or_invalid" : "review",
		severity: issue.severity,
		message: issue.message,
		source,
		suggestedFix: issue.suggestion,
	};
}
