import { twoDigits } from "../../core/text.ts";
import { formatDurationMSS } from "../../live-set/ableSetNotation.ts";
import type { SlotPlan } from "../../writers/timecode/slotPlanner.ts";
import { csvEscape } from "../csvEscape.ts";
import type { MixMeta } from "../mixRecords.ts";
import type { LightshowOptions, LightshowSongResult, SkipReason } from "./lightshowRecords.ts";

// The three files beside the songs: for the operator, for programs, for spreadsheets.

export const LIGHTSHOW_BUNDLE_VERSION = 1;

interface InfoMeta extends Omit<LightshowOptions, "startTcHms" | "frameRate" | "slotMinutesOverride"> {
	nowIso: string;
}

const SKIPPED: Record<SkipReason, string> = {
	no_musical_stems: "nur technische Spuren",
	silent_stems: "keine Spur klingt",
	empty_slot: "leerer Slot",
};

export function buildInfoTxt(
	plan: SlotPlan,
	songs: readonly LightshowSongResult[],
	{ nowIso, gigloomVersion, targetSampleRate, targetBitDepth }: InfoMeta,
): string {
	const warnings = allWarnings(plan, songs);
	const lines = [
		...heading("GIG LOOM — Lightshow Export", "="),
		fact("Erstellt:", nowIso),
		...(gigloomVersion ? [fact("GigLoom-Version:", gigloomVersion)] : []),
		fact("Bundle-Schema:", `v${LIGHTSHOW_BUNDLE_VERSION}`),
		"",
		...heading("SLOT-KONVENTION", "-"),
		fact("Slot-Größe:", `${plan.slotMinutes} Minuten pro Song (${plan.slotStrategy})`),
		fact("Auto-resolved:", plan.autoResolved ? "ja" : "nein (User-Override)"),
		...(plan.escalated
			? [fact("Eskaliert:", "ja — der Slot wurde gegenüber dem numSongs-Default verkleinert.")]
			: []),
		fact("Frame-Rate:", plan.frameRateLabel),
		fact("Start-TC:", plan.startTc?.hms ?? "—"),
		fact("Audio-Format:", `${targetSampleRate} Hz / ${targetBitDepth}-bit Stereo WAV`),
		"",
		...heading("SETLIST", "-"),
		...songs.map(describeSong),
		"",
		...heading("WARNUNGEN", "-"),
		...(warnings.length > 0 ? warnings.map((warning) => `• ${warning}`) : ["(keine)"]),
		"",
	];
	return `${lines.join("\n")}\n`;
}

function allWarnings(plan: SlotPlan, songs: readonly LightshowSongResult[]): string[] {
	return [...plan.warnings, ...songs.flatMap((song) => song.warnings)];
}

function heading(text: string, line: string): string[] {
	return [text, line.repeat(text.length)];
}

function fact(label: string, value: string): string {
	return label.padEnd(20) + value;
}

function describeSong(song: LightshowSongResult): string {
	const number = twoDigits(song.slotIndex + 1);
	const columns = [song.songName.padEnd(32), song.filename.padEnd(40), describeState(song)].join("  ");
	const ownTimecode = song.hasOwnTimecode ? ", eigener Timecode" : "";
	return `[${number}]  ${song.tcStart.hms}   ${columns}${ownTimecode}`;
}

function describeState({ skipReason, error, status, mixMeta }: LightshowSongResult): string {
	if (skipReason) return `ÜBERSPRUNGEN (${SKIPPED[skipReason]})`;
	if (status === "failed") return `FEHLER: ${error || "unbekannt"}`;
	return mixMeta ? describeMix(mixMeta) : "ok";
}

function describeMix({ output_duration_seconds, stems = [], peak_after_limit_dbfs }: MixMeta): string {
	const duration = formatDurationMSS(output_duration_seconds) ?? "—";
	const peak = peak_after_limit_dbfs === undefined ? "—" : `${peak_after_limit_dbfs.toFixed(1)} dBFS`;
	return `${duration}, ${stems.length} Stems, Peak ${peak}`;
}

export function buildInfoJson(
	slotPlan: SlotPlan,
	songs: readonly LightshowSongResult[],
	meta: InfoMeta,
): string {
	const bundleVersion = LIGHTSHOW_BUNDLE_VERSION;
	const { nowIso: createdAt, gigloomVersion, targetSampleRate, targetBitDepth, targetPeakDbfs } = meta;
	const warnings = allWarnings(slotPlan, songs);
	const audio = { targetSampleRate, targetBitDepth, targetPeakDbfs };
	const info = { bundleVersion, createdAt, gigloomVersion, slotPlan, audio, songs, warnings };
	return `${JSON.stringify(info, null, 2)}\n`;
}

export function buildInfoCsv({ songSlots }: SlotPlan, songs: readonly LightshowSongResult[]): string {
	const rows = songSlots.map(({ slotIndex, songName, tcStart, filename }) => {
		const { ok, error, status, mixMeta } = songs[slotIndex] ?? {};
		const duration = mixMeta?.output_duration_seconds?.toFixed(3);
		const timecode = [tcStart.hms, tcStart.filename, tcStart.frames];
		return [slotIndex + 1, songName, ...timecode, duration, filename, ok, error, status];
	});
	const header =
		"song_number,song_title,tc_start_hms,tc_start_filename,tc_start_frames,duration_seconds,filename,ok,error,status";
	return [header, ...rows.map((row) => row.map(csvEscape).join(",")), ""].join("\n");
}
