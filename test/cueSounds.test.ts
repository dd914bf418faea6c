import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { applicationRoot } from "../src/services/applicationRoot.ts";
import { CUE_RACKS } from "../src/writers/cues/cuePads.ts";
import { drumRackFiles } from "../tools/cues/drumRacks.ts";

const assets = join(applicationRoot, "assets");
const soundsFolder = join(assets, "sounds/gigloom-cues");

test("the shipped drum racks are what their program makes of the shipped sounds", () => {
	const changed = Object.entries(drumRackFiles()).filter(
		([place, content]) => readFileSync(join(assets, place), "utf8") !== content,
	);
	expect(changed.map(([place]) => place)).toEqual([]);
});

test("every pad has its sound, which begins at once", () => {
	const pads = Object.values(CUE_RACKS).flatMap((rack) => rack.pads);
	expect(readdirSync(soundsFolder).sort()).toEqual(pads.map(({ sound }) => `${sound}.wav`).sort());
	const late = pads.filter(({ sound }) => {
		const file = readFileSync(join(soundsFolder, `${sound}.wav`));
		const frames = new Int16Array(file.buffer.slice(file.byteOffset + 44, file.byteOffset + file.length));
		const peak = frames.reduce((highest, frame) => Math.max(highest, Math.abs(frame)), 0);
		return frames.findIndex((frame) => Math.abs(frame) > peak / 20) > 0.002 * 48_000;
	});
	expect(late).toEqual([]);
});
