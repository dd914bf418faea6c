export const ISSUE_SEVERITY = { INFO: "info", WARNING: "warning", BLOCKER: "blocker" } as const;

/** What an issue says and who answers for it, unless its producer knows better. */
interface IssueDefinition {
	category: string;
	severity: string;
	title: string;
	message: string;
	suggestion: string;
	/** The area that answers for the finding. */
	source: string;
	userFixable: boolean;
}

/** Issues that share everything but their texts: heading, what is wrong, what to do. */
interface IssueGroup {
	category: string;
	severity: string;
	owner: string;
	texts: Record<string, readonly [title: string, message: string, suggestion: string]>;
}

const { INFO, WARNING, BLOCKER } = ISSUE_SEVERITY;

const groups: readonly IssueGroup[] = [
	{
		category: "build_plan",
		severity: BLOCKER,
		owner: "build_plan",
		texts: {
			build_no_project: [
				"Projekt fehlt",
				"Kein Projekt für BuildPlan vorhanden.",
				"Projekt erstellen oder laden.",
			],
			build_no_songs: [
				"Keine Songs",
				"BuildPlan enthält keine Songs.",
				"Songs importieren und Mapping prüfen.",
			],
			build_plan_internal_error: [
				"Interner BuildPlan Fehler",
				"BuildPlan konnte wegen eines internen Fehlers nicht erstellt werden.",
				"Diagnose-Report prüfen und Eingabedaten validieren.",
			],
		},
	},
	{
		category: "build_plan",
		severity: BLOCKER,
		owner: "mapping",
		texts: {
			build_invalid_mapping: [
				"Ungültiges Mapping",
				"BuildPlan hat kein gültiges Stem-Mapping.",
				"Mapping prüfen und speichern.",
			],
		},
	},
	{
		category: "build_plan",
		severity: BLOCKER,
		owner: "analysis",
		texts: {
			build_stem_validation_blockers: [
				"Stem Validation Blocker",
				"Stem Validation enthält Blocker.",
				"Stem-Blocker beheben oder Settings anpassen.",
			],
		},
	},
	{
		category: "build_plan",
		severity: BLOCKER,
		owner: "template_manifest",
		texts: {
			build_template_manifest_blockers: [
				"Template Manifest Blocker",
				"Template Manifest Verify hat Blocker.",
				"Template/Manifest korrigieren oder Override bewusst setzen.",
			],
			build_missing_required_track: [
				"Required Track fehlt",
				"Ein Required Track fehlt im Template.",
				"Track im Template ergänzen oder Routing anpassen.",
			],
			build_missing_required_group: [
				"Required Group fehlt",
				"Eine Required Group fehlt im Template.",
				"Group im Template ergänzen oder Routing anpassen.",
			],
			build_missing_required_lane: [
				"Required Lane fehlt",
				"Required Lane fehlt.",
				"Lane-Konfiguration prüfen.",
			],
			build_missing_required_bus: [
				"Required Bus fehlt",
				"Ein Required Bus fehlt im Template.",
				"Bus im Template ergänzen oder Routing anpassen.",
			],
		},
	},
	{
		category: "build_plan",
		severity: WARNING,
		owner: "template_routing",
		texts: {
			build_missing_template_config: [
				"Template-Konfig fehlt",
				"Template & Routing Config fehlte, Default wurde verwendet.",
				"Template & Routing speichern.",
			],
			build_lane_overflow: [
				"Lane Overflow",
				"Mehr Stems als konfigurierte Lanes.",
				"Lane Count erhöhen oder Routing anpassen.",
			],
		},
	},
	{
		category: "build_plan",
		severity: WARNING,
		owner: "template_manifest",
		texts: {
			build_template_manifest_missing: [
				"Template Manifest fehlt",
				"Kein Template Manifest gefunden.",
				"Manifest erzeugen oder laden.",
			],
		},
	},
	{
		category: "build_plan",
		severity: WARNING,
		owner: "analysis",
		texts: {
			build_audio_quality_warnings: [
				"Audioqualität prüfen",
				"Stem Validation meldet Warnungen zur Audioqualität.",
				"Betroffene Stems anhören und bei Bedarf neu exportieren.",
			],
			build_unknown_bpm_fallback: [
				"BPM Fallback",
				"BPM unbekannt, Fallback 120 verwendet.",
				"BPM manuell bestätigen.",
			],
		},
	},
	{
		category: "build_plan",
		severity: WARNING,
		owner: "automation",
		texts: {
			build_automation_manual_required: [
				"Automation manuell",
				"Automation ist nur manuell verfügbar.",
				"Automation im Template oder manuell umsetzen.",
			],
			build_automation_unsupported: [
				"Automation nicht unterstützt",
				"Eine geplante Automation wird nicht unterstützt.",
				"Automation in Ableton Live von Hand anlegen oder entfernen.",
			],
		},
	},
	{
		category: "template_manifest",
		severity: BLOCKER,
		owner: "template_manifest",
		texts: {
			manifest_invalid_json: [
				"Manifest ungültig",
				"Template Manifest ist kein gültiges JSON oder unvollständig.",
				"Manifest neu erzeugen oder Datei korrigieren.",
			],
			manifest_missing_template_id: [
				"Template ID fehlt",
				"templateId fehlt im Template Manifest.",
				"templateId ergänzen oder Manifest neu erzeugen.",
			],
			manifest_missing_template_name: [
				"Template Name fehlt",
				"templateName fehlt im Template Manifest.",
				"templateName ergänzen oder Manifest neu erzeugen.",
			],
			manifest_missing_template_version: [
				"Template Version fehlt",
				"templateVersion fehlt im Template Manifest.",
				"templateVersion ergänzen, zum Beispiel 1.0.0.",
			],
			manifest_missing_schema_version: [
				"Schema-Version fehlt",
				"manifestSchemaVersion fehlt im Template Manifest.",
				"Manifest neu erzeugen oder manifestSchemaVersion ergänzen.",
			],
			manifest_unsupported_schema_version: [
				"Schema-Version unsupported",
				"manifestSchemaVersion wird von GIG LOOM nicht unterstützt.",
				"Manifest migrieren oder kompatible Version verwenden.",
			],
			manifest_gigloom_version_incompatible: [
				"GIG LOOM inkompatibel",
				"Manifest ist nicht kompatibel mit aktueller GIG LOOM Version.",
				"Manifest-Range oder App-Version prüfen.",
			],
			manifest_template_profile_id_mismatch: [
				"Template Profil passt nicht",
				"Das Manifest gilt nicht für das aktuelle Template Profil.",
				"Passendes Manifest laden oder compatibleTemplateProfileIds ergänzen.",
			],
			manifest_template_profile_version_incompatible: [
				"Profil-Version inkompatibel",
				"Das Manifest ist nicht kompatibel mit der Version des Template Profils.",
				"Manifest-Range prüfen oder Manifest neu erzeugen.",
			],
			manifest_missing_required_track: [
				"Template-Ziel fehlt (Track)",
				"Das Manifest erwartet einen Required Track, der aktuell nicht gefunden wurde.",
				"Alias zuordnen, Track im Template ergänzen oder im Manifest optional markieren.",
			],
			manifest_missing_required_group: [
				"Template-Ziel fehlt (Group)",
				"Das Manifest erwartet eine Required Group, die aktuell nicht gefunden wurde.",
				"Alias zuordnen, Group im Template ergänzen oder im Manifest optional markieren.",
			],
			manifest_missing_required_lane: [
				"Template-Ziel fehlt (Lane)",
				"Das Manifest erwartet eine Required Lane, die aktuell nicht gefunden wurde.",
				"Lane im Template und im Manifest ergänzen oder Lane Count anpassen.",
			],
			manifest_missing_required_bus: [
				"Template-Ziel fehlt (Bus)",
				"Das Manifest erwartet einen Required Bus, der aktuell nicht gefunden wurde.",
				"Alias zuordnen, Bus im Template ergänzen oder im Manifest optional markieren.",
			],
		},
	},
	{
		category: "template_manifest",
		severity: WARNING,
		owner: "template_manifest",
		texts: {
			manifest_missing: [
				"Manifest fehlt",
				"Kein Template Manifest gefunden.",
				"Manifest erzeugen oder bereitstellen.",
			],
			manifest_template_version_older: [
				"Template Version älter",
				"Das Manifest beschreibt eine ältere Template Version als erwartet.",
				"Template und Manifest aktualisieren.",
			],
			manifest_template_version_newer: [
				"Template Version neuer",
				"Das Manifest beschreibt eine neuere Template Version als erwartet.",
				"GIG LOOM aktualisieren oder passendes Template verwenden.",
			],
			manifest_ableton_version_mismatch: [
				"Ableton Version abweichend",
				"Das Manifest ist für eine andere Ableton Live Version gedacht.",
				"Ableton Version im Projekt und im Manifest abgleichen.",
			],
			manifest_compatibility_unknown: [
				"Kompatibilität unbekannt",
				"Das Manifest sagt nicht vollständig, womit es kompatibel ist.",
				"Kompatible Versionen und Profile im Manifest ergänzen.",
			],
			manifest_migration_recommended: [
				"Manifest-Migration empfohlen",
				"Das Manifest enthält Hinweise zur Migration.",
				"Hinweise lesen und Manifest aktualisieren.",
			],
			manifest_optional_track_missing: [
				"Optionales Template-Ziel fehlt",
				"Ein optionales Ziel wurde nicht gefunden.",
				"Bei Bedarf im Template ergänzen, sonst ignorieren.",
			],
			manifest_output_mismatch: [
				"Output abweichend",
				"Ein Output im Manifest weicht von der erwarteten Zuordnung ab.",
				"Output im Template oder im Manifest angleichen.",
			],
			manifest_lane_count_mismatch: [
				"Lane Count abweichend",
				"Eine Group hat im Manifest eine andere Zahl von Lanes als erwartet.",
				"Lane Count im Routing oder im Manifest angleichen.",
			],
			manifest_version_mismatch: [
				"Manifest-Version abweichend",
				"Die Version des Manifests weicht von der erwarteten Version ab.",
				"Manifest neu erzeugen oder Version prüfen.",
			],
			manifest_profile_mismatch: [
				"Abweichung vom Template Profil",
				"Das Manifest weicht vom Template Profil ab.",
				"Namen im Manifest prüfen und an das Profil angleichen.",
			],
			manifest_routing_mismatch: [
				"Abweichung vom Routing",
				"Das Manifest weicht von Template & Routing ab.",
				"Template & Routing oder Manifest anpassen.",
			],
			manifest_override_used: [
				"Override aktiv",
				"Blocker des Template Manifests werden per Override ignoriert.",
				"Blocker beheben und Override wieder ausschalten.",
			],
		},
	},
	{
		category: "stem_validation",
		severity: BLOCKER,
		owner: "analysis",
		texts: {
			stem_file_unreadable: [
				"Datei nicht lesbar",
				"Eine Stem-Datei ist nicht lesbar.",
				"Datei ersetzen oder reparieren.",
			],
		},
	},
	{
		category: "stem_validation",
		severity: BLOCKER,
		owner: "mapping",
		texts: {
			stem_missing_required_slot: [
				"Required StemSlot fehlt",
				"Einem Song fehlt ein Required StemSlot.",
				"Stem zuordnen oder Required StemSlots in den Validation Settings anpassen.",
			],
		},
	},
	{
		category: "stem_validation",
		severity: WARNING,
		owner: "analysis",
		texts: {
			stem_unsupported_format: [
				"Format nicht erlaubt",
				"Eine Stem-Datei hat ein nicht erlaubtes Format.",
				"Stem als WAV oder AIFF exportieren.",
			],
			stem_non_preferred_format: [
				"Format nicht bevorzugt",
				"Eine Stem-Datei hat ein nicht bevorzugtes Format.",
				"Für die Show WAV oder AIFF verwenden.",
			],
			stem_duration_mismatch: [
				"Längenabweichung",
				"Die Stems eines Songs sind unterschiedlich lang.",
				"Stems mit gleichem Start und Ende exportieren.",
			],
			stem_hard_duration_mismatch: [
				"Starke Längenabweichung",
				"Stem-Längen weichen stark ab.",
				"Falls beabsichtigt: ignorieren.",
			],
			stem_mixed_sample_rate: [
				"Gemischte Sample Rates",
				"Die Stems haben unterschiedliche Sample Rates.",
				"Alle Stems mit derselben Sample Rate exportieren.",
			],
			stem_peak_near_zero: [
				"Peak nahe 0 dBFS",
				"Ein Stem ist fast voll ausgesteuert.",
				"Stem mit mehr Headroom exportieren.",
			],
			stem_clipping_detected: [
				"Clipping erkannt",
				"Ein Stem enthält übersteuerte Samples.",
				"Pegel senken und Stem neu exportieren.",
			],
			stem_leading_silence: [
				"Stille am Anfang",
				"Ein Stem beginnt mit längerer Stille.",
				"Start des Stems prüfen; bei synchronen Stems ignorieren.",
			],
			stem_trailing_silence: [
				"Stille am Ende",
				"Ein Stem endet mit längerer Stille.",
				"Ende des Stems prüfen; bei synchronen Stems ignorieren.",
			],
			stem_audio_quality_unknown: [
				"Audioqualität unbekannt",
				"Die Audioqualität eines Stems wurde nicht geprüft.",
				"Stem Validation erneut ausführen oder Stem anhören.",
			],
			stem_audio_quality_unsupported: [
				"Audioqualität nicht prüfbar",
				"Für das Format eines Stems gibt es keine Prüfung von Peak und Stille.",
				"Für die Prüfung WAV oder AIFF verwenden.",
			],
		},
	},
	{
		category: "stem_validation",
		severity: WARNING,
		owner: "mapping",
		texts: {
			stem_duplicate_slot: [
				"StemSlot doppelt belegt",
				"In einem Song liegen mehrere Stems auf demselben StemSlot.",
				"Doppelte Zuordnungen im Mapping auflösen.",
			],
			stem_missing_recommended_slot: [
				"Empfohlener StemSlot fehlt",
				"Einem Song fehlt ein empfohlener StemSlot.",
				"Stem zuordnen oder Hinweis ignorieren.",
			],
		},
	},
	{
		category: "template_routing",
		severity: BLOCKER,
		owner: "template_routing",
		texts: {
			preset_invalid: [
				"Preset ungültig",
				"Das Preset ist beschädigt oder hat einen unbekannten Typ.",
				"Anderes Preset wählen oder Preset neu speichern.",
			],
			preset_incompatible_profile: [
				"Preset Profil inkompatibel",
				"Das Preset gehört zu einem anderen Template Profil.",
				"Preset für das aktuelle Template Profil verwenden.",
			],
		},
	},
	{
		category: "template_routing",
		severity: WARNING,
		owner: "template_routing",
		texts: {
			preset_version_older: [
				"Preset Version älter",
				"Das Preset stammt von einer anderen Version des Template Profils.",
				"Preset anwenden, Routing prüfen und Preset neu speichern.",
			],
			preset_unknown_fields: [
				"Preset enthält unbekannte Felder",
				"Das Preset enthält Felder, die GIG LOOM nicht kennt.",
				"Herkunft des Presets prüfen oder GIG LOOM aktualisieren.",
			],
			preset_applied_with_warnings: [
				"Preset mit Warnungen angewendet",
				"Das Preset wurde trotz Warnungen angewendet.",
				"Template & Routing prüfen.",
			],
		},
	},
	{
		category: "template_routing",
		severity: WARNING,
		owner: "mapping",
		texts: {
			misc_unrouted_review_required: [
				"Misc ohne Ziel",
				"Misc-Dateien benötigen Zuordnung zu aktivem Ziel.",
				"Bulk-Edit: Misc auf Instrumental/FX/Ignore mappen oder LISTEN ONLY aktivieren.",
			],
		},
	},
	{
		category: "template_health",
		severity: BLOCKER,
		owner: "generator",
		texts: {
			template_health_blocker: [
				"Template nicht verwendbar",
				"Das Template kann so nicht für den Build verwendet werden.",
				"Template-Pfad und .als-Datei prüfen.",
			],
			template_placeholder_detected: [
				"Template Placeholder erkannt",
				"Template enthält MOCK_ALS_PLACEHOLDER.",
				"Echte .als-Datei verwenden.",
			],
		},
	},
	{
		category: "m4l_package",
		severity: WARNING,
		owner: "generator",
		texts: {
			m4l_package_missing_file: [
				"M4L Package unvollständig",
				"Im M4L Package fehlen Dateien.",
				"GIG LOOM neu installieren und Export wiederholen.",
			],
			m4l_amxd_manual_required: [
				".amxd manuell erstellen",
				"Das .amxd Packaging ist manuell erforderlich.",
				"Device in Max for Live öffnen und als .amxd speichern.",
			],
		},
	},
	{
		category: "generator",
		severity: BLOCKER,
		owner: "generator",
		texts: {
			als_template_copy_blocked: [
				"Template-Kopie blockiert",
				"Das Template konnte nicht in den Projektordner kopiert werden.",
				"Template-Datei, Schreibrechte und freien Speicherplatz prüfen.",
			],
		},
	},
	{
		category: "generator",
		severity: WARNING,
		owner: "generator",
		texts: {
			als_write_failed: [
				"Live Set nicht geschrieben",
				"Das Live Set konnte nicht geschrieben werden.",
				"Schreibrechte und freien Speicherplatz prüfen, dann Export wiederholen.",
			],
			als_write_unsupported_operation: [
				"Schritt nicht unterstützt",
				"Ein geplanter Schritt konnte nicht in das Live Set geschrieben werden.",
				"Betroffene Stelle in Ableton Live prüfen und von Hand ergänzen.",
			],
			als_write_pending_verify: [
				"Live Set noch nicht geprüft",
				"Das Live Set wurde noch nicht in Ableton Live geprüft.",
				"Live Set öffnen und vor der Show prüfen.",
			],
		},
	},
	{
		category: "generator",
		severity: INFO,
		owner: "generator",
		texts: {
			als_template_copy_ok: [
				"Template kopiert",
				"Das Template wurde in den Projektordner kopiert.",
				"Keine Aktion nötig.",
			],
			als_write_experimental_success: [
				"Live Set geschrieben",
				"Das Live Set wurde mit dem experimentellen Writer geschrieben.",
				"Live Set öffnen und vor der Show prüfen.",
			],
			als_write_backup_created: [
				"Backup erstellt",
				"Vor dem Schreiben wurde ein Backup des Live Sets erstellt.",
				"Backup behalten, bis das neue Live Set geprüft ist.",
			],
		},
	},
	{
		category: "verify",
		severity: WARNING,
		owner: "verify",
		texts: {
			local_verify_missing_m4l_package: [
				"M4L Package fehlt",
				"Der lokale Verify hat kein M4L Package im Projektordner gefunden.",
				"Export wiederholen.",
			],
		},
	},
	{
		category: "acceptance_report",
		severity: WARNING,
		owner: "verify",
		texts: {
			acceptance_template_not_verified: [
				"Template nicht bestätigt",
				"Das Template ist nicht ohne Einschränkung geprüft.",
				"Template Health Report lesen und Template prüfen.",
			],
			acceptance_m4l_manual_required: [
				"M4L Device manuell einrichten",
				"Das M4L Device muss manuell erstellt und geladen werden.",
				"Device als .amxd speichern und in Ableton Live laden.",
			],
			acceptance_diagnostic_incomplete: [
				"Diagnose unvollständig",
				"Für die Abnahme fehlt mindestens ein Report.",
				"Export wiederholen und fehlende Reports prüfen.",
			],
		},
	},
	{
		category: "acceptance_report",
		severity: INFO,
		owner: "verify",
		texts: {
			acceptance_remote_pending: [
				"Remote Verify offen",
				"Der Remote Verify wurde noch nicht ausgeführt.",
				"M4L Device verbinden und Remote Verify starten.",
			],
			acceptance_als_not_opened: [
				"Live Set noch nicht geöffnet",
				"Das Live Set wurde noch nicht in Ableton Live geöffnet.",
				"Live Set öffnen und vor der Show prüfen.",
			],
		},
	},
	{
		category: "rebuild_plan",
		severity: WARNING,
		owner: "maintenance",
		texts: {
			rebuild_required: [
				"Rebuild nötig",
				"Die Setlist wurde seit dem letzten Build geändert.",
				"Rebuild ausführen.",
			],
			rebuild_build_plan_stale: [
				"BuildPlan veraltet",
				"Der BuildPlan passt nicht mehr zur Setlist.",
				"BuildPlan neu erstellen.",
			],
			rebuild_full_rebuild_recommended: [
				"Vollständiger Rebuild empfohlen",
				"Die Änderungen sind für einen Patch zu umfangreich.",
				"Projekt vollständig neu exportieren.",
			],
			rebuild_remote_patch_unavailable: [
				"Remote Patch nicht verfügbar",
				"Ohne Verbindung zu Ableton Live ist kein Remote Patch möglich.",
				"M4L Device verbinden oder Rebuild ausführen.",
			],
			rebuild_manual_required: [
				"Rebuild manuell",
				"Ein Teil der Änderungen muss manuell übernommen werden.",
				"Betroffene Songs in Ableton Live anpassen.",
			],
			rebuild_high_risk: [
				"Rebuild mit hohem Risiko",
				"Die Änderungen betreffen viele Songs.",
				"Backup anlegen und Live Set nach dem Rebuild vollständig prüfen.",
			],
		},
	},
	{
		category: "rebuild_plan",
		severity: INFO,
		owner: "maintenance",
		texts: {
			rebuild_affected_markers: [
				"Marker betroffen",
				"Der Rebuild ändert Marker.",
				"Marker nach dem Rebuild prüfen.",
			],
			rebuild_affected_automation: [
				"Automation betroffen",
				"Der Rebuild ändert Automation.",
				"Automation nach dem Rebuild prüfen.",
			],
		},
	},
	{
		category: "patch_plan",
		severity: WARNING,
		owner: "maintenance",
		texts: {
			patch_missing_capability: [
				"Capability fehlt",
				"Für den Patch fehlen Capabilities der Verbindung.",
				"M4L Device aktualisieren oder Rebuild ausführen.",
			],
			patch_remote_pending: [
				"Patch wartet auf Remote",
				"Ohne Verbindung zu Ableton Live kann der Patch nicht ausgeführt werden.",
				"M4L Device verbinden und Patch erneut starten.",
			],
			patch_unsupported_operation: [
				"Patch-Schritt nicht unterstützt",
				"Der Patch enthält einen nicht unterstützten Schritt.",
				"Schritt in Ableton Live von Hand ausführen oder Rebuild ausführen.",
			],
			patch_manual_required: [
				"Patch manuell",
				"Der Patch muss manuell ausgeführt werden.",
				"Änderungen in Ableton Live von Hand übernehmen.",
			],
		},
	},
	{
		category: "patch_plan",
		severity: INFO,
		owner: "maintenance",
		texts: {
			patch_requires_verify_after: [
				"Verify nach Patch nötig",
				"Nach dem Patch muss das Live Set geprüft werden.",
				"Nach dem Patch Verify ausführen.",
			],
		},
	},
];

const ISSUE_CODES: ReadonlyMap<string, IssueDefinition> = new Map(
	groups.flatMap(({ category, severity, owner, texts }) =>
		Object.entries(texts).map(([code, [title, message, suggestion]]) => [
			code,
			{
				category,
				severity,
				title,
				message,
				suggestion,
				source: owner,
				userFixable: code !== "build_plan_internal_error",
			},
		]),
	),
);

export function getIssueDefinition(code: string): IssueDefinition | null {
	return ISSUE_CODES.get(code) ?? null;
}
