import { statSync } from "node:fs";
import { join } from "node:path";
import { applicationRoot } from "../../src/services/applicationRoot.ts";
import { CUE_RACKS, type CuePad, GUIDE_PREFIX } from "../../src/writers/cues/cuePads.ts";
import { complete, fill } from "../template/fragments.ts";

const sampleRate = 48_000;
const wavHeaderBytes = 44;
const bytesPerFrame = 2;

/** The drum rack devices, by their place below assets/. */
export function drumRackFiles(): Record<string, string> {
	return Object.fromEntries(
		Object.entries(CUE_RACKS).map(([name, { title, pads }]) => [
			`devices/${name}.xml`,
			drumRack(title, pads),
		]),
	);
}

function drumRack(title: string, pads: CuePad[]): string {
	const lowestNote = Math.min(...pads.map((pad) => pad.note));
	const rack = fill("drumRack", {
		title,
		pads: pads.map(drumPad).join(""),
		// Live shows four rows of four pads and counts the rows from the highest note down.
		firstVisibleRow: Math.floor((127 - lowestNote) / 4) - 3,
	});
	return complete(rack);
}

function drumPad({ sound, note }: CuePad, index: number): string {
	const file = `${sound}.wav`;
	const fileSize = statSync(join(applicationRoot, "assets/sounds/gigloom-cues", file)).size;
	const frames = (fileSize - wavHeaderBytes) / bytesPerFrame;
	return fill("drumPad", {
		index,
		selected: index === 0,
		name: sound.replace(GUIDE_PREFIX, ""),
		receivingNote: 128 - note,
		sound,
		file: `Samples/Imported/GigLoomCues/${file}`,
		fileSize,
		sampleRate,
		frames,
		lastFrame: frames - 1,
	});
}
