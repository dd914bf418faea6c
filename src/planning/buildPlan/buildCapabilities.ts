/** What a build can do, as every build plan states it. */
export type PlanCapabilities = Record<string, PlanCapability>;

interface PlanCapability {
	/** True, or how far the feature has come. */
	supported: true | "pending_remote" | "unsupported";
	reason: string;
	riskLevel: "low" | "medium" | "high";
}

type Row = readonly [
	supported: PlanCapability["supported"],
	riskLevel: PlanCapability["riskLevel"],
	reason: string,
];

const ROWS: Record<string, Row> = {
	canCreateProjectFolder: [true, "low", "GIG LOOM erstellt lokale Projektordner und project.gigloom.json."],
	canCopyTemplate: [true, "medium", "Template copy only; no deep ALS generation."],
	canCopyStems: [true, "low", "Asset copy pipeline implemented."],
	canWriteManifest: [true, "low", "Manifest/report writers implemented."],
	canGenerateAls: ["unsupported", "high", "Deep ALS generation is not available in current release."],
	canWriteAudioClips: [
		"pending_remote",
		"high",
		"Stem placements are planned in BuildPlan but not written to Ableton.",
	],
	canWriteMidiClips: ["unsupported", "high", "MIDI clip writing is not implemented."],
	canWriteGroups: ["pending_remote", "high", "Groups are planned but not created in Ableton yet."],
	canWriteRouting: ["pending_remote", "high", "Routing is planned/validated but not applied in Ableton yet."],
	canWriteMarkers: ["pending_remote", "high", "Markers are planned but not written to Ableton yet."],
	canWriteTempoEvents: ["pending_remote", "high", "Tempo automation is planned only."],
	canWriteAutomation: [
		"pending_remote",
		"high",
		"Automation is planned; real write path pending_remote/manual_required.",
	],
	canLaunchAbleton: [true, "low", "Eine .als Datei kann über das Betriebssystem geöffnet werden."],
	canVerifyAbletonSet: [
		"pending_remote",
		"high",
		"Only local verify is real; remote verify is pending/mock.",
	],
};

export const PLAN_CAPABILITIES: PlanCapabilities = Object.fromEntries(
	Object.entries(ROWS).map(([name, [supported, riskLevel, reason]]) => [
		name,
		{ supported, reason, riskLevel },
	]),
);
