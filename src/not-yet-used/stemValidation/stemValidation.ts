import { groupBy } from "../../core/groupBy.ts";
import { nowIso } from "../../core/ids.ts";
import type { StemValidationFindings } from "../../core/project/projectModel.ts";
import {
	normalizeValidationSettings,
	type ValidationSettings,
	type ValidationSettingsInput,
} from "../../core/project/validationSettings.ts";
import { type ArrangedSong, isSkeletonBuildableSong } from "../../import/songs/songArrangement.ts";
import { UNKNOWN_SONG } from "../../import/songs/songDetector.ts";
import { checkSongStems, type StemSongResult } from "./songStemChecks.ts";
import {
	checkStemFile,
	isClipping,
	isClippingMeasured,
	readStemFacts,
	type StemFacts,
	type ValidatedStem,
	type ValidationCheck,
} from "./stemFileChecks.ts";
import {
	addIssue,
	type Findings,
	findingsAbout,
	note,
	report,
	type StemIssueSeverity,
	type StemStatus,
	type StemValidationIssue,
	severityFromFindings,
} from "./stemFindings.ts";

// Waits for a screen that shows what is wrong with each stem.

export interface StemValidationInput {
	stems?: readonly ValidatedStem[];
	songs?: readonly (ArrangedSong & { id: string; name: string })[];
	projectId?: string | null;
	validationSettings?: ValidationSettingsInput | null;
}

export interface StemValidationReport extends StemValidationFindings {
	id: string;
	projectId: string | null;
	createdAt: string;
	status: StemStatus;
	fileResults: StemFileResult[];
	songResults: StemSongResult[];
	summary: {
		songsChecked: number;
		stemsChecked: number;
		/** Files and songs without a finding. */
		ok: number;
		warnings: number;
		blockers: number;
		needsReview: number;
	};
	summaryBySeverity: { hard_blocker: number; review_required: number; warning: number; info: number };
	summaryByCategory: Record<string, number>;
	warningsCount: number;
	infosCount: number;
	userFixableCount: number;
	autoFixableCount: number;
	topIssueGroups: StemIssueGroup[];
	issues: StemValidationIssue[];
	settingsSnapshot: ValidationSettings & { generatedAt: string };
	suggestions: string[];
}

export interface StemFileResult {
	stemFileId: string | null;
	fileName: string | null;
	songId: string | null;
	songName: string;
	stemSlot: string;
	audioQuality: Record<string, unknown>;
	status: StemStatus;
	checks: ValidationCheck[];
	warnings: string[];
	blockers: string[];
	suggestions: string[];
}

export interface StemIssueGroup {
	code: string;
	severity: StemIssueSeverity;
	category: string;
	count: number;
	/** Its first messages. */
	examples: string[];
	suggestedAction: string;
}

/** Judges a project's stems file by file and song by song. */
export function buildStemValidationReport({
	stems = [],
	songs = [],
	projectId = null,
	validationSettings,
}: StemValidationInput): StemValidationReport {
	const createdAt = nowIso();
	const settings = normalizeValidationSettings(validationSettings);
	const songNames = new Map(songs.map(({ id, name }) => [id, name]));
	const issues: StemValidationIssue[] = [];

	const allFacts = stems.map((stem) => readStemFacts(stem, getSongLabel(stem, songNames)));
	const fileResults = allFacts.map((facts) => validateFile(facts, settings, issues));
	const stemsOfSongs = groupBy(allFacts, ({ stem }) => getSongKey(stem));
	const songResults = [...stemsOfSongs.values()].map((facts) => checkSongStems(facts, settings, issues));
	const project = findingsAbout("project", projectId ?? "project", issues);
	const suggestions = stems.length === 0 ? reportNoStems(songs, project) : [];

	const results = [...fileResults, ...songResults];
	const warnings = [...results, project].flatMap((result) => result.warnings);
	const blockers = [...results, project].flatMap((result) => result.blockers);
	const ok = results.filter(({ status }) => status === "ok").length;
	return {
		id: `stem_validation_${Date.now()}`,
		projectId,
		createdAt,
		status: severityFromFindings({ warnings, blockers }),
		fileResults,
		songResults,
		summary: {
			songsChecked: songResults.length,
			stemsChecked: fileResults.length,
			ok,
			warnings: warnings.length,
			blockers: blockers.length,
			needsReview: results.length - ok,
		},
		...summarizeIssues(issues),
		settingsSnapshot: { ...settings, generatedAt: createdAt },
		warnings: [...new Set(warnings)],
		blockers: [...new Set(blockers)],
		suggestions,
	};
}

/** The song's name today: it may have been renamed since the import. */
function getSongLabel({ songId, songName }: ValidatedStem, songNames: ReadonlyMap<string, string>): string {
	return songNames.get(songId ?? "") ?? songName ?? UNKNOWN_SONG;
}

/** What the stems of one song share. */
function getSongKey({ songId, songName }: ValidatedStem): string {
	return songId ?? songName ?? UNKNOWN_SONG;
}

function validateFile(
	facts: StemFacts,
	settings: ValidationSettings,
	issues: StemValidationIssue[],
): StemFileResult {
	const { stem, quality, songName, slot } = facts;
	const findings = findingsAbout("stem_file", stem.originalFileName ?? null, issues);
	const checks = checkStemFile(facts, settings, findings);
	reportMapping(facts, findings);
	return {
		stemFileId: stem.id ?? null,
		fileName: stem.originalFileName ?? null,
		songId: stem.songId ?? null,
		songName,
		stemSlot: slot,
		audioQuality: {
			peakDb: facts.peakDb,
			peakLinear: stem.peakLinear ?? quality.peakLinear ?? null,
			rmsDb: stem.rmsDb ?? quality.rmsDb ?? null,
			hasClipping: isClippingMeasured(facts) ? isClipping(facts, settings) : null,
			clippingSampleCount: facts.clippingSampleCount ?? 0,
			leadingSilenceMs: facts.leadingSilenceMs,
			trailingSilenceMs: facts.trailingSilenceMs,
			analyzedSamples: quality.analyzedSamples ?? null,
			analysisWindow: quality.analysisWindow ?? "unknown",
			qualityStatus: quality.qualityStatus ?? (settings.analyzePeakAndSilence ? "unknown" : "unsupported"),
			warnings: quality.warnings ?? [],
			errors: quality.errors ?? [],
		},
		status: severityFromFindings(findings),
		checks,
		warnings: findings.warnings,
		blockers: findings.blockers,
		suggestions: [...new Set(checks.map(({ suggestion }) => suggestion).filter(Boolean))],
	};
}

/** Doubts about role and song: they ask for a review and leave the file's status alone. */
function reportMapping({ stem, fileName }: StemFacts, findings: Findings): void {
	const slot = (stem.assignedStemSlot ?? stem.detectedRole ?? "").trim();
	if (["", "Misc"].includes(slot) || /unknown/i.test(slot)) {
		const text = `Unklare StemRole: ${fileName} -> ${slot || "unknown"}`;
		addIssue(findings, "stem_unknown_role", "review_required", text);
	}
	if (stem.songName?.toLowerCase().includes(UNKNOWN_SONG.toLowerCase())) {
		addIssue(findings, "stem_unknown_song", "review_required", `Unbekannter Songname: ${fileName}`, {
			entityType: "song",
			entityName: stem.songName,
		});
	}
	if (stem.confidence?.toLowerCase() === "low" || stem.reviewStatus?.toLowerCase() === "needs_review") {
		const text = `Niedrige Mapping-Confidence: ${fileName}`;
		addIssue(findings, "stem_low_confidence", "review_required", text);
	}
}

/** Gives what to do next. */
function reportNoStems(songs: readonly ArrangedSong[], findings: Findings): string[] {
	if (songs.length > 0 && songs.every(isSkeletonBuildableSong)) {
		note(
			findings,
			"warning",
			"Skeleton-Projekt: keine Stems zu validieren — Build erzeugt ein Gerüst (Tempo/Locators/Click).",
		);
		addIssue(
			findings,
			"stem_skeleton_project",
			"info",
			"Leeres/Skeleton-Projekt: keine Stems vorhanden — der Build erzeugt ein Gerüst (Tempo, Locators, Click) ohne Audio.",
		);
		return [];
	}
	report(findings, "stem_missing_required_slot", "blocker", "Keine Stems für Validation vorhanden.");
	return ["Importiere zuerst Stems oder Song-Ordner."];
}

function summarizeIssues(allIssues: readonly StemValidationIssue[]) {
	const same = groupBy(allIssues, ({ code, severity, category, message }) =>
		JSON.stringify([code, severity, category, message]),
	);
	const issues = [...same.values()].flatMap(([first]) => first ?? []);
	const count = (severity: StemIssueSeverity) => issues.filter((issue) => issue.severity === severity).length;
	const summaryBySeverity = {
		hard_blocker: count("blocker"),
		review_required: count("review_required"),
		warning: count("warning"),
		info: count("info"),
	};
	const byCategory = groupBy(issues, ({ category }) => category);
	return {
		summaryBySeverity,
		summaryByCategory: Object.fromEntries(
			[...byCategory].map(([category, group]) => [category, group.length]),
		),
		hardBlockersCount: summaryBySeverity.hard_blocker,
		reviewRequiredCount: summaryBySeverity.review_required,
		warningsCount: summaryBySeverity.warning,
		infosCount: summaryBySeverity.info,
		userFixableCount: issues.length - summaryBySeverity.info,
		autoFixableCount: 0,
		topIssueGroups: buildTopIssueGroups(issues),
		issues,
	};
}

function buildTopIssueGroups(issues: readonly StemValidationIssue[]): StemIssueGroup[] {
	const groups = groupBy(issues, ({ code, severity }) => `${code} ${severity}`);
	return [...groups.values()]
		.flatMap((group) => {
			const [first] = group;
			if (!first) return [];
			const { code, severity, category, suggestedAction } = first;
			const examples = group.slice(0, 5).map(({ message }) => message);
			return [{ code, severity, category, count: group.length, examples, suggestedAction }];
		})
		.sort((a, b) => b.count - a.count);
}
