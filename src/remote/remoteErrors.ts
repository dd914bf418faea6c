/**
 * Describes failures by code: how grave they are, a German text, a suggestion, and whether a retry
 * or the user can help. Two tables hold short rows; `define` turns them into full records, taking
 * the code from the key and the severity from the table. All records, and the one for unknown
 * errors, go into one map when the module loads. Lookups read that map and fall back to the
 * unknown error, so they return a definition for whatever code they get.
 */
export interface RemoteErrorDefinition {
	/**
	 * The key in the map. `createProtocolError` puts the caller's code over it, so an error built
	 * on the fallback can carry a code that the map lacks.
	 */
	code: string;
	/**
	 * Set by the table that a row stands in: moving a row to the other table changes it.
	 */
	severity: "blocker" | "warning";
	/**
	 * Shown when the caller of `createProtocolError` gives no message of its own.
	 */
	message: string;
	suggestion: string;
	/** Whether it can help to try again. */
	retryable: boolean;
	/**
	 * Independent of `retryable`: a missing track is for the user to fix, but trying again does
	 * not help.
	 */
	userFixable: boolean;
}

/**
 * The order counts. The two flags at the end have the same type, so the compiler does not notice
 * when they are swapped.
 */
type Row = [message: string, suggestion: string, retryable: boolean, userFixable: boolean];

/**
 * No row here is retryable. A code may stand in only one of the two tables: the map keeps the
 * later entry, so a warning of the same name would replace the blocker.
 */
const BLOCKERS: Record<string, Row> = {
	remote_protocol_mismatch: [
		"Remote Protocol Version ist inkompatibel.",
		"Remote Adapter/CORE auf kompatible Version aktualisieren.",
		false,
		false,
	],
	remote_project_mismatch: [
		"Remote Projekt-ID passt nicht.",
		"Richtiges Projekt in Ableton öffnen.",
		false,
		true,
	],
	remote_build_mismatch: [
		"Remote Build-ID passt nicht.",
		"Build neu erzeugen oder korrektes Set öffnen.",
		false,
		true,
	],
	remote_missing_capability: [
		"Erforderliche Remote Capability fehlt.",
		"Capability im Adapter/Core bereitstellen oder Workflow anpassen.",
		false,
		false,
	],
};

/**
 * Flags differ from row to row here. `remote_timeout` may pass on a second try, while
 * `remote_invalid_message`, which the UDP bridge uses for datagrams it rejects, is not retryable.
 */
const WARNINGS: Record<string, Row> = {
	remote_core_version_mismatch: [
		"M4L Core Version weicht ab.",
		"Core-Version prüfen und angleichen.",
		true,
		true,
	],
	remote_script_version_mismatch: [
		"Remote Script Version weicht ab.",
		"Remote Script aktualisieren.",
		true,
		true,
	],
	remote_handshake_timeout: [
		"Handshake-Timeout.",
		"Adapter/Core Verbindung prüfen und erneut verbinden.",
		true,
		true,
	],

	remote_transport_unavailable: [
		"Remote Transport ist nicht verfügbar.",
		"Auf Local/Mock ausweichen oder Adapter verbinden.",
		true,
		true,
	],
	remote_transport_command_failed: [
		"Remote Transport-Befehl fehlgeschlagen.",
		"Befehl prüfen und erneut senden.",
		true,
		true,
	],
	remote_invalid_locator: ["Ungültige Locator/Zeit-Position.", "Locator prüfen.", false, true],
	remote_song_not_found: ["Song auf Remote-Seite nicht gefunden.", "Setlist-Sync prüfen.", false, true],
	remote_position_out_of_range: [
		"Position außerhalb des erlaubten Bereichs.",
		"Beat/Locator prüfen.",
		false,
		true,
	],

	remote_verify_unavailable: [
		"Remote Verify nicht verfügbar.",
		"Local Verify verwenden oder Adapter verbinden.",
		true,
		true,
	],
	remote_verify_failed: [
		"Remote Verify fehlgeschlagen.",
		"Verify erneut starten und Adapterstatus prüfen.",
		true,
		true,
	],
	remote_track_missing: ["Track fehlt im Remote-Set.", "Template/Tracks prüfen.", false, true],
	remote_clip_missing: ["Clip fehlt im Remote-Set.", "Build/Placement prüfen.", false, true],
	remote_marker_missing: ["Marker fehlt im Remote-Set.", "Marker-Plan prüfen.", false, true],
	remote_tempo_mismatch: ["Tempo weicht von BuildPlan ab.", "Tempo-Events prüfen.", false, true],
	remote_routing_mismatch: ["Routing weicht vom Template ab.", "Routing-Konfiguration prüfen.", false, true],
	remote_automation_mismatch: ["Automation weicht vom Plan ab.", "Automation-Plan prüfen.", false, true],

	remote_patch_unsupported: [
		"Patch-Job wird vom Remote nicht unterstützt.",
		"Patch manuell ausführen oder Adapter erweitern.",
		false,
		true,
	],
	remote_patch_failed: ["Patch-Job fehlgeschlagen.", "Patch-Details prüfen.", true, true],
	remote_patch_partial: ["Patch nur teilweise angewendet.", "Differenz prüfen und nacharbeiten.", true, true],

	remote_timeout: ["Remote-Timeout.", "Verbindung prüfen und erneut versuchen.", true, true],
	remote_invalid_message: [
		"Ungültige Remote-Nachricht.",
		"Nachrichtenformat gegen Contract prüfen.",
		false,
		false,
	],
	remote_adapter_disconnected: ["Remote Adapter ist getrennt.", "Adapter verbinden.", true, true],
};

/**
 * Stands in the map under its own code and is also the fallback, so both ways lead to the same
 * object.
 */
const UNKNOWN_ERROR: RemoteErrorDefinition = {
	code: "remote_unknown_error",
	severity: "warning",
	message: "Unbekannter Remote-Fehler.",
	suggestion: "Logs prüfen.",
	retryable: true,
	userFixable: false,
};

/** Everything that can go wrong on the link to the device in Live. */
export const REMOTE_ERROR_CODES: ReadonlyMap<string, RemoteErrorDefinition> = new Map(
	[...define("blocker", BLOCKERS), ...define("warning", WARNINGS), UNKNOWN_ERROR].map((definition) => [
		definition.code,
		definition,
	]),
);

/** A code that nobody defined counts as an unknown error. */
export function getRemoteErrorDefinition(code: string | null | undefined): RemoteErrorDefinition {
	// The map knows only its own entries, so a code like "constructor" gets the fallback and not
	// an inherited member, as it would from a plain object.
	return REMOTE_ERROR_CODES.get(code ?? "") ?? UNKNOWN_ERROR;
}

/**
 * A function declaration, so the map above can already call it while the module loads.
 */
function define(
	severity: RemoteErrorDefinition["severity"],
	rows: Record<string, Row>,
): RemoteErrorDefinition[] {
	// The row of `remote_clip_missing` under "warning" becomes a record with that code, that
	// severity, its two texts, `retryable` false and `userFixable` true.
	return Object.entries(rows).map(([code, [message, suggestion, retryable, userFixable]]) => {
		return { code, severity, message, suggestion, retryable, userFixable };
	});
}
