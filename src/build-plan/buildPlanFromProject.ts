import { errorMessage } from "../core/errorMessage.ts";
import { hasBlockers, type Issue } from "../core/issues.ts";
import type { ProjectModel } from "../core/project/projectModel.ts";
import type { TemplateRoutingConfig } from "../core/project/templateRoutingRecords.ts";
import { normalizeValidationSettings, type ValidationSettings } from "../core/project/validationSettings.ts";
import { findingStatus } from "../templates/findings.ts";
import { GIG_LOOM_TEMPLATE_PROFILE } from "../templates/gigLoomAbletonTemplateProfile.ts";
import { verifyTemplateManifest } from "../templates/manifest/manifestVerification.ts";
import { createTemplateContract } from "../templates/templateContract.ts";
import { createDefaultTemplateRoutingConfig } from "../templates/templateRoutingConfig.ts";
import { validateTemplateRoutingConfig } from "../templates/templateValidator.ts";
import { buildAutomationPlans, flattenAutomationPlans, summarizeAutomation } from "./automationPlans.ts";
import { buildPlanCapabilitiesFromFeatureTruth } from "./buildCapabilities.ts";
import { createBuildExecutionPlan } from "./buildExecutionPlan.ts";
import {
	type BuildPlan,
	type BuildPlanInput,
	createBuildPlan,
	type PlanTrack,
	validateBuildPlanSchema,
} from "./buildPlan.ts";
import {
	checkProject,
	checkStemValidation,
	checkTemplate,
	summarizeStemValidation,
	summarizeVerification,
} from "./planChecks.ts";
import { createBlocker } from "./planIssues.ts";
import {
	checkSong,
	normalizeSongs,
	type PlanSong,
	planMarkers,
	planSongs,
	planTempoEvent,
	type SongRow,
} from "./planSongs.ts";
import { buildSectionClipPlans } from "./sectionClipPlans.ts";
import { checkEmptyBuild } from "./stemChecks.ts";
import { placeStems } from "./stemRouting.ts";

const TECHNICAL_GROUP = "TECH";
const PLAYBACK_GROUP = GIG_LOOM_TEMPLATE_PROFILE.playbackRootGroup;
const REMOTE_WRITE_MODES = ["experimental_als_write", "hybrid_experimental"];
const RISK = { ok: "low", warning: "medium", blocker: "high" } as const;

interface PlanOptions {
	requireTargetFolder?: boolean;
}

/** Plans one export. It never throws: a failure gives a plan with `ok` false and a blocker that tells it. */
export function buildPlanFromProject(
	project: ProjectModel,
	mode = "template_copy",
	options: PlanOptions = {},
): BuildPlan {
	try {
		return planProject(project, mode, options);
	} catch (error) {
		return describeFailure(project, mode, error);
	}
}

function planProject(
	project: ProjectModel,
	mode: string,
	{ requireTargetFolder = false }: PlanOptions,
): BuildPlan {
	const { stemValidationReport } = project;
	const validationSettings = normalizeValidationSettings(project.validationSettings);
	const { config, verification, routingValidation, contract } = planTemplate(project, validationSettings);
	const { templateStructureMode } = verification;
	const songs = planSongs(normalizeSongs(project));
	const stems = songs.map((song) => placeStems(song, { config, validationSettings, templateStructureMode }));
	const stemPlacements = stems.flatMap(({ placements }) => placements);
	const issues = [
		...checkProject(project, requireTargetFolder),
		...checkStemValidation(stemValidationReport, validationSettings),
		...checkTemplate(project, verification, routingValidation),
		...songs.flatMap(checkSong),
		...stems.flatMap((song) => song.issues),
		...(stemPlacements.length === 0 ? checkEmptyBuild(songs) : []),
	];
	const contents: BuildPlanInput = {
		projectId: project.id,
		targetProjectName: project.name,
		targetProjectFolder: project.projectPath,
		buildMode: mode,
		...describeShow(songs, config),
		stemPlacements,
		copiedAssets: stemPlacements.map(({ targetFilePath }) => targetFilePath),
		templateRoutingConfig: config,
		templateRoutingValidation: routingValidation,
		templateVerifySummary: summarizeVerification(verification),
		stemValidationSummary: summarizeStemValidation(stemValidationReport, validationSettings),
		validationSettingsSnapshot: stemValidationReport?.settingsSnapshot ?? validationSettings,
		capabilities: buildPlanCapabilitiesFromFeatureTruth(),
		estimatedRisk: RISK[findingStatus(issues)],
	};
	const schemaValidation = validateBuildPlanSchema(createBuildPlan(contents));
	const findings = [...issues, ...schemaValidation.issues];
	const plan = createBuildPlan({
		...contents,
		schemaValidation,
		warnings: findings.filter(({ severity }) => severity === "warning"),
		blockers: findings.filter(({ severity }) => severity === "blocker").map(nameSubject(project)),
		requiresConfirmation: hasBlockers(findings),
	});
	const executionMode = REMOTE_WRITE_MODES.includes(mode) ? "m4l_remote_write_planned" : "template_copy_only";
	const writeStatus = project.buildSettings.experimentalAlsWriteEnabled
		? "pending_m4l_verify"
		: "m4l_remote_write_planned";
	return {
		ok: true,
		...plan,
		templateContract: contract,
		buildExecutionPlan: createBuildExecutionPlan(plan, contract, { executionMode, writeStatus }),
		executionMode,
		writeStatus,
		diagnostics: { templateStructureMode, mode, songsInput: songs.length },
	};
}

/** The routing that the project uses, and what the template has to say to it. */
function planTemplate(project: ProjectModel, validationSettings: ValidationSettings) {
	const { templatePath, templateManifestPath, templateManifest, templateManifestOverrideUsed } =
		project.templateSettings;
	const config = getConfiguredTemplateRouting(project);
	const verification = verifyTemplateManifest({
		projectId: project.id,
		templatePath,
		manifestPath: templateManifestPath,
		manifest: templateManifest,
		templateRoutingConfig: config,
		overrideUsed: templateManifestOverrideUsed,
	});
	const { templateStructureMode, writerCreatedTargets } = verification;
	const isBundled = project.templateSource === "bundled_default";
	return {
		config,
		verification,
		routingValidation: validateTemplateRoutingConfig(config, {
			stems: project.importResult?.stems,
			validationSettings,
			templateStructureMode,
		}),
		contract: createTemplateContract({
			manifest: templateManifest,
			templateStructureMode,
			writerCreatedTargets,
			manifestSource: isBundled ? "bundled_default_manifest" : "template_manifest",
		}),
	};
}

function getConfiguredTemplateRouting({ id, templateRoutingConfig }: ProjectModel): TemplateRoutingConfig {
	return templateRoutingConfig ?? createDefaultTemplateRoutingConfig({ projectId: id });
}

/** What the songs and the routing bring to the set. */
export function describeShow(songs: readonly SongRow[], config: TemplateRoutingConfig) {
	const groups = listGroups(config);
	const tracks = listTracks(config);
	const markers = songs.flatMap(planMarkers);
	const automationPlans = buildAutomationPlans(songs, config);
	return {
		songs: songs.map(({ model, bpmSource, stopBeat, ...song }): PlanSong => song),
		affectedSongs: songs.map(({ songId }) => songId),
		groups,
		createdGroups: groups,
		tracks,
		createdTracks: tracks.map(({ group, track }) => `${group}/${track}`),
		markers,
		createdMarkers: markers,
		tempoEvents: songs.map(planTempoEvent),
		sectionClipPlans: songs.flatMap((song) => buildSectionClipPlans(song, config.sectionConfig)),
		automationPlans,
		automationIntents: flattenAutomationPlans(automationPlans).map(summarizeAutomation),
	};
}

function listGroups({ stemGroups }: TemplateRoutingConfig): string[] {
	const enabled = stemGroups.filter(isEnabled).map(({ name }) => name);
	return [...new Set([TECHNICAL_GROUP, PLAYBACK_GROUP, ...enabled, "RETURNS"])];
}

function listTracks({ stemGroups, technicalTracks, busTracks }: TemplateRoutingConfig): PlanTrack[] {
	return [
		...stemGroups
			.filter(isEnabled)
			.flatMap(({ name, laneNames, laneCount }) =>
				laneNames.slice(0, laneCount).map((track) => ({ group: name, track })),
			),
		...technicalTracks.filter(isEnabled).map(({ name }) => ({ group: TECHNICAL_GROUP, track: name })),
		...busTracks.map(({ name }) => ({ group: PLAYBACK_GROUP, track: name })),
	];
}

function isEnabled({ enabled }: { enabled: boolean }): boolean {
	return enabled;
}

/** A blocker that is about no song and no stem is about the project. */
function nameSubject({ id, name }: ProjectModel) {
	const project = { entityType: "project", entityId: id, entityName: name.trim() || "Projekt" };
	return (issue: Issue): Issue => (issue.entityName ? issue : { ...issue, ...project });
}

function describeFailure(project: Partial<ProjectModel> | null, mode: string, error: unknown): BuildPlan {
	// The project itself may be what planning stumbled over.
	const { id = null, name = "unknown", projectPath = null, templateVerifyReport } = project ?? {};
	const technicalMessage = errorMessage(error) || "unknown build plan error";
	return {
		ok: false,
		...createBuildPlan({
			projectId: id,
			targetProjectName: name,
			targetProjectFolder: projectPath,
			buildMode: mode,
			blockers: [
				{ ...createBlocker("build_plan_internal_error", technicalMessage), entityId: id, entityName: name },
			],
			requiresConfirmation: true,
			estimatedRisk: "high",
		}),
		diagnostics: {
			technicalMessage,
			stack: (error instanceof Error && error.stack) || "",
			mode,
			templateStructureMode: templateVerifyReport?.templateStructureMode ?? "unknown",
			projectId: id,
		},
	};
}
