import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { runLocalVerifyScan } from "../../src/build/records/verifyScan.ts";
import { chord, rockBeat } from "../makeAudio.ts";
import { findMissingSamples, readShow } from "../readShow.ts";
import { createMusiciansHome, openGigLoom, record } from "./musician.ts";
import { dropOnSetlist, PATIENCE_MS } from "./startApplication.ts";

describe.concurrent("a musician", { timeout: 2 * PATIENCE_MS }, () => {
	test.for(["de", "en"] as const)("makes a show of a dropped folder, in %s", async (language, context) => {
		const home = createMusiciansHome(context);
		record(join(home, "Stems/01 Straße & Söhne"), 120, { Drums: rockBeat, Keys: chord([57, 60, 64]) });
		record(join(home, "Stems/02 50% $& #1"), 100, { Drums: rockBeat, Bass: chord([50], [0, 1, 2, 3]) });
		const first = await openGigLoom(context, home, language);
		const { page, texts } = first;

		const project = await first.createProject("Tournee „Süd“ 2026");
		await dropOnSetlist(page, [join(home, "Stems")]);
		await first.press("choice.analyse.ttl");
		await page.getByText(texts["settings.general"]).waitFor();
		expect(await page.locator(".song-tempo").allInnerTexts()).toEqual(["120", "100"]);
		await first.openSong("50% $& #1", "tab.placement");
		await page.getByRole("switch").click();
		await page.getByLabel(texts["place.gapAria"]).fill("4");
		const report = await first.exportShow();
		expect(report.split("\n\n")).toEqual([
			texts["export.done.title"],
			"Tournee „Süd“ 2026",
			`${texts["export.reveal.other"]}\n${texts["export.openAbleton"]}`,
		]);

		const alsPath = join(project, "Tournee „Süd“ 2026.als");
		expect(readShow(alsPath)).toMatchObject({
			"Drums 1": ["8–40 Drums", "60–86.667 Drums"],
			"Inst 1": ["8–40 Keys"],
			"Bass 1": ["60–86.667 Bass"],
			locators: ["4 01 Straße & Söhne", "40 STOP - Straße & Söhne", "56 02 50% $& #1", "88 STOP - 50% $& #1"],
			tempo: ["-63072000:120", "4:120", "55.999:120", "56:100"],
		});
		expect(findMissingSamples(alsPath)).toEqual([]);
		expect(runLocalVerifyScan({ projectPath: project }).blockers).toEqual([]);

		// Closed, opened again and found as it was left
		await page.keyboard.press("Escape");
		const shown = await page.locator("body").innerText();
		await first.close();
		const projectFile = join(project, "GigLoom", "project.gigloom.json");
		const saved = readFileSync(projectFile, "utf8");
		const second = await openGigLoom(context, home, language);
		await second.press("btn.openProject");
		await second.chooseFolder(project);
		await second.openSong("50% $& #1", "tab.placement");
		expect(await second.page.locator("body").innerText()).toBe(shown);
		await second.close();
		expect(readFileSync(projectFile, "utf8")).toBe(saved);
	});

	test("learns why an export failed, mends it and goes on", async (context) => {
		const home = createMusiciansHome(context);
		record(join(home, "Stems/Feuer"), 120, { Drums: rockBeat });
		const { page, texts, ...gigLoom } = await openGigLoom(context, home, "en");
		const project = await gigLoom.createProject("Tour");
		await dropOnSetlist(page, [join(home, "Stems")]);
		await gigLoom.press("choice.manual.ttl");
		await gigLoom.openSong("Feuer", "tab.bpm");
		await page.getByLabel("BPM").fill("120");

		const samples = join(project, "Samples");
		rmSync(samples, { recursive: true });
		writeFileSync(samples, "in the way");
		expect(await gigLoom.exportShow()).toMatch(/^Export failed\n+.*Tour\/Samples/);
		rmSync(samples);
		await gigLoom.press("export.retry");
		await page.getByText(texts["export.done.title"]).waitFor();
	});

	test("keeps the keyboard's place in the window", async (context) => {
		const home = createMusiciansHome(context);
		for (const name of ["Eis", "Feuer", "Wind"]) record(join(home, "Stems", name), 120, { Drums: rockBeat });
		const { page, ...gigLoom } = await openGigLoom(context, home, "en");
		await gigLoom.createProject("Tour");
		await dropOnSetlist(page, [join(home, "Stems")]);
		await gigLoom.press("choice.manual.ttl");
		/** Gives what the keyboard stands on then. */
		const type = async (...keys: string[]) => {
			for (const key of keys) await page.keyboard.press(key);
			return page.evaluate(() => document.activeElement?.textContent?.trim());
		};
		await page.locator(".song-name").first().focus();
		expect(await type("ArrowDown")).toBe("Feuer");
		await page.locator(".pane .title").focus();
		expect(await type("Enter", "G", "l", "u", "t", "Enter")).toBe("Glut");

		const tempo = page.getByLabel("BPM");
		await tempo.focus();
		await type("8", "7", ",", "5", "Enter", "ArrowUp", "9", "Escape");
		expect(await tempo.inputValue()).toBe("88.5");

		await page.locator(".song-remove").nth(1).focus();
		expect(await type("Enter", "Escape", "Enter", "Tab", "Enter")).toBe("Wind");
		expect(await page.locator(".song-name").allInnerTexts()).toEqual(["Eis", "Wind"]);
	});
});
