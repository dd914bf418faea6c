import { peaksOf } from "../../../import/audio/waveform.ts";
import { gigLoom } from "../../bridge.ts";
import { state, updateSectionsEditor } from "../../store.ts";
import { mediaUrl } from "./player.ts";

/** A waveform has room for its outline alone, so that a rough one does. */
const DECODED_SAMPLE_RATE = 8000;

/** The main process reads most files faster than the page could fetch them. */
export async function secComputeWaveform(path: string): Promise<void> {
	const request = { path, projectPath: state.project.path };
	const peaks = (await gigLoom.getWaveform?.(request).catch(() => null)) ?? (await decodeInTurn(path));
	if (!peaks) return;
	const { waveforms } = state.sectionsEditor;
	updateSectionsEditor({ waveforms: { ...waveforms, [path]: waveformOutline(peaks) } });
}

let lastDecoding: Promise<unknown> = Promise.resolve();
/** By path, the address that was decoded. */
const decodedUrls = new Map<string, string>();

/** A decoded song fills a hundred megabytes. */
function decodeInTurn(path: string): Promise<readonly number[] | null> {
	const decoding = lastDecoding.then(() => decode(path)).catch(() => null);
	lastDecoding = decoding;
	return decoding;
}

async function decode(path: string): Promise<number[] | null> {
	const url = await mediaUrl(path);
	if (!url || decodedUrls.get(path) === url) return null;
	const file = await (await fetch(url)).arrayBuffer();
	const audio = await new OfflineAudioContext(1, 1, DECODED_SAMPLE_RATE).decodeAudioData(file);
	decodedUrls.set(path, url);
	return peaksOf(audio.getChannelData(0));
}

/** The points of a polygon as wide as there are peaks and 100 high. */
function waveformOutline(peaks: readonly number[]): string {
	const edge = (side: 1 | -1) => peaks.map((peak, index) => `${index},${(50 + side * peak * 46).toFixed(1)}`);
	return [...edge(-1), ...edge(1).reverse()].join(" ");
}
