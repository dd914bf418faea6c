import { randomUUID } from "node:crypto";
import { rmSync } from "node:fs";
import { generateLtcWav } from "../../writers/timecode/ltcAudio.ts";
import type { SlotTimecode } from "../../writers/timecode/slotPlanner.ts";
import { type AudioScript, runAudioScript } from "../audioScript.ts";
import type { MixMeta } from "../mixRecords.ts";

const STRIPER: AudioScript = {
	title: "LTC striper",
	file: "stripe_ltc.py",
	variable: "GIGLOOM_STRIPE_SCRIPT",
};

/** Copies a song's audio with its timecode on one of the two channels. Rejects with the reason. */
export async function stripeTimecode(
	programWavPath: string,
	outputPath: string,
	timecode: { start: SlotTimecode; fps: number; durationSeconds: number; channel: "left" | "right" },
): Promise<MixMeta> {
	const { start, fps, durationSeconds, channel } = timecode;
	const { hh: hours, mm: minutes, ss: seconds, ff: frames } = start;
	const ltcWavPath = `${programWavPath}.${randomUUID()}.ltc.wav`;
	try {
		const startTimecode = { hours, minutes, seconds, frames };
		generateLtcWav({ filePath: ltcWavPath, durationSeconds, fps, startTimecode });
		return await runAudioScript(STRIPER, [programWavPath], outputPath, [
			...["--program", programWavPath, "--ltc", ltcWavPath, "--ltc-channel", channel],
		]);
	} finally {
		rmSync(ltcWavPath, { force: true });
	}
}
