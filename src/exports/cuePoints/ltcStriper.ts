import { randomUUID } from "node:crypto";
import { rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { generateLtcWav } from "../../writers/timecode/ltcAudio.ts";
import type { SlotTimecode } from "../../writers/timecode/slotPlanner.ts";
import { type AudioScript, runAudioScript } from "../audioScript.ts";
import type { MixMeta } from "../mixRecords.ts";

const STRIPER: AudioScript = {
	title: "LTC striper",
	file: "stripe_ltc.py",
	variable: "GIGLOOM_STRIPE_SCRIPT",
};

/** Puts a song's timecode on one of the two channels of its audio. Rejects with the reason. */
export async function defaultStripeLtc(
	programWavPath: string,
	timecode: { start: SlotTimecode; fps: number; durationSeconds: number; channel: "left" | "right" },
): Promise<MixMeta> {
	const { start, fps, durationSeconds, channel } = timecode;
	const { hh: hours, mm: minutes, ss: seconds, ff: frames } = start;
	const ltcWavPath = join(tmpdir(), `gigloom_ltc_${randomUUID()}.wav`);
	try {
		const startTimecode = { hours, minutes, seconds, frames };
		generateLtcWav({ filePath: ltcWavPath, durationSeconds, fps, startTimecode });
		return await runAudioScript(STRIPER, [programWavPath], programWavPath, [
			...["--program", programWavPath, "--ltc", ltcWavPath, "--ltc-channel", channel],
		]);
	} finally {
		rmSync(ltcWavPath, { force: true });
	}
}
