import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { undoInPage } from "../../src/main/desktop/electron/pageUndo.ts";
import { aiffFile } from "../audioFiles.ts";
import { chord, play, rockBeat, Tape } from "../makeAudio.ts";
import { readShow } from "../readShow.ts";
import { createMusiciansHome, openGigLoom } from "./musician.ts";
import { dropOnSetlist, PATIENCE_MS } from "./startApplication.ts";

const BPM = 120;
const BARS = 32;
const SONG_START_BEAT = 8;

/** Four parts of eight bars, each with a chord of its own. */
function recordSong(folder: string): void {
	const emptyTape = () => new Tape((BARS * 240) / BPM, 22050);
	const drums = play(emptyTape(), [rockBeat], { bpm: BPM });
	const keys = emptyTape();
	for (const [part, root] of [57, 55, 53, 60].entries()) {
		play(keys, [chord([root, root + 4, root + 7])], { bpm: BPM, fromBar: part * 8, toBar: part * 8 + 8 });
	}
	mkdirSync(folder, { recursive: true });
	writeFileSync(join(folder, "Drums.wav"), drums.toWav());
	const data = keys.toWav().subarray(44).swap16();
	writeFileSync(join(folder, "Keys.aiff"), aiffFile({ sampleRate: keys.sampleRate, data }));
}

/** The blocks of the timeline as the set's clips are read: "8–40 Intro". */
function readBlocks(page: Page): Promise<string[]> {
	return page.locator(".block").evaluateAll(
		(blocks, { songStart, songBeats }) =>
			blocks.map((block) => {
				const beatOf = (place: string) =>
					songStart + Math.round(Number(getComputedStyle(block).getPropertyValue(place)) * songBeats);
				return `${beatOf("--from")}–${beatOf("--to")} ${block.getAttribute("title")}`;
			}),
		{ songStart: SONG_START_BEAT, songBeats: BARS * 4 },
	);
}

/** The timeline under the user's hands. */
async function findTimeline(page: Page) {
	const lane = await page.locator(".lane").boundingBox();
	if (!lane) throw new Error("There is no timeline.");
	const at = (bar: number) => [lane.x + (lane.width * bar) / BARS, lane.y + lane.height / 2] as const;
	return {
		click: (bar: number) => page.mouse.click(...at(bar)),
		async drag(fromBar: number, toBar: number, holdMs = 0) {
			await page.mouse.move(...at(fromBar));
			await page.mouse.down();
			await page.waitForTimeout(holdMs);
			await page.mouse.move(...at(toBar), { steps: 3 });
			// By mistake
			await page.keyboard.press("Backspace");
			await page.mouse.up();
		},
	};
}

test("a musician names the parts of a song by ear and finds them in the set", async (context) => {
	const home = createMusiciansHome(context);
	recordSong(join(home, "Stems/Feuer"));
	const first = await openGigLoom(context, home, "en");
	const { page, texts } = first;
	const project = await first.createProject("Tour");
	await dropOnSetlist(page, [join(home, "Stems")]);
	await first.press("choice.analyse.ttl");
	await page.getByText(texts["settings.general"]).waitFor();
	expect(await page.evaluate(undoInPage)).toBe(false);
	await first.openSong("Feuer", "tab.sections");
	const heard = ["8–40 Section 1", "40–72 Section 2", "72–104 Section 3", "104–136 Section 4"];
	expect(await readBlocks(page)).toEqual(heard);

	// Every source plays on from where the last one was, and a jump lands
	const timeline = await findTimeline(page);
	const seconds = async () => {
		const [, minutes, rest] = /(\d+):(\d+)/.exec(await page.locator("output").first().innerText()) ?? [];
		return Number(minutes) * 60 + Number(rest);
	};
	const sources = page.getByLabel("Stem", { exact: true });
	await page.keyboard.press("Space");
	for (const [index, source] of [texts["sec.master"], "Drums", "Keys"].entries()) {
		await sources.selectOption(source);
		const start = 15 * (index + 1);
		await timeline.click(start / 2);
		await expect.poll(seconds, { timeout: PATIENCE_MS }).toBeGreaterThan(start);
		expect(await seconds()).toBeLessThan(start + 15);
	}
	await page.getByLabel("Play", { exact: true }).click();

	await timeline.click(12.1);
	await page.keyboard.press("n");
	await page.getByLabel("Type").selectOption("Chorus");
	await timeline.click(2);
	await page.keyboard.press("Control+r");
	await page.keyboard.type("Don't stop");
	await page.keyboard.press("Enter");
	await timeline.drag(12, 13.1);
	await timeline.drag(2, 14, 500);
	const edited = ["8–40 Chorus 1", "40–60 Section 2", "60–72 Don't stop", ...heard.slice(2)];
	await page.keyboard.press("Control+r");
	await page.keyboard.type("Nobody's");
	await page.keyboard.press("Control+z");
	expect(await readBlocks(page)).toEqual(edited);
	await timeline.click(14);
	await page.keyboard.press("Backspace");
	expect(await readBlocks(page)).toEqual(["8–40 Chorus 1", "40–72 Section 2", ...heard.slice(2)]);
	await first.press("sec.undo");
	expect(await readBlocks(page)).toEqual(edited);
	await page.keyboard.press("Backspace");
	expect(await page.evaluate(undoInPage)).toBe(true);
	// The small letter is what a Mac reports for it.
	await page.keyboard.press("Control+Shift+z");
	expect(await readBlocks(page)).toEqual(edited);

	await first.close();

	// The set has also sections of which the analysis was not sure, and whatever else is edited
	const file = join(project, "GigLoom", "project.gigloom.json");
	writeFileSync(file, readFileSync(file, "utf8").replace(/"confidence": ?0\.\d+/g, '"confidence": 0.44'));
	const second = await openGigLoom(context, home, "en");
	await second.press("btn.openProject");
	await second.chooseFolder(project);
	await second.openSong("Feuer", "tab.sections");
	expect(await readBlocks(second.page)).toEqual(edited);
	await second.page.getByLabel("Type").selectOption("Intro");
	await second.exportShow();
	const { "SECTIONS +CC": clips } = readShow(join(project, "Tour.als"));
	const renamed = ["8–40 Intro", "40–60 Section 2", "60–72 Don't Stop", ...heard.slice(2)];
	expect(clips).toEqual(renamed.map((clip) => `${clip}: 1`));
});
