import { makeId, nowIso } from "../core/ids.ts";
import { isRecord } from "../core/isRecord.ts";
import { countIssues, type Issue, type IssueCounts } from "../core/issues.ts";
import type { TemplateRoutingConfig } from "../core/project/templateRoutingRecords.ts";
import type { ValidationSettings } from "../core/project/validationSettings.ts";
import { fillRecord, type RecordInput } from "../core/records.ts";
import { type FindingStatus, findingStatus } from "../templates/findings.ts";
import type { TemplateContract } from "../templates/templateContract.ts";
import type { TemplateRoutingValidation } from "../templates/templateValidator.ts";
import {
	type AutomationPlans,
	type AutomationSummary,
	createAutomationPlans,
	flattenAutomationPlans,
} from "./automationPlans.ts";
import type { PlanCapabilities } from "./buildCapabilities.ts";
import type { BuildExecutionPlan, ExecutionMode, WriteStatus } from "./buildExecutionPlan.ts";
import type { StemValidationSummary, TemplateVerifySummary } from "./planChecks.ts";
import { createBlocker, createWarning, findIssues, type IssueRow } from "./planIssues.ts";
import type { PlanMarker, PlanSong, PlanTempoEvent } from "./planSongs.ts";
import type { SectionClipPlan } from "./sectionClipPlans.ts";

/**
 * What an export is going to do, and everything that speaks against it. It gives files their places and goes into the
 * records; the set follows the timeline, lanes and locators of `PlannedShow`.
 */
export interface BuildPlan {
	/** False when planning itself failed; whether an export may go on is up to the blockers. */
	ok?: boolean;
	id: string;
	buildId: string;
	createdAt: string;
	projectId: string | null;
	projectName: string;
	targetProjectName: string;
	targetAbletonSet: string;
	targetAlsName: string;
	targetProjectFolder: string | null;
	buildMode: string;
	songs: PlanSong[];
	stemPlacements: StemPlacement[];
	groups: string[];
	tracks: PlanTrack[];
	markers: PlanMarker[];
	tempoEvents: PlanTempoEvent[];
	sectionClipPlans: SectionClipPlan[];
	templateRoutingConfig: TemplateRoutingConfig | null;
	templateRoutingValidation: TemplateRoutingValidation | null;
	templateVerifySummary: TemplateVerifySummary | null;
	stemValidationSummary: StemValidationSummary | null;
	validationSettingsSnapshot: ValidationSettings | null;
	schemaValidation: PlanSchemaValidation | null;
	capabilities: PlanCapabilities;
	automationPlans: AutomationPlans;
	automationIntents: AutomationSummary[];
	affectedSongs: string[];
	createdTracks: string[];
	reusedTracks: string[];
	createdGroups: string[];
	reusedGroups: string[];
	createdClips: string[];
	createdMarkers: PlanMarker[];
	createdAutomation: string[];
	updatedRouting: string[];
	copiedAssets: string[];
	warnings: Issue[];
	blockers: Issue[];
	requiresConfirmation: boolean;
	estimatedRisk: "low" | "medium" | "high";
	summary: PlanSummary;

	// Planning adds these to a plan that did not fail.
	templateContract?: TemplateContract;
	buildExecutionPlan?: BuildExecutionPlan;
	executionMode?: ExecutionMode;
	writeStatus?: WriteStatus;

	/** How the plan came to be or, after a failure, what went wrong. */
	diagnostics?: Record<string, string | number | null>;
}

/** A stem's way into the set and into the project folder. */
export interface StemPlacement {
	stemFileId: string;
	originalFileName: string;
	songId: string;
	songName: string;
	assignedStemSlot: string;
	/** "TECH" for a technical track. */
	targetGroupName: string;
	targetTrackName: string;
	targetLaneName: string;
	targetBusTrack: string | null;
	targetOutput: string | null;
	templateRole: "group" | "technical_track";
	/** In its group, from 0; null where the plan names no lane of a group. */
	laneIndex: number | null;
	/** Below the project folder. */
	targetFilePath: string;
	clipName: string;
	clipStartBeat: number;
	clipEndBeat: number;
	absoluteStartBeat: number;
	absoluteEndBeat: number;
	/** The song has more stems for the group than the group has lanes. */
	overflow: boolean;
	riskLevel: "safe" | "medium";
	status: string;
}

export interface PlanTrack {
	group: string;
	track: string;
}

export interface PlanSummary {
	songs: number;
	stems: number;
	groups: number;
	tracks: number;
	markers: number;
	automations: number;
	warnings: number;
	blockers: number;
}

/** Whether a plan has everything that the build relies on. */
export interface PlanSchemaValidation {
	status: FindingStatus;
	issues: Issue[];
	summary: IssueCounts;
	generatedAt: string;
}

/** What the name of the set and the counts do not follow from. */
export type BuildPlanInput = RecordInput<Omit<BuildPlan, "targetAbletonSet" | "summary">>;

export function createBuildPlan(input: BuildPlanInput = {}): BuildPlan {
	const id = input.id ?? makeId("build");
	const targetProjectName = input.targetProjectName ?? input.projectName ?? "";
	const setName = `${targetProjectName}.als`;
	const plan = fillRecord<Omit<BuildPlan, "summary">>(
		{
			id,
			buildId: id,
			createdAt: nowIso(),
			projectId: null,
			projectName: targetProjectName,
			targetProjectName,
			targetAbletonSet: setName,
			targetAlsName: setName,
			targetProjectFolder: null,
			buildMode: "template_copy",
			songs: [],
			stemPlacements: [],
			groups: [],
			tracks: [],
			markers: input.createdMarkers ?? [],
			tempoEvents: [],
			sectionClipPlans: [],
			templateRoutingConfig: null,
			templateRoutingValidation: null,
			templateVerifySummary: null,
			stemValidationSummary: null,
			validationSettingsSnapshot: null,
			schemaValidation: null,
			capabilities: {},
			automationPlans: createAutomationPlans(),
			automationIntents: [],
			affectedSongs: [],
			createdTracks: [],
			reusedTracks: [],
			createdGroups: [],
			reusedGroups: [],
			createdClips: [],
			createdMarkers: [],
			createdAutomation: [],
			updatedRouting: [],
			copiedAssets: [],
			warnings: [],
			blockers: [],
			requiresConfirmation: false,
			estimatedRisk: "low",
		},
		input,
	);
	return {
		...plan,
		summary: {
			songs: plan.songs.length,
			stems: plan.stemPlacements.length,
			groups: plan.groups.length,
			tracks: plan.tracks.length,
			markers: plan.markers.length,
			automations: flattenAutomationPlans(plan.automationPlans).length,
			warnings: plan.warnings.length,
			blockers: plan.blockers.length,
		},
	};
}

type Fields = Record<string, unknown>;

/** What every field of a plan must be; where nothing else is said, the build cannot do without it. */
const FIELD_CHECKS: readonly (readonly [
	field: string,
	isValid: (value: unknown, plan: Fields) => boolean,
	create?: IssueRow[1],
])[] = [
	["projectInfo", (_, { projectName, projectId }) => isPresent(projectName || projectId)],
	["projectId", isPresent],
	["songs", Array.isArray],
	["stemPlacements", Array.isArray],
	["groups", Array.isArray],
	["tracks", Array.isArray],
	["busTracks", (value, plan) => Array.isArray(value ?? fieldsOf(plan.templateRoutingConfig).busTracks)],
	["markers", Array.isArray],
	["sectionClipPlans", Array.isArray],
	["tempoEvents", Array.isArray],
	["automationPlans", isObject],
	["templateVerifySummary", isObject, createWarning],
	["stemValidationSummary", isObject, createWarning],
	["validationSettingsSnapshot", isObject, createWarning],
	["capabilities", isObject],
];

/** Takes a plan from anywhere: it crosses two processes on its way to the build. */
export function validateBuildPlanSchema(buildPlan: unknown): PlanSchemaValidation {
	const plan = fieldsOf(buildPlan);
	const issues = [
		...findIssues([
			[!isRecord(buildPlan), createBlocker, "build_invalid_mapping", "BuildPlan fehlt oder ist ungültig."],
		]),
		...FIELD_CHECKS.flatMap(([field, isValid, create = createBlocker]) =>
			findIssues(
				[
					[
						!isValid(plan[field], plan),
						create,
						"build_invalid_mapping",
						`BuildPlan Feld fehlt/ungültig: ${field}`,
					],
				],
				{ entityType: "build_plan", entityId: null, entityName: field },
			),
		),
		...recordsOf(plan.stemPlacements).flatMap(checkPlacement),
		...recordsOf(plan.sectionClipPlans).flatMap(checkSectionClip),
		...Object.values(fieldsOf(plan.automationPlans)).flatMap(recordsOf).flatMap(checkAutomation),
	];
	return { status: findingStatus(issues), issues, summary: countIssues(issues), generatedAt: nowIso() };
}

function checkPlacement(placement: Fields): Issue[] {
	const hasGroup = has(placement, "targetGroupName");
	return findIssues(
		[
			[
				!has(placement, "songId", "songName", "assignedStemSlot"),
				createBlocker,
				"build_invalid_mapping",
				"StemPlacement ohne songId/songName/assignedStemSlot.",
			],
			[
				!hasGroup && !has(placement, "targetTrackName"),
				createBlocker,
				"build_invalid_mapping",
				"StemPlacement ohne Zielgruppe/Zieltrack.",
			],
			[
				hasGroup && !has(placement, "targetLaneName"),
				createBlocker,
				"build_missing_required_lane",
				"StemPlacement mit Group-Target hat keine targetLaneName.",
			],
			[
				!has(placement, "absoluteStartBeat", "absoluteEndBeat", "status"),
				createWarning,
				"build_invalid_mapping",
				"StemPlacement ohne Beatbereich oder Status.",
			],
		],
		{
			entityType: "stem_placement",
			entityId: textOf(placement.stemFileId),
			entityName: textOf(placement.originalFileName) ?? "stem",
		},
	);
}

function checkSectionClip(clip: Fields): Issue[] {
	return findIssues(
		[
			[
				!has(clip, "songId", "targetTrack", "absoluteStartBeat", "absoluteEndBeat", "colorRole"),
				createWarning,
				"build_invalid_mapping",
				"SectionClipPlan unvollständig.",
			],
		],
		{
			entityType: "section_clip",
			entityId: textOf(clip.id),
			entityName: textOf(clip.sectionName) ?? "section",
		},
	);
}

function checkAutomation(automation: Fields): Issue[] {
	return findIssues(
		[
			[
				!has(automation, "automationType", "targetParameter", "writeMode", "status"),
				createWarning,
				"build_automation_manual_required",
				"AutomationPlan unvollständig (type/parameter/writeMode/status).",
			],
			[
				has(automation, "songId") && !has(automation, "absoluteStartBeat", "absoluteEndBeat"),
				createWarning,
				"build_automation_manual_required",
				"Songbezogene Automation ohne absolute Beats.",
			],
		],
		{ entityType: "automation", entityId: textOf(automation.id), entityName: null },
	);
}

function has(record: Fields, ...fields: string[]): boolean {
	return fields.every((field) => isPresent(record[field]));
}

function isPresent(value: unknown): boolean {
	return value !== undefined && value !== null && (typeof value !== "string" || value.trim() !== "");
}

function isObject(value: unknown): boolean {
	return typeof value === "object" && value !== null;
}

function fieldsOf(value: unknown): Fields {
	return isRecord(value) ? value : {};
}

function recordsOf(value: unknown): Fields[] {
	return Array.isArray(value) ? value.map(fieldsOf) : [];
}

function textOf(value: unknown): string | null {
	return typeof value === "string" ? value : null;
}
