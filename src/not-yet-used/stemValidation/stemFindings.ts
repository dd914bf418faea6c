/** One finding of the stem validation, as issue lists show it. */
export interface StemValidationIssue extends Partial<UnreadableFile> {
	code: StemIssueCode;
	severity: StemIssueSeverity;
	category: string;
	message: string;
	entityType: EntityType;
	entityName: string | null;
	suggestedAction: string;
}

/** What the issue of an unreadable file adds. */
export interface UnreadableFile {
	fileName: string | null;
	filePath: string | null;
	detectedFormat: string;
	readErrorCode: string | null;
	readErrorMessage: string | null;
	buildRelevant: boolean;
	exclusionReason: string | null;
}

export type StemIssueSeverity = "blocker" | "review_required" | "warning" | "info";
export type StemIssueCode = keyof typeof ISSUE_KINDS;
export type StemStatus = "ok" | "warning" | "blocker";
type EntityType = "stem_file" | "song" | "project";

/** What was found out about one file, one song or the project. */
export interface Findings {
	entityType: EntityType;
	entityName: string | null;
	warnings: string[];
	blockers: string[];
	/** Those of the whole report. */
	issues: StemValidationIssue[];
}

interface IssueKind {
	category: string;
	suggestedAction?: string;
}

const ISSUE_KINDS = {
	stem_file_unreadable: { category: "file_readability" },
	stem_unsupported_format: {
		category: "format",
		suggestedAction: "Allowed/Preferred Formate in Validation Settings prüfen.",
	},
	stem_non_preferred_format: {
		category: "format",
		suggestedAction: "Für Show-Wiedergabe WAV/AIFF bevorzugen.",
	},
	stem_leading_silence: { category: "audio_quality" },
	stem_trailing_silence: { category: "audio_quality" },
	stem_peak_near_zero: { category: "audio_quality" },
	stem_clipping_detected: { category: "audio_quality" },
	stem_audio_quality_unsupported: {
		category: "audio_quality",
		suggestedAction: "Für Deep-Quality-Checks WAV/AIFF nutzen.",
	},
	stem_unknown_role: {
		category: "mapping_confidence",
		suggestedAction: "Im Mapping-Review manuell zuordnen.",
	},
	stem_unknown_song: { category: "mapping_confidence", suggestedAction: "Songname im Mapping setzen." },
	stem_low_confidence: {
		category: "mapping_confidence",
		suggestedAction: "Mapping-Eintrag prüfen und bestätigen.",
	},
	stem_hard_duration_mismatch: {
		category: "duration_consistency",
		suggestedAction: "Falls beabsichtigt: ignorieren. Sonst Stems neu ausrichten.",
	},
	stem_duration_mismatch: { category: "duration_consistency" },
	stem_duplicate_slot: {
		category: "mapping_confidence",
		suggestedAction: "Doppelte Zuordnungen im Mapping auflösen.",
	},
	stem_missing_required_slot: { category: "required_slots" },
	stem_missing_recommended_slot: { category: "recommended_slots" },
	stem_skeleton_project: { category: "required_slots" },
} satisfies Record<string, IssueKind>;

export function findingsAbout(
	entityType: EntityType,
	entityName: string | null,
	issues: StemValidationIssue[],
): Findings {
	return { entityType, entityName, warnings: [], blockers: [], issues };
}

/** A text that decides the status of its file or song. */
export function note(findings: Findings, severity: "blocker" | "warning", text: string): void {
	(severity === "blocker" ? findings.blockers : findings.warnings).push(text);
}

export function addIssue(
	{ issues, entityType, entityName }: Findings,
	code: StemIssueCode,
	severity: StemIssueSeverity,
	message: string,
	details: Partial<StemValidationIssue> = {},
): void {
	const { category, suggestedAction = "Prüfen und bestätigen." }: IssueKind = ISSUE_KINDS[code];
	issues.push({ code, severity, category, message, entityType, entityName, suggestedAction, ...details });
}

/** Most findings are both, with the same words. */
export function report(
	findings: Findings,
	code: StemIssueCode,
	severity: "blocker" | "warning",
	text: string,
	details?: Partial<StemValidationIssue>,
): void {
	note(findings, severity, text);
	addIssue(findings, code, severity, text, details);
}

export function severityFromFindings({
	blockers,
	warnings,
}: Pick<Findings, "blockers" | "warnings">): StemStatus {
	if (blockers.length > 0) return "blocker";
	return warnings.length > 0 ? "warning" : "ok";
}
