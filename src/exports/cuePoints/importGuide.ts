import type { SlotPlan } from "../../writers/timecode/slotPlanner.ts";
import type { CuePointsOptions, CuePointsSong } from "./cuePointsRecords.ts";

/** Tells the operator how to load the bundle into the cue-point tool. */
export function buildImportGuide(
	{ slotStrategy, slotMinutes, startTc, songSlots }: SlotPlan,
	songs: readonly CuePointsSong[],
	{ frameRate, stripeLtc, ltcChannel }: CuePointsOptions,
): string {
	const title = "GIG LOOM → CuePoints export";
	const isHourSongNumber = slotMinutes === 60 && startTc?.hms === "01:00:00:00";
	const offsets = songSlots.map(({ slotIndex, tcStart, songName }) => {
		const ownTimecode = songs[slotIndex]?.hasOwnTimecode ? "   (own timecode in the set)" : "";
		return `        ${tcStart.hms}   ${songName}${ownTimecode}`;
	});
	const striped = [
		`Note: this is the opt-in STRIPED variant — LTC is baked onto the ${ltcChannel} channel.`,
		"Route that channel to your LTC output. The per-track Offset above is still required",
		"for the cue import (CuePoints does not derive it from the striped LTC).",
		"",
	];
	const lines = [
		title,
		"=".repeat(title.length),
		"",
		`Frame rate: ${frameRate} fps   ·   Slot strategy: ${slotStrategy}   ·   Start TC: ${startTc?.hms}`,
		"",
		"Layout — one CuePoints TRACK per song. Per song:",
		"  • Songs/<name>_<TC>.wav      — the song's program audio (stereo)",
		"  • Cues/<n>_<name>_<TC>.csv   — section markers as cues (absolute timecode)",
		"",
		"IMPORTANT: CuePoints does NOT read the start timecode from the audio file.",
		"You set each track's Offset once; CuePoints then generates the LTC from it.",
		"",
		"Load the whole show into CuePoints:",
		`  1. New project. In Settings, set the default track frame rate to ${frameRate} fps.`,
		"  2. Drag ALL files from Songs/ into the track list at once",
		"     → one track per song is created.",
		`  3. For EACH track, set its Offset to the value below and framerate to ${frameRate} fps`,
		`     (Offset is also encoded in each filename${isHourSongNumber ? "; HH = song number" : ""}):`,
		"",
		...offsets,
		"",
		"  4. For each track: File > Import CuePoints From File > To Current Track > CSV/TAB…",
		"     and pick the matching file in Cues/. The cue timecodes use the same Offset,",
		"     so every cue lands in bounds.",
		"",
		"Why the Offset matters: CuePoints only imports cues that fall within the track's",
		"time range, and that range is defined by the track Offset — not by the audio.",
		"If the Offset stays at 00:00:00:00, all cues fall out of range and none import.",
		"",
		...(stripeLtc ? striped : []),
	];
	return lines.join("\n");
}
