import { execFileSync } from "node:child_process";
import { join } from "node:path";

/** A frame of timecode as another program hears it. */
export interface HeardFrame {
	timecode: string;
	/** Where it begins; right within a few samples. */
	sample: number;
	/** Even when its polarity bit is as the standard wants it. */
	polarity: string;
}

/** Compiles a reader around Debian's libltc into a folder. It reads WAV files that `generateLtcWav` wrote. */
export function compileLtcReader(folder: string): (wavFile: string, fps: number) => HeardFrame[] {
	const reader = join(folder, "ltcReader");
	execFileSync("cc", [join(import.meta.dirname, "ltcReader.c"), "-lltc", "-o", reader]);
	return (wavFile, fps) => {
		const lines = execFileSync(reader, [wavFile, String(fps)], { encoding: "utf8" })
			.trimEnd()
			.split("\n");
		return lines.map((line) => {
			const [timecode = "", sample, polarity = ""] = line.split(" ");
			return { timecode, sample: Number(sample), polarity };
		});
	};
}
