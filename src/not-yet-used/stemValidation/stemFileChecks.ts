import type { StemModel } from "../../core/project/stemModel.ts";
import type { ValidationSettings } from "../../core/project/validationSettings.ts";
import type { RecordInput } from "../../core/records.ts";
import type { AudioQuality } from "../../import/fileRecords.ts";
import { UNKNOWN_SONG } from "../../import/songs/songDetector.ts";
import { addIssue, type Findings, note, report } from "./stemFindings.ts";

/** A stem as it comes to the validation: any members of its record, and what a reader of files may add. */
export interface ValidatedStem extends Omit<RecordInput<StemModel>, "audioQuality"> {
	readonly songId?: string | null;
	readonly format?: string | null;
	readonly readErrorCode?: string | null;
	readonly readErrorMessage?: string | null;
	readonly audioQuality?: Partial<AudioQuality> | null;
}

export interface ValidationCheck {
	code: string;
	label: string;
	status: "ok" | "warning" | "blocker" | "unknown";
	expected: string;
	actual: string;
	message: string;
	/** Empty when there is nothing to do. */
	suggestion: string;
}

/** The stem with every value in its one place; 0 for what its file does not tell, null for no measurement. */
export type StemFacts = ReturnType<typeof readStemFacts>;

type Verdict = Pick<ValidationCheck, "status" | "actual" | "message"> & { suggestion?: string };
type Judge = (facts: StemFacts, settings: ValidationSettings, findings: Findings) => Verdict;

const CHECKS: readonly (readonly [code: string, label: string, expected: string, judge: Judge])[] = [
	["file_readable", "Datei lesbar", "lesbar", judgeReadability],
	["preferred_playback_format", "Bevorzugtes Playback-Format", "WAV/AIFF", judgeFormat],
	["file_size", "Dateigröße", "> 0", judgeSize],
	["duration", "Dauer", "> 0", judgeDuration],
	["sample_rate", "Sample Rate", ">= 44100", judgeSampleRate],
	["channels", "Kanäle", "1 oder 2", judgeChannels],
	["bit_depth", "Bit Depth", "16/24/32", judgeBitDepth],
	["leading_silence", "Leading Silence", "kein auffälliger Startversatz", judgeSilence("leading")],
	["trailing_silence", "Trailing Silence", "kein auffälliges Ende", judgeSilence("trailing")],
	["peak_db", "Peak dB", "<= 0 dBFS", judgePeak],
	["clipping", "Clipping", "kein Clipping", judgeClipping],
];

const UNCERTAIN: Verdict = { status: "unknown", actual: "unknown", message: "Nicht sicher prüfbar." };

export function readStemFacts(stem: ValidatedStem, songName: string) {
	const quality = stem.audioQuality ?? {};
	return {
		stem,
		quality,
		songName,
		fileName: stem.originalFileName ?? "",
		slot: stem.assignedStemSlot ?? stem.detectedRole ?? "Misc",
		isTechnical: Boolean(stem.technicalRole) || stem.stemCategory?.toLowerCase() === "technical",
		isReadable: stem.readable !== false,
		format: (stem.format ?? "").trim().toLowerCase(),
		sizeBytes: stem.fileSizeBytes ?? 0,
		durationSeconds: stem.durationSeconds ?? stem.duration ?? 0,
		sampleRate: stem.sampleRate ?? 0,
		channels: stem.channels ?? 0,
		bitDepth: stem.bitDepth ?? 0,
		peakDb: stem.peakDb ?? quality.peakDb ?? null,
		hasClipping: stem.hasClipping ?? quality.hasClipping ?? null,
		clippingSampleCount: stem.clippingSampleCount ?? quality.clippingSampleCount ?? null,
		leadingSilenceMs: stem.leadingSilenceMs ?? quality.leadingSilenceMs ?? null,
		trailingSilenceMs: stem.trailingSilenceMs ?? quality.trailingSilenceMs ?? null,
	};
}

/** All checks of one file, in the order in which they are shown. */
export function checkStemFile(
	facts: StemFacts,
	settings: ValidationSettings,
	findings: Findings,
): ValidationCheck[] {
	const checks = CHECKS.map(([code, label, expected, judge]) => {
		const { status, actual, message, suggestion = "" } = judge(facts, settings, findings);
		return { code, label, status, expected, actual, message, suggestion };
	});
	if (settings.analyzePeakAndSilence && facts.quality.qualityStatus === "unsupported") {
		const text = `Peak/Silence Analyse nicht unterstützt: ${facts.fileName}`;
		note(findings, "warning", text);
		addIssue(findings, "stem_audio_quality_unsupported", "info", text);
	}
	return checks;
}

/** Stops the build only where the set cannot do without the file. */
function judgeReadability(facts: StemFacts, settings: ValidationSettings, findings: Findings): Verdict {
	const { stem, fileName, slot, format, isReadable } = facts;
	if (isReadable) return { status: "ok", actual: "lesbar", message: "Metadaten lesbar." };

	const buildRelevant = inferBuildRelevance(facts);
	const isRequired =
		settings.requireReadableFiles &&
		buildRelevant &&
		stem.reviewStatus?.toLowerCase() === "confirmed" &&
		settings.requiredStemSlots.includes(slot);
	const status = isRequired ? "blocker" : "warning";
	const remark = isRequired ? " (Pflichtslot)" : " und vom Build ausgeschlossen";
	note(findings, status, `Datei nicht lesbar${remark}: ${fileName}`);

	const errors = stem.analysisErrors?.join("|");
	const detectedFormat = format.toUpperCase() || "UNKNOWN";
	const details = `format=${detectedFormat}, readable=false, reason=${errors || "unknown"}`;
	addIssue(findings, "stem_file_unreadable", status, `Datei nicht lesbar: ${fileName} (${details})`, {
		suggestedAction: isRequired
			? "Datei prüfen oder neu exportieren (Pflichtslot build-relevant)."
			: "Datei wurde vom Build ausgeschlossen. Im Expertenmodus prüfen, falls benötigt.",
		fileName: stem.originalFileName ?? null,
		filePath: stem.filePath ?? null,
		detectedFormat,
		readErrorCode: stem.readErrorCode ?? null,
		readErrorMessage: errors || stem.readErrorMessage || null,
		buildRelevant,
		exclusionReason: isRequired ? null : "excluded_from_build_unreadable_non_required",
	});
	return {
		status,
		actual: "nicht lesbar",
		message: "Datei oder Metadaten nicht lesbar.",
		suggestion: "Datei prüfen oder neu exportieren.",
	};
}

/** Whether the set plays the file. */
function inferBuildRelevance({ stem, slot, isTechnical }: StemFacts): boolean {
	const isLeftOut = stem.reviewStatus?.toLowerCase() === "ignored" || ["Ignore", "Misc"].includes(slot);
	return !isLeftOut && !isTechnical && !["", UNKNOWN_SONG].includes((stem.songName ?? "").trim());
}

function judgeFormat({ fileName, format }: StemFacts, settings: ValidationSettings, findings: Findings) {
	if (settings.allowedFormats.includes(format) && settings.preferredFormats.includes(format)) {
		return { status: "ok", actual: format, message: "Bevorzugtes Format." } as const;
	}
	const status = formatStatus(format, settings);
	const name = `(${format.toUpperCase()}): ${fileName}`;
	if (status === "blocker") {
		report(findings, "stem_unsupported_format", status, `Nicht erlaubtes Format ${name}`);
	} else if (status === "warning" && format) {
		report(findings, "stem_non_preferred_format", status, `Nicht bevorzugtes Format ${name}`);
	}
	return {
		status,
		actual: format || "unknown",
		message: "Format gemäß Settings geprüft.",
		suggestion: "Format-Policy im Validation-Tab prüfen.",
	};
}

function formatStatus(format: string, settings: ValidationSettings): "ok" | "warning" | "blocker" {
	if (format && !settings.allowedFormats.includes(format)) return "blocker";
	const isWarningWanted = new Map([
		["mp3", settings.treatMp3AsWarning],
		["m4a", settings.treatM4aAsWarning],
		["flac", settings.treatFlacAsWarning],
	]);
	return isWarningWanted.get(format) === false ? "ok" : "warning";
}

function judgeSize({ fileName, sizeBytes }: StemFacts, _: ValidationSettings, findings: Findings): Verdict {
	if (sizeBytes > 0) return { status: "ok", actual: String(sizeBytes), message: "Dateigröße vorhanden." };
	note(findings, "warning", `Dateigröße fehlt/0: ${fileName}`);
	const message = "Dateigröße fehlt oder ist 0.";
	return { status: "warning", actual: "0", message, suggestion: "Datei prüfen." };
}

function judgeDuration(facts: StemFacts, _: ValidationSettings, findings: Findings): Verdict {
	const { fileName, durationSeconds } = facts;
	if (!(durationSeconds > 0)) return missing(facts, "Dauer unbekannt.", "Metadaten prüfen.");
	if (durationSeconds < 1) note(findings, "warning", `Sehr kurze Datei: ${fileName}`);
	if (durationSeconds > 3600) note(findings, "warning", `Sehr lange Datei: ${fileName}`);
	return { status: "ok", actual: `${durationSeconds.toFixed(3)}s`, message: "Dauer erkannt." };
}

function judgeSampleRate(
	facts: StemFacts,
	{ preferredSampleRates }: ValidationSettings,
	findings: Findings,
): Verdict {
	const { fileName, sampleRate } = facts;
	if (!(sampleRate > 0)) return missing(facts, "Sample Rate unbekannt.", "Datei-Header prüfen.");
	if (preferredSampleRates.length > 0 && !preferredSampleRates.includes(sampleRate)) {
		note(findings, "warning", `Nicht bevorzugte Sample Rate (${sampleRate}): ${fileName}`);
	} else if (sampleRate < 44100) {
		note(findings, "warning", `Ungewöhnlich niedrige Sample Rate (${sampleRate}): ${fileName}`);
	}
	return { status: "ok", actual: String(sampleRate), message: "Sample Rate erkannt." };
}

function judgeChannels(facts: StemFacts, settings: ValidationSettings, findings: Findings): Verdict {
	const { fileName, slot, channels } = facts;
	if (!(channels > 0)) return missing(facts, "Kanäle unbekannt.");
	const isMusic = !["click", "ltc"].includes(slot.toLowerCase());
	const isUnexpected = channels > 2 && settings.warnOnUnexpectedChannelCount;
	const isUnwantedMono = channels === 1 && isMusic && settings.warnOnMonoMusicStems;
	if (isUnexpected) note(findings, "warning", `Ungewöhnliche Kanalanzahl (${channels}): ${fileName}`);
	if (isUnwantedMono) note(findings, "warning", `Mono Music Stem (${channels}ch): ${fileName}`);
	return {
		status: isUnexpected || isUnwantedMono ? "warning" : "ok",
		actual: String(channels),
		message: "Kanäle erkannt.",
		suggestion: channels > 2 ? "Mehrkanal-Datei prüfen." : "",
	};
}

function judgeBitDepth(facts: StemFacts): Verdict {
	const suggestion = "Optional: auf WAV/AIFF mit klarer Bit Depth exportieren.";
	if (!(facts.bitDepth > 0)) return missing(facts, "Bit Depth nicht verfügbar.", suggestion);
	return { status: "ok", actual: String(facts.bitDepth), message: "Bit Depth erkannt." };
}

/** A readable file should have told. */
function missing({ isReadable }: StemFacts, message: string, suggestion = ""): Verdict {
	return { status: isReadable ? "warning" : "unknown", actual: "unbekannt", message, suggestion };
}

const SILENCES = {
	leading: {
		milliseconds: "leadingSilenceMs",
		flag: "hasLeadingSilence",
		limit: "leadingSilenceWarningMs",
		label: "Leading Silence",
		suggestion: "Startpunkt prüfen.",
	},
	trailing: {
		milliseconds: "trailingSilenceMs",
		flag: "hasTrailingSilence",
		limit: "trailingSilenceWarningMs",
		label: "Trailing Silence",
		suggestion: "Ende prüfen.",
	},
} as const;

function judgeSilence(side: "leading" | "trailing"): Judge {
	return ({ stem, quality, fileName, ...facts }, settings, findings) => {
		const { milliseconds, flag, limit, label, suggestion } = SILENCES[side];
		const length = facts[milliseconds];
		const isMarked = stem[flag] ?? null;
		const isFound =
			isMarked || quality.warnings?.includes(`${side}_silence_detected`) || (length ?? 0) > settings[limit];
		if (isFound) report(findings, `stem_${side}_silence`, "warning", `${label}: ${fileName}`);
		if (length === null && isMarked === null) return UNCERTAIN;
		return {
			status: isFound ? "warning" : "ok",
			actual: length === null ? (isFound ? "ja" : "nein") : `${length} ms`,
			message: isMarked ? `${label} erkannt.` : `Kein ${label} markiert.`,
			suggestion: isMarked ? suggestion : "",
		};
	};
}

function judgePeak(
	{ fileName, peakDb }: StemFacts,
	settings: ValidationSettings,
	findings: Findings,
): Verdict {
	if (peakDb === null) {
		const message = settings.analyzePeakAndSilence ? "Peak nicht prüfbar." : "Peak-Analyse deaktiviert.";
		return { status: "unknown", actual: "unknown", message };
	}
	const peak = `${peakDb.toFixed(2)} dB`;
	if (peakDb >= settings.peakWarningDb) {
		report(findings, "stem_peak_near_zero", "warning", `Peak nahe 0dBFS (${peak}): ${fileName}`);
	}
	return { status: "ok", actual: peak, message: "Peak-Wert vorhanden." };
}

function judgeClipping(facts: StemFacts, settings: ValidationSettings, findings: Findings): Verdict {
	const isFound = isClipping(facts, settings);
	const severity = settings.treatClippingAsBlocker ? "blocker" : "warning";
	const suggestion = isFound ? "Datei neu exportieren oder Pegel prüfen." : "";
	if (isFound) report(findings, "stem_clipping_detected", severity, `Clipping erkannt: ${facts.fileName}`);
	if (!isClippingMeasured(facts)) return { ...UNCERTAIN, suggestion };
	if (!isFound) return { status: "ok", actual: "nein", message: "Kein Clipping markiert." };
	return {
		status: severity,
		actual: `${facts.clippingSampleCount ?? 0} samples`,
		message: `Clipping erkannt (Threshold ${settings.clippingThresholdDb} dBFS).`,
		suggestion,
	};
}

export function isClippingMeasured({ hasClipping, clippingSampleCount }: StemFacts): boolean {
	return hasClipping !== null || clippingSampleCount !== null;
}

export function isClipping(
	{ quality, hasClipping, clippingSampleCount }: StemFacts,
	settings: ValidationSettings,
): boolean {
	return (
		hasClipping ||
		quality.warnings?.includes("clipping_detected") ||
		(clippingSampleCount ?? 0) > settings.maxAllowedClippingSamples
	);
}
