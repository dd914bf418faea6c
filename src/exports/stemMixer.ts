import { resolve } from "node:path";
import { type AudioScript, runAudioScript } from "./audioScript.ts";
import { MIX_PARAMS_DEFAULT, type MixMeta } from "./mixRecords.ts";

export interface MixOptions {
	targetSampleRate?: number;
	targetBitDepth?: number;
	targetPeakDbfs?: number;
}

const MIXER: AudioScript = { title: "Stem mixer", file: "mix_stems.py", variable: "GIGLOOM_MIX_SCRIPT" };

/** Mixes the stems into one stereo file; rejects with the reason when there is none. */
export async function defaultMixStemViaPython(
	stemPaths: readonly string[],
	outputPath: string,
	options: MixOptions = {},
): Promise<MixMeta> {
	// A full path never looks like an option.
	const stems = stemPaths.map((path) => resolve(path));
	const {
		targetSampleRate = MIX_PARAMS_DEFAULT.sampleRate,
		targetBitDepth = MIX_PARAMS_DEFAULT.bitDepth,
		targetPeakDbfs = MIX_PARAMS_DEFAULT.peakDbfs,
	} = options;
	return runAudioScript(MIXER, stems, outputPath, [
		...["--stems", ...stems, "--rate", String(targetSampleRate)],
		...["--bit-depth", String(targetBitDepth), "--target-peak-dbfs", String(targetPeakDbfs)],
	]);
}
