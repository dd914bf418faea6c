import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Locator } from "playwright-core";
import type { TestContext } from "vitest";
import { expect, test } from "vitest";
import type { SetlistSong } from "../../src/planning/setlist/setlistSong.ts";
import { Tape } from "../makeAudio.ts";
import { createMusiciansHome, openGigLoom, saveProject } from "./musician.ts";
import { PATIENCE_MS } from "./startApplication.ts";

/** After a burst of changes, the project is saved. */
const SOON = { timeout: PATIENCE_MS };

/** The second of two songs, with all that can be set for it. */
async function openSecondSong(context: TestContext) {
	const home = createMusiciansHome(context);
	const project = saveProject(home);
	const file = join(project, "GigLoom/project.gigloom.json");
	const readProject = () => JSON.parse(readFileSync(file, "utf8"));
	const saved = readProject();
	const [song] = saved.songs;
	const other = { ...song, id: "other", name: "Eis", placementGapBars: 4 };
	other.ableSet = { writeSectionLocators: true };
	writeFileSync(file, JSON.stringify({ ...saved, settings: { ableSet: true }, songs: [song, other] }));

	const gigLoom = await openGigLoom(context, home, "en");
	const { page, texts } = gigLoom;
	await gigLoom.press("btn.openProject");
	await gigLoom.chooseFolder(project);
	await page.getByRole("button", { name: "Eis", exact: true }).click();
	const readSong = (): SetlistSong => readProject().songs.find(({ id }: SetlistSong) => id === "other");
	const openTab = (tab: keyof typeof texts & `tab.${string}`) =>
		page.getByRole("tab", { name: texts[tab], exact: true }).click();
	return { ...gigLoom, readSong, openTab };
}

test("each value stays where it was typed, whichever way its field is left", async (context) => {
	const { page, texts, readSong, openTab } = await openSecondSong(context);
	const loops = page.getByLabel(`${texts["aset.loop"]}:`);
	const fields = {
		"tab.bpm": [
			page.getByLabel("BPM"),
			page.getByLabel(texts["bpm.beats"]),
			page.getByLabel(texts["bpm.beatValue"]),
		],
		"tab.stems": [page.getByLabel(texts["dur.title"])],
		"tab.sections": [page.getByLabel(texts["sec.name"])],
		"tab.ableton": [
			page.getByLabel(texts["aset.tags.name"]),
			page.getByLabel(texts["aset.desc.name"]),
			...[0, 1, 2].map((section) => loops.nth(section)),
		],
		"tab.placement": [page.getByLabel(texts["place.gapAria"])],
	};
	const tabs = Object.entries(fields) as [keyof typeof fields, Locator[]][];

	async function goThrough(name: string, entries: string[], goTo: (field: Locator) => Promise<void>) {
		await page.getByRole("heading").getByTitle(texts["detail.rename"]).click();
		await page.keyboard.type(name);
		const left = [...entries];
		for (const [tab, itsFields] of tabs) {
			await openTab(tab);
			for (const field of itsFields) {
				await goTo(field);
				await page.keyboard.type(left.shift() ?? "");
			}
		}
		const shown: string[] = [];
		for (const [tab, itsFields] of tabs) {
			await openTab(tab);
			for (const field of itsFields) shown.push(await field.inputValue());
		}
		expect(shown).toEqual(entries);
	}

	const first = ["98.5", "6", "8", "3:30", "Anfang", "leise", "Capo 2", "2", "4", "3", "-3"];
	await goThrough("Eis am Stiel", first, async (field) => {
		const steps = await field.evaluate((next) => {
			const stops: (Element | null)[] = [
				...document.querySelectorAll("input, select, button:enabled:not([tabindex='-1'])"),
			];
			return stops.indexOf(next) - stops.indexOf(document.activeElement);
		});
		for (let step = 0; step < steps; step += 1) await page.keyboard.press("Tab");
	});
	await expect.poll(readSong, SOON).toMatchObject({
		name: "Eis am Stiel",
		bpm: 98.5,
		timeSignature: "6/8",
		durationSeconds: 210,
		sections: [{ name: "Anfang" }, { name: "Refrain" }, { name: "Schluss" }],
		ableSet: { tags: ["leise"], description: "Capo 2" },
		placementGapBars: -3,
	});
	expect(Object.values(readSong().sectionLoops ?? {})).toEqual([2, 4, 3]);

	const second = ["120", "3", "4", "4:15", "Beginn", "laut", "Capo 3", "5", "2", "6", "-8"];
	await goThrough("Eis", second, async (field) => {
		await field.click();
		const isText = (await field.getAttribute("inputmode")) === null;
		if (isText) await page.keyboard.press("Control+a");
	});
	await expect.poll(readSong, SOON).toMatchObject({ name: "Eis", bpm: 120, placementGapBars: -8 });
});

test("what is half typed is stored with the project, unless it is no number yet, and goes on", async (context) => {
	const { page, texts, close, readSong, openTab } = await openSecondSong(context);
	const tempo = page.getByLabel("BPM");
	await tempo.dblclick();
	for (const key of ["9", "Control+s", "8", "Control+s"]) await page.keyboard.press(key);
	await expect.poll(() => readSong().bpm, SOON).toBe(98);
	await page.keyboard.type(".5");
	await page.getByRole("menuitem", { name: "Setlist" }).click();
	await page.getByRole("menuitem", { name: "Add Song" }).click();
	await expect.poll(() => readSong().bpm, SOON).toBe(98.5);
	expect(await tempo.inputValue()).toBe("");

	await page.getByRole("button", { name: "Eis", exact: true }).click();
	await page.getByRole("heading").getByTitle(texts["detail.rename"]).click();
	await page.keyboard.type("Eis am ");
	await page.keyboard.press("Control+s");
	await expect.poll(() => readSong().name, SOON).toBe("Eis am");
	await page.keyboard.type("Stiel");
	await tempo.dblclick();
	// Back where it began, with another one stored in between
	await page.keyboard.type("97");
	await page.keyboard.press("ArrowUp");
	await page.keyboard.press("Control+a");
	await page.keyboard.type("98.5");
	await openTab("tab.volume");
	await expect.poll(readSong, SOON).toMatchObject({ name: "Eis am Stiel", bpm: 98.5 });

	// The stems are bounced anew meanwhile, and longer
	await openTab("tab.stems");
	await page.getByLabel(texts["dur.title"]).dblclick();
	await page.keyboard.type("3:");
	const [drums] = readSong().stems;
	writeFileSync(drums?.path ?? "", new Tape(30).toWav());
	await page.evaluate(() => dispatchEvent(new Event("focus")));
	await page.locator(".pane").getByText("0:30").first().waitFor();
	await page.keyboard.type("20");
	await page.keyboard.press("Enter");
	await expect.poll(() => readSong().durationSeconds, SOON).toBe(200);

	await openTab("tab.placement");
	await page.getByLabel(texts["place.gapAria"]).dblclick();
	await page.keyboard.press("Backspace");
	await openTab("tab.bpm");
	await tempo.dblclick();
	// It was to be 105, and then 110
	for (const key of ["1", "0", "Control+s", "Backspace", "Backspace"]) await page.keyboard.press(key);
	await close();
	expect(readSong()).toMatchObject({ bpm: 98.5, placementGapBars: 4 });
});

test("no control takes keys and clicks that are not for it", async (context) => {
	const { page, texts, press, openTab, readSong } = await openSecondSong(context);
	const songs = page.locator(".song-name");
	const loop = page.getByLabel(`${texts["aset.loop"]}: Refrain`);
	// Its lines push the tabs away from under the pointer
	const longName = "Eis am Stiel".repeat(12);
	await page.getByRole("heading").getByTitle(texts["detail.rename"]).click();
	await page.keyboard.type(longName);
	await openTab("tab.ableton");
	await loop.dblclick();
	await page.keyboard.type("4");
	await openTab("tab.volume");
	await page.keyboard.press("Control+z");
	await page.getByRole("menuitem", { name: "Edit" }).click();
	await page.getByRole("menuitem", { name: "Undo" }).click();
	const drums = page.getByRole("slider", { name: "Drums" });
	await drums.focus();
	await page.keyboard.press("Control+ArrowUp");
	await expect.poll(() => songs.allInnerTexts(), SOON).toEqual([longName, "Feuer"]);
	expect(await drums.inputValue()).toBe("-3");
	await openTab("tab.ableton");
	expect(await loop.inputValue()).toBe("4");

	await openTab("tab.sections");
	await page.keyboard.press("Control+o");
	const chooser = page.locator(".chooser");
	await chooser.getByRole("textbox").fill("/nowhere");
	await chooser.locator(".primary").click();
	await chooser.getByText("There is no folder there").waitFor();
	await page.keyboard.press("Backspace");
	expect(await chooser.getByRole("textbox").inputValue()).toBe("/nowher");
	await page.keyboard.press("Escape");
	expect(await page.locator(".block").count()).toBe(3);

	// The next stem comes to the place of the first
	await openTab("tab.stems");
	const removeFirst = page.getByTitle(texts["stems.remove"]).first();
	const readStems = () => readSong().stems.map(({ role }) => role);
	await removeFirst.dblclick();
	await expect.poll(readStems, SOON).toEqual(["Keys"]);
	await removeFirst.click();
	await page.keyboard.press("Control+s");
	await expect.poll(readStems, SOON).toEqual([]);
	await page.keyboard.press("Control+z");
	await press("sec.undo");
	await expect.poll(readStems, SOON).toEqual(["Drums", "Keys"]);
	expect(await page.locator(".notice").count()).toBe(0);

	// What was done last is taken back first, and what was removed long ago stays away
	await removeFirst.click();
	await openTab("tab.sections");
	await page.keyboard.press("Backspace");
	await page.keyboard.press("Control+z");
	await page.keyboard.press("Backspace");
	await page.getByTitle(texts["song.remove"]).last().click();
	expect([await songs.count(), await page.locator(".block").count()]).toEqual([1, 2]);
	await page.keyboard.press("Control+z");
	expect([await songs.count(), await page.locator(".block").count()]).toEqual([2, 2]);
	await page.keyboard.press("Control+z");
	expect(await page.locator(".block").count()).toBe(3);
	await openTab("tab.stems");
	await page.keyboard.press("Control+z");
	await expect.poll(readStems, SOON).toEqual(["Keys"]);

	await page.getByTitle(texts["song.remove"]).last().click();
	await songs.click();
	await page.getByRole("heading").getByTitle(texts["detail.rename"]).click();
	await page.keyboard.type("Festival");
	await page.keyboard.press("Enter");
	await page.keyboard.press("Control+z");
	expect(await songs.count()).toBe(1);
});

test("a song stays where it is dropped, also on a row that has just come under the pointer", async (context) => {
	const { page, texts } = await openSecondSong(context);
	for (let slot = 0; slot < 30; slot += 1) {
		await page.getByRole("button", { name: texts["sidebar.addSlot"] }).click();
	}
	const list = page.locator(".setlist");
	await list.evaluate((element) => element.scrollTo(0, 0));
	const place = await list.boundingBox();
	if (!place) throw new Error("There is no setlist.");
	const x = place.x + 60;
	await page.mouse.move(x, place.y + 20);
	await page.mouse.down();
	await page.mouse.move(x, place.y + place.height - 10, { steps: 2 });
	await page.mouse.up();
	const songs = page.locator(".song-name");
	await expect.poll(() => songs.first().innerText(), SOON).toBe("Eis");
	expect((await songs.allInnerTexts()).indexOf("Feuer")).toBeGreaterThan(5);
});
