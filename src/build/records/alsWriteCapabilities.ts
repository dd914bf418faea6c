/** One ability of a writer that changes a set without Live. */
export interface AlsWriteCapability {
	id: string;
	status:
		| "implemented"
		| "partial"
		| "experimental"
		| "planned"
		| "unsupported"
		| "manual_required"
		| "pending_m4l_verify";
	truthfulDescription: string;
	requiredInputs: string[];
	risks: string;
	/** Where its tests are. */
	testCoverage: string;
	nextStep: string;
}

const SET_TESTS = "src/live-set";
const PLAN_TESTS = "src/planning";
const TEMPLATE_TESTS = "src/templates";

const CAPABILITIES: AlsWriteCapability[] = [
	{
		id: "canParseAls",
		status: "experimental",
		truthfulDescription: "ALS gzip/xml Struktur wird read-only erkannt.",
		requiredInputs: ["alsPath"],
		risks: "Parser ist heuristisch.",
		testCoverage: SET_TESTS,
		nextStep: "Parser robuster gegen Varianten machen.",
	},
	{
		id: "canRoundtripAls",
		status: "experimental",
		truthfulDescription: "ALS kann in Projektkopie geladen und wieder gespeichert werden.",
		requiredInputs: ["alsPath"],
		risks: "Roundtrip garantiert keine Ableton-Laufzeitvalidität.",
		testCoverage: SET_TESTS,
		nextStep: "Roundtrip-Validation um Strukturchecks erweitern.",
	},
	{
		id: "canBackupAls",
		status: "implemented",
		truthfulDescription: "Vor Write wird ein Backup erstellt.",
		requiredInputs: ["alsPath", "backupDir"],
		risks: "Pfad-/FS-Fehler.",
		testCoverage: SET_TESTS,
		nextStep: "Optionaler Retention-Plan.",
	},
	{
		id: "canWriteLocators",
		status: "experimental",
		truthfulDescription: "Locator-Commands werden als experimental write markiert.",
		requiredInputs: ["executionPlan", "templateContract"],
		risks: "Derzeit ohne tiefe Ableton-XML-Strukturzuordnung.",
		testCoverage: SET_TESTS,
		nextStep: "Echte XML-Locator-Nodes sicher adressieren.",
	},
	{
		id: "canWriteAudioClipReferences",
		status: "experimental",
		truthfulDescription: "Clip-Commands werden als experimental write markiert.",
		requiredInputs: ["executionPlan", "templateContract"],
		risks: "Noch kein garantierter Clip-Knoten-Write.",
		testCoverage: SET_TESTS,
		nextStep: "Sichere Clip-Referenzfelder implementieren.",
	},
	{
		id: "canPlaceAudioClipsOnTracks",
		status: "partial",
		truthfulDescription: "Nur wenn targetTrack im Contract auflösbar ist.",
		requiredInputs: ["executionPlan", "templateContract"],
		risks: "Falsche Track-Matches möglich.",
		testCoverage: SET_TESTS,
		nextStep: "Track-ID-basierte Zuordnung.",
	},
	{
		id: "canSetClipStartBeat",
		status: "partial",
		truthfulDescription: "StartBeat wird im Command geführt, aber noch nicht tief in ALS verankert.",
		requiredInputs: ["executionPlan"],
		risks: "Beat->Zeit Mapping offen.",
		testCoverage: PLAN_TESTS,
		nextStep: "Beat mapping auf Ableton-Zeitbasis.",
	},
	{
		id: "canSetClipDuration",
		status: "partial",
		truthfulDescription: "Duration ist als Command-Daten vorhanden.",
		requiredInputs: ["executionPlan"],
		risks: "Keine garantierte Persistenz im LiveSet.",
		testCoverage: PLAN_TESTS,
		nextStep: "Duration-Felder sicher schreiben.",
	},
	{
		id: "canSetTempoAutomation",
		status: "planned",
		truthfulDescription: "Tempo-Write Command-Typ vorgesehen.",
		requiredInputs: ["executionPlan"],
		risks: "Noch kein sicherer Write-Path.",
		testCoverage: PLAN_TESTS,
		nextStep: "Tempo-Envelope write v2.",
	},
	{
		id: "canSetTrackVolumeAutomation",
		status: "planned",
		truthfulDescription: "Volume-Write Command-Typ vorgesehen.",
		requiredInputs: ["executionPlan"],
		risks: "Noch kein sicherer Write-Path.",
		testCoverage: PLAN_TESTS,
		nextStep: "Track-Envelope write v2.",
	},
	{
		id: "canSetDeviceAutomation",
		status: "unsupported",
		truthfulDescription: "Device-Automation wird aktuell nicht in ALS geschrieben.",
		requiredInputs: ["executionPlan"],
		risks: "Hohe Strukturkomplexität.",
		testCoverage: PLAN_TESTS,
		nextStep: "Nach M4L Verify Pfad evaluieren.",
	},
	{
		id: "canCreateTracks",
		status: "unsupported",
		truthfulDescription: "Tracks/Gruppen werden nicht erstellt.",
		requiredInputs: ["templateContract"],
		risks: "Template-Korruption bei Blindwrite.",
		testCoverage: TEMPLATE_TESTS,
		nextStep: "Nur mit klarer XML-Matrix.",
	},
	{
		id: "canCreateGroups",
		status: "unsupported",
		truthfulDescription: "Gruppen werden nicht erstellt.",
		requiredInputs: ["templateContract"],
		risks: "Template-Korruption bei Blindwrite.",
		testCoverage: TEMPLATE_TESTS,
		nextStep: "Group-creation nur kontrolliert.",
	},
	{
		id: "canSetRouting",
		status: "unsupported",
		truthfulDescription: "Routing wird nicht offline in ALS gesetzt.",
		requiredInputs: ["templateContract"],
		risks: "Routing-Struktur riskant.",
		testCoverage: TEMPLATE_TESTS,
		nextStep: "M4L/runtime oder späterer Writer.",
	},
	{
		id: "canWriteMidiClips",
		status: "unsupported",
		truthfulDescription: "MIDI-Clip-Write nicht implementiert.",
		requiredInputs: ["executionPlan"],
		risks: "Nicht im aktuellen Scope.",
		testCoverage: TEMPLATE_TESTS,
		nextStep: "Später separat.",
	},
	{
		id: "canWriteM4LDevice",
		status: "manual_required",
		truthfulDescription: "M4L Device Packaging bleibt manuell.",
		requiredInputs: ["m4l package"],
		risks: "Keine automatische .amxd-Erzeugung.",
		testCoverage: "test/maxForLiveDevice.test.ts",
		nextStep: "Optionales Packaging-Tooling prüfen.",
	},
	{
		id: "canVerifyWrittenAlsOffline",
		status: "partial",
		truthfulDescription: "Datei/Hash/Roundtrip werden geprüft.",
		requiredInputs: ["alsPath"],
		risks: "Keine Laufzeitgarantie in Ableton.",
		testCoverage: SET_TESTS,
		nextStep: "Mehr Struktur-Invarianten testen.",
	},
	{
		id: "canVerifyWrittenAlsInAbleton",
		status: "pending_m4l_verify",
		truthfulDescription: "Echte Verifikation nur via Ableton/M4L.",
		requiredInputs: ["running Ableton + bridge"],
		risks: "Ohne Live-Feedback kein verified_real.",
		testCoverage: "In Live, von Hand.",
		nextStep: "Remote verify read-only erweitern.",
	},
];

export function getAlsWriteCapabilities(): AlsWriteCapability[] {
	return structuredClone(CAPABILITIES);
}

export function summarizeAlsWriteCapabilities(capabilities: readonly AlsWriteCapability[] = CAPABILITIES): {
	total: number;
	byStatus: Record<string, number>;
} {
	const byStatus: Record<string, number> = {};
	for (const { status } of capabilities) byStatus[status] = (byStatus[status] ?? 0) + 1;
	return { total: capabilities.length, byStatus };
}
