import type { BuildPlan } from "../build-plan/buildPlan.ts";
import { nowIso } from "../core/ids.ts";
import type { ProjectModel } from "../core/project/projectModel.ts";

/** The milestones of one build. */
export interface TelemetrySession {
	sessionId: string;
	projectId: string;
	buildId: string;
	startedAt: string;
	events: TelemetryEvent[];
}

export interface TelemetryEvent {
	type: string;
	at: string;
	data: Record<string, unknown>;
}

export interface ClosedTelemetrySession extends TelemetrySession {
	finishedAt: string;
	eventCount: number;
}

export function createTelemetrySession(
	project: Pick<ProjectModel, "id">,
	buildPlan: Pick<BuildPlan, "id">,
): TelemetrySession {
	return {
		sessionId: `telemetry_${Date.now()}`,
		projectId: project.id,
		buildId: buildPlan.id,
		startedAt: nowIso(),
		events: [],
	};
}

export function pushTelemetryEvent(
	session: TelemetrySession,
	type: string,
	data: Record<string, unknown> = {},
): void {
	session.events.push({ type, at: nowIso(), data });
}

export function finalizeTelemetrySession(session: TelemetrySession): ClosedTelemetrySession {
	return { ...session, finishedAt: nowIso(), eventCount: session.events.length };
}
