import { mkdirSync, readFileSync, renameSync, utimesSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { expect, test } from "vitest";
import { readAlsXml } from "../../src/live-set/setFile.ts";
import { decodeXml, findTagBlocks, readAttrValue } from "../../src/live-set/tagBlocks.ts";
import { chord, type Pattern, play, rockBeat, Tape } from "../makeAudio.ts";
import { readShow } from "../readShow.ts";
import { createMusiciansHome, openGigLoom } from "./musician.ts";
import { dropOnSetlist, PATIENCE_MS } from "./startApplication.ts";

const STEMS = { Drums: rockBeat, Keys: chord([57, 60, 64]) };

/** All files of a bounce have the same time. */
function bounce(folder: string, bpm: number, seconds: number, stems: Record<string, Pattern[]>): void {
	mkdirSync(folder, { recursive: true });
	for (const [name, patterns] of Object.entries(stems)) {
		const path = join(folder, `${name}.wav`);
		writeFileSync(path, play(new Tape(seconds, 22050), [patterns], { bpm }).toWav());
		utimesSync(path, 1e9, 1e9);
	}
}

/** What the set plays in each clip. */
function readPlayedAudio(alsPath: string): Map<string, Buffer> {
	const clips = Array.from(findTagBlocks(readAlsXml(alsPath), "AudioClip"), ({ content }) => {
		const [name = "", path = ""] = ["Name", "RelativePath"].map((member) => readAttrValue(content, member));
		return [name, readFileSync(join(dirname(alsPath), decodeXml(path)))] as const;
	});
	return new Map(clips);
}

test("stems that were bounced anew, shorter, faster or swapped, are noticed and played", async (context) => {
	const home = createMusiciansHome(context);
	const [fire = "", ice = ""] = ["1 Feuer", "2 Eis"].map((song) => join(home, "Stems", song));
	const stemsOfIce = { Guitar: chord([50, 53, 57]), Bass: chord([38], [0, 1, 2, 3]), Snare: rockBeat };
	bounce(fire, 100, 40, STEMS);
	bounce(ice, 120, 16, stemsOfIce);
	const { page, texts, ...gigLoom } = await openGigLoom(context, home, "en");
	const project = await gigLoom.createProject("Tour");
	await dropOnSetlist(page, [join(home, "Stems")]);
	await gigLoom.press("choice.analyse.ttl");
	await page.getByText(texts["settings.general"]).waitFor();
	await gigLoom.exportShow();
	await page.keyboard.press("Escape");
	const tempos = page.locator(".song-tempo");
	expect(await tempos.allInnerTexts()).toEqual(["100", "120"]);
	// They are heard at once while the master is being mixed.
	const drumsAreLoaded = page.waitForRequest(/media.*Drums/);
	await gigLoom.openSong("Feuer", "tab.sections");
	await gigLoom.press("sec.add");
	await page.getByLabel("Stem", { exact: true }).selectOption("Drums");
	const oldDrums = (await drumsAreLoaded).url();

	bounce(fire, 140, 24, STEMS);
	renameSync(join(ice, "Guitar.wav"), join(ice, "Old guitar.wav"));
	renameSync(join(ice, "Bass.wav"), join(ice, "Guitar.wav"));
	renameSync(join(ice, "Old guitar.wav"), join(ice, "Bass.wav"));
	const newDrumsAreLoaded = page.waitForRequest((request) => {
		return /media.*Drums/.test(request.url()) && request.url() !== oldDrums;
	});
	await page.evaluate(() => dispatchEvent(new Event("focus")));
	await newDrumsAreLoaded;
	await page.getByTitle(texts["status.title"]).click();
	await page.getByText("Stems have changed since the analysis: Feuer.").waitFor();
	await gigLoom.press("sidebar.analyzeNew");
	await expect.poll(() => tempos.allInnerTexts(), { timeout: PATIENCE_MS }).toEqual(["140", "120"]);
	const doubt = page.getByText("Stems have changed since the sections were set by hand: Feuer.");
	await page.getByTitle(texts["status.title"]).click();
	await gigLoom.press("grouphints.seen");
	await doubt.waitFor({ state: "detached" });
	await page.getByTitle(texts["status.title"]).click();

	await gigLoom.exportShow();
	const alsPath = join(project, "Tour.als");
	expect(readShow(alsPath)).toMatchObject({
		"Drums 1": ["8–64 Drums", "132–164 Snare"],
		CLICK: ["8–64 CLICK — Feuer: 56", "132–164 CLICK — Eis: 32"],
	});
	const stems = [
		...Object.keys(STEMS).map((name) => join(fire, name)),
		...Object.keys(stemsOfIce).map((name) => join(ice, name)),
	];
	const played = readPlayedAudio(alsPath);
	for (const stem of stems) expect(played.get(basename(stem))).toEqual(readFileSync(`${stem}.wav`));
});
