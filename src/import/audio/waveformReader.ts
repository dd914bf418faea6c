import { mapOnAllCores } from "../../services/workers.ts";
import { openRecording } from "./openRecording.ts";
import { decodeBlocks, type Recording } from "./sampleBlocks.ts";
import { samples } from "./sampleFormats.ts";
import { framesPerPeak, highestLevel, scaleToLoudest, WAVEFORM_PEAKS } from "./waveform.ts";

/** The work of a moment, but not on the thread that answers the page. */
export async function getWaveform(path: string): Promise<number[] | null> {
	const [peaks = null] = await mapOnAllCores<string, number[] | null>("waveform", [path]);
	return peaks;
}

/** The waveform of a file's first channel; null where there are no samples to be read. */
export function readWaveform(path: string): number[] | null {
	return openRecording(path, (file, recording) => scaleToLoudest(readPeaks(file, recording)));
}

function readPeaks(file: number, recording: Recording): number[] {
	const { frames, channels } = recording;
	const step = framesPerPeak(frames);
	const peaks = new Array<number>(WAVEFORM_PEAKS).fill(0);
	for (const { blockStart, inBlock } of decodeBlocks(file, recording)) {
		const blockEnd = blockStart + inBlock;
		for (let frame = blockStart; frame < blockEnd; ) {
			const index = Math.floor(frame / step);
			if (index >= WAVEFORM_PEAKS) return peaks;
			const end = Math.min(blockEnd, (index + 1) * step);
			const peak = highestLevel(
				samples,
				(frame - blockStart) * channels,
				(end - blockStart) * channels,
				channels,
			);
			peaks[index] = Math.max(peaks[index] ?? 0, peak);
			frame = end;
		}
	}
	return peaks;
}
