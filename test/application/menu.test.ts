/*
 * Uses the menu bar by mouse, by shortcut and by keyboard alone, and checks the effect on the
 * setlist, on a text field and on the saved project. The first test is one long session in which
 * the order of the songs and the content of the tempo field carry over from step to step. The
 * second changes settings in one start and looks for them in the next, on the same home folder.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { rockBeat } from "../makeAudio.ts";
import { zipFile } from "../zipFile.ts";
import { createMusiciansHome, openGigLoom, record } from "./musician.ts";
import { dropOnSetlist, startApplication } from "./startApplication.ts";

test("the menu leads to the songs and leaves texts alone", async (context) => {
	const home = createMusiciansHome(context);
	const names = ["Eis", "Feuer", "Wind"];
	for (const name of names) record(join(home, "Stems", name), 120, { Drums: rockBeat });
	// Serves both as the path below the stems folder and as the name in the archive, so the
	// archive has one folder for each song.
	const drums = (name: string) => `${name}/Drums.wav`;
	const archive = join(home, "Tour.zip");
	const files = names.map((name) => ({
		name: drums(name),
		data: readFileSync(join(home, "Stems", drums(name))),
	}));
	writeFileSync(archive, zipFile(files));

	const { page, ...gigLoom } = await openGigLoom(context, home, "de");
	const songs = page.locator(".song-name");
	async function choose(menu: string, entry: string): Promise<void> {
		await page.getByRole("menuitem", { name: menu, exact: true }).click();
		await page.getByRole("menuitem", { name: entry }).click();
	}

	// The dialog for a new project is still open, so the entry must be refused with a hint.
	await choose("Setlist", "Setlist leeren…");
	await page.getByText("Bitte erst den offenen Dialog abschließen.").waitFor();
	const project = await gigLoom.createProject("Tour");
	await dropOnSetlist(page, [archive]);
	await gigLoom.press("choice.manual.ttl");
	await songs.nth(1).click();
	// Feuer, the second song, moves up one place and stays the active one, which matters for the
	// removal at the end.
	await page.keyboard.press("Control+ArrowUp");
	await expect.poll(() => songs.allInnerTexts()).toEqual(["Feuer", "Eis", "Wind"]);

	const tempo = page.getByLabel("BPM");
	await tempo.fill("120 98");
	// In a text field this shortcut has to delete the last word only: "120 98" becomes "120 ",
	// with the space kept.
	await tempo.press("Control+Backspace");
	expect(await tempo.inputValue()).toBe("120 ");
	await page.keyboard.press("Control+s");
	const saved = () => readFileSync(join(project, "GigLoom", "project.gigloom.json"), "utf8");
	// The field still has the focus and a trailing space, yet the number 120 must reach the file.
	await expect.poll(saved).toContain('"bpm": 120');
	await tempo.press("Control+a");
	// Cutting and pasting through the menu has to act on the field that had the focus before the
	// menu was opened. The same text comes back, space included.
	await choose("Bearbeiten", "Ausschneiden");
	await expect.poll(() => tempo.inputValue()).toBe("");
	await choose("Bearbeiten", "Einfügen");
	await expect.poll(() => tempo.inputValue()).toBe("120 ");
	// No mouse here: F10 enters the menu bar, the arrows walk along it and the letter s picks
	// among the entries. Enter follows only once the expected text is shown.
	const keys = ["F10", "ArrowRight", "ArrowRight", "ArrowRight", "s", "s"];
	for (const key of keys) await page.keyboard.press(key);
	await page.getByText("Setlist: Song löschen").waitFor();
	await page.keyboard.press("Enter");
	await page.getByRole("alertdialog").getByText("Song entfernen", { exact: true }).click();
	await expect.poll(() => songs.allInnerTexts()).toEqual(["Eis", "Wind"]);
});

test("settings hold from the click on, for the next start and for new projects", async (context) => {
	const home = createMusiciansHome(context);
	const first = await openGigLoom(context, home, "en");
	await first.page.getByRole("menuitem", { name: "GigLoom" }).waitFor();
	await first.page.keyboard.press("Control+,");
	await first.press("settings.defaultLoc.choose");
	await first.chooseFolder(join(home, "Music"));
	await first.page.getByLabel("Language").selectOption("German");
	await first.page.getByRole("tab", { name: "Build-Defaults" }).click();
	await first.page.getByLabel("Ableton-Version").selectOption("Live 11");
	// Nothing was confirmed or saved before this, so each setting must have been stored when it
	// was chosen.
	await first.close();

	// Not openGigLoom, because that would write the language file anew and hide whether the choice
	// of German was kept.
	const { page, close } = await startApplication(home);
	context.onTestFinished(close);
	await page.getByRole("menuitem", { name: "Datei" }).waitFor();
	await page.getByRole("button", { name: "Mit leerer Setlist starten" }).click();
	expect(await page.getByLabel("Ableton-Version").inputValue()).toBe("Live 11");
});
