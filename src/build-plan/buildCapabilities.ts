export const CATEGORIES = {
	LOCAL: "local",
	ABLETON_ALS: "ableton_als",
	REMOTE_M4L: "remote_m4l",
	MIDI: "midi",
	PACKAGING: "packaging",
} as const;

export const CAPABILITY_STATUS = {
	IMPLEMENTED: "implemented",
	PARTIAL: "partial",
	PLANNED: "planned",
	MOCK: "mock",
	PENDING_REMOTE: "pending_remote",
	UNSUPPORTED: "unsupported",
	EXPERIMENTAL: "experimental",
	MANUAL_REQUIRED: "manual_required",
} as const;

export type CapabilityCategory = (typeof CATEGORIES)[keyof typeof CATEGORIES];
export type CapabilityStatus = (typeof CAPABILITY_STATUS)[keyof typeof CAPABILITY_STATUS];
export type CapabilityRisk = "low" | "medium" | "high";

/** How far a feature has come, in words for developers and for users. */
export interface FeatureCapability {
	readonly id: string;
	readonly label: string;
	readonly category: CapabilityCategory;
	readonly status: CapabilityStatus;
	readonly truthfulDescription: string;
	readonly userVisibleDescription: string;
	readonly requirements: readonly string[];
	readonly riskLevel: CapabilityRisk;
	readonly currentEvidence: readonly string[];
	readonly nextStep: string;
}

/** What a build can do, as every build plan states it. */
export type PlanCapabilities = Record<string, PlanCapability>;

export interface PlanCapability {
	/** True, or how far the feature has come. */
	supported: true | CapabilityStatus;
	reason: string;
	riskLevel: CapabilityRisk;
}

const { LOCAL, ABLETON_ALS, REMOTE_M4L, MIDI, PACKAGING } = CATEGORIES;
const { IMPLEMENTED, PARTIAL, PLANNED, MOCK, PENDING_REMOTE, UNSUPPORTED, MANUAL_REQUIRED } =
	CAPABILITY_STATUS;

const capabilities: readonly FeatureCapability[] = [
	...defineCapabilities(LOCAL, IMPLEMENTED, "low", {
		canCreateProject: [
			"Projekt erstellen",
			"GIG LOOM erstellt lokale Projektordner und project.gigloom.json.",
		],
		canImportFiles: ["Dateien importieren", "Einzelne Audiodateien werden importiert."],
		canImportFolders: ["Ordner importieren", "Ordner werden mit allen Unterordnern importiert."],
		canImportZip: ["ZIP importieren", "ZIP-Archive werden entpackt und importiert."],
		canCancelImport: ["Import abbrechen", "Ein laufender Import kann abgebrochen werden."],
	}),
	...defineCapabilities(LOCAL, PARTIAL, "medium", {
		canReadAudioMetadata: ["Audiodaten lesen", "Vollständig nur bei WAV und AIFF."],
	}),
	...defineCapabilities(LOCAL, IMPLEMENTED, "low", {
		canAnalyzeWavAiffQuality: ["Audioqualität prüfen", "Pegel und Stille in WAV und AIFF werden gemessen."],
		canValidateStems: ["Stems prüfen", "Länge, Format und Rolle der Stems werden geprüft."],
		canReviewMapping: ["Zuordnung prüfen", "Song und Rolle jedes Stems können geändert werden."],
		canConfigureTemplateRouting: ["Routing einstellen", "Gruppen, Lanes und Outputs sind einstellbar."],
		canVerifyTemplateManifest: ["Manifest prüfen", "Das Template Manifest wird vor dem Build geprüft."],
		canCreateBuildPlan: ["BuildPlan erstellen", "Jeder Export wird vorher geplant und geprüft."],
		canGenerateProjectArtifacts: [
			"Projektartefakte generieren",
			"Stems, Pläne und Reports werden in den Projektordner geschrieben.",
		],
	}),
	...defineCapabilities(ABLETON_ALS, IMPLEMENTED, "medium", {
		canCopyTemplateAls: [
			"Template .als kopieren",
			"Bestehendes .als Template kann als Datei kopiert werden.",
			"GIG LOOM kann ein vorhandenes .als Template kopieren, wenn es nicht als Placeholder erkannt wird.",
		],
	}),
	...defineCapabilities(LOCAL, IMPLEMENTED, "medium", {
		canRunLocalVerify: ["Projekt prüfen", "Der Projektordner wird ohne Ableton Live geprüft."],
		canPlanMaintenanceRebuild: ["Rebuild planen", "Nach Änderungen der Setlist wird ein Rebuild geplant."],
	}),
	...defineCapabilities(LOCAL, PARTIAL, "medium", {
		canPlanMaintenancePatch: ["Patch planen", "Ein Patch wird geplant, aber nicht ausgeführt."],
	}),
	...defineCapabilities(PACKAGING, PARTIAL, "medium", {
		canPackageDesktopApp: ["App paketieren", "Die Pakete sind nicht auf jedem System geprüft."],
	}),
	...defineCapabilities(ABLETON_ALS, UNSUPPORTED, "high", {
		canGenerateDeepAls: ["Neue .als tief generieren", "Ein Set entsteht immer aus einem Template."],
	}),
	...defineCapabilities(ABLETON_ALS, PENDING_REMOTE, "high", {
		canPlaceAudioClipsInAls: [
			"Stems als Clips in .als platzieren",
			"Im geöffneten Set setzt GIG LOOM keine Clips.",
		],
		canCreateAbletonGroups: ["Ableton Gruppen erstellen", "Im geöffneten Set entstehen keine Gruppen."],
		canCreateAbletonTracks: ["Ableton Tracks erstellen", "Im geöffneten Set entstehen keine Tracks."],
		canSetAbletonRouting: ["Ableton Routing setzen", "Das Routing des geöffneten Sets bleibt, wie es ist."],
		canCreateAbletonMarkers: ["Ableton Marker schreiben", "Im geöffneten Set entstehen keine Marker."],
		canWriteTempoAutomation: [
			"Master Tempo Automation schreiben",
			"Das Tempo des geöffneten Sets wird nicht automatisiert.",
		],
		canWriteLaneVolumeAutomation: [
			"Lane Volume Automation schreiben",
			"Die Fader des geöffneten Sets werden nicht automatisiert.",
		],
		canWriteDeviceAutomation: [
			"Device/AutoTune Automation schreiben",
			"Devices im geöffneten Set werden nicht automatisiert.",
		],
		canWriteSectionCcClips: [
			"Section-CC-Clips schreiben",
			"Im geöffneten Set entstehen keine Section-Clips.",
		],
		canWriteGuideLoopGuideClips: [
			"Guide-Clips schreiben",
			"Im geöffneten Set entstehen keine Guide- und Loop-Guide-Clips.",
		],
	}),
	...defineCapabilities(ABLETON_ALS, IMPLEMENTED, "low", {
		canOpenAlsViaOs: [".als per OS öffnen", "Eine .als Datei kann über das Betriebssystem geöffnet werden."],
	}),
	...defineCapabilities(ABLETON_ALS, PENDING_REMOTE, "high", {
		canVerifyAbletonLoadedSet: [
			"Geladenes Ableton Set real verifizieren",
			"Das in Ableton Live geladene Set wird nicht geprüft.",
		],
	}),
	...defineCapabilities(REMOTE_M4L, MOCK, "medium", {
		canHandshakeMockRemote: ["Remote-Handshake (Mock)", "Der Handshake läuft gegen einen Mock."],
	}),
	...defineCapabilities(REMOTE_M4L, PENDING_REMOTE, "high", {
		canHandshakeRealRemote: ["Remote-Handshake", "Der Handshake wartet auf das M4L Device."],
	}),
	...defineCapabilities(REMOTE_M4L, MOCK, "medium", {
		canRunRemoteVerifyMock: ["Remote Verify (Mock)", "Der Verify läuft gegen einen Mock."],
	}),
	...defineCapabilities(REMOTE_M4L, PENDING_REMOTE, "high", {
		canRunRemoteVerifyReal: ["Remote Verify", "Der Verify wartet auf das M4L Device."],
	}),
	...defineCapabilities(REMOTE_M4L, MOCK, "medium", {
		canControlTransportMock: ["Transport steuern (Mock)", "Der Transport läuft gegen einen Mock."],
	}),
	...defineCapabilities(REMOTE_M4L, PENDING_REMOTE, "high", {
		canControlTransportReal: ["Transport steuern", "Der Transport wartet auf das M4L Device."],
	}),
	...defineCapabilities(REMOTE_M4L, MANUAL_REQUIRED, "high", {
		canExecuteRemotePatch: ["Patch ausführen", "Ein Patch wird in Ableton Live von Hand ausgeführt."],
	}),
	...defineCapabilities(REMOTE_M4L, MOCK, "medium", {
		canObserveLivePosition: ["Live-Position anzeigen", "Die Position kommt aus einem Mock."],
	}),
	...defineCapabilities(REMOTE_M4L, PENDING_REMOTE, "high", {
		canObserveLiveTempo: ["Live-Tempo anzeigen", "Das Tempo wartet auf das M4L Device."],
		canObserveLiveMarkers: ["Live-Marker anzeigen", "Die Marker warten auf das M4L Device."],
		canObserveLiveTracks: ["Live-Tracks anzeigen", "Die Tracks warten auf das M4L Device."],
	}),
	...defineCapabilities(MIDI, PLANNED, "medium", {
		canDetectMidiControllers: ["MIDI-Controller erkennen", "Controller werden noch nicht erkannt."],
		canMapMidiControls: ["MIDI-Regler zuordnen", "Regler können noch nicht zugeordnet werden."],
	}),
	...defineCapabilities(MIDI, PLANNED, "high", {
		canTriggerTransportFromMidi: ["Transport per MIDI", "MIDI startet und stoppt noch nichts."],
		canTriggerSongSelectionFromMidi: ["Songwahl per MIDI", "MIDI wählt noch keinen Song."],
	}),
];

export const FEATURE_CAPABILITIES: ReadonlyMap<string, FeatureCapability> = new Map(
	capabilities.map((capability) => [capability.id, capability]),
);

/** The same for every plan. */
export function buildPlanCapabilitiesFromFeatureTruth(): PlanCapabilities {
	return {
		canCreateProjectFolder: follow("canCreateProject"),
		canCopyTemplate: follow("canCopyTemplateAls", "Template copy only; no deep ALS generation."),
		canCopyStems: follow("canGenerateProjectArtifacts", "Asset copy pipeline implemented."),
		canWriteManifest: follow("canGenerateProjectArtifacts", "Manifest/report writers implemented."),
		canGenerateAls: follow("canGenerateDeepAls", "Deep ALS generation is not available in current release."),
		canWriteAudioClips: follow(
			"canPlaceAudioClipsInAls",
			"Stem placements are planned in BuildPlan but not written to Ableton.",
		),
		canWriteMidiClips: {
			supported: UNSUPPORTED,
			reason: "MIDI clip writing is not implemented.",
			riskLevel: "high",
		},
		canWriteGroups: follow("canCreateAbletonGroups", "Groups are planned but not created in Ableton yet."),
		canWriteRouting: follow(
			"canSetAbletonRouting",
			"Routing is planned/validated but not applied in Ableton yet.",
		),
		canWriteMarkers: follow("canCreateAbletonMarkers", "Markers are planned but not written to Ableton yet."),
		canWriteTempoEvents: follow("canWriteTempoAutomation", "Tempo automation is planned only."),
		canWriteAutomation: follow(
			"canWriteDeviceAutomation",
			"Automation is planned; real write path pending_remote/manual_required.",
		),
		canLaunchAbleton: follow("canOpenAlsViaOs"),
		canVerifyAbletonSet: follow(
			"canVerifyAbletonLoadedSet",
			"Only local verify is real; remote verify is pending/mock.",
		),
	};
}

/** What a plan says of a feature; without a reason of its own, what users read of the feature. */
function follow(id: string, reason?: string): PlanCapability {
	const feature = FEATURE_CAPABILITIES.get(id);
	return {
		supported: toSupportedToken(feature?.status),
		reason: reason ?? feature?.userVisibleDescription ?? "",
		riskLevel: feature?.riskLevel ?? "medium",
	};
}

export function toSupportedToken(status: CapabilityStatus | undefined): PlanCapability["supported"] {
	return status === IMPLEMENTED || (status ?? PLANNED);
}

type CapabilityTexts = readonly [label: string, truthful: string, userVisible?: string];

/** Features that share everything but their texts. */
function defineCapabilities(
	category: CapabilityCategory,
	status: CapabilityStatus,
	riskLevel: CapabilityRisk,
	textsById: Record<string, CapabilityTexts>,
): FeatureCapability[] {
	return Object.entries(textsById).map(([id, texts]) =>
		defineCapability(id, category, status, riskLevel, texts),
	);
}

function defineCapability(
	id: string,
	category: CapabilityCategory,
	status: CapabilityStatus,
	riskLevel: CapabilityRisk,
	[label, truthful, userVisible = truthful]: CapabilityTexts,
): FeatureCapability {
	return {
		id,
		label,
		category,
		status,
		truthfulDescription: truthful,
		userVisibleDescription: userVisible,
		requirements: [],
		riskLevel,
		currentEvidence: [],
		nextStep: "planned",
	};
}
