/*
 * Walks through the screens of the application and collects the help key of every marked element
 * it meets, then compares the collection with the help texts. What counts is the union over all
 * stops, so a control that shows up only in a certain state needs a stop of its own. The last part
 * opens the help box itself and checks its text and its place beside the status list.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import english from "../../src/page/help/english.json";
import { chord, rockBeat } from "../makeAudio.ts";
import { createMusiciansHome, openGigLoom, record } from "./musician.ts";
import { dropOnSetlist } from "./startApplication.ts";

test("every control that can be explained is on a screen, and every key on a screen has its text", async (context) => {
	const home = createMusiciansHome(context);
	for (const song of ["Eis", "Feuer"]) {
		record(join(home, "Stems", song), 120, { Drums: rockBeat, Keys: chord([57, 60, 64]) });
	}
	const { page, texts, ...gigLoom } = await openGigLoom(context, home, "en");
	const seen = new Set<string>();
	// Takes in only what is in the page at this moment, so it has to be called again after each
	// step that brings up new controls. Keys seen before do no harm, as the set keeps them once.
	const lookAround = async () => {
		const keys = page
			.locator("[data-help]")
			.evaluateAll((elements) => elements.map((element) => element.dataset.help));
		// An element with an empty key adds an empty string, which has no help text and fails the
		// comparison.
		for (const key of await keys) seen.add(key ?? "");
	};
	await lookAround();
	await gigLoom.createProject("Tour");
	await dropOnSetlist(page, [join(home, "Stems")]);
	await page.getByText(texts["choice.sub"]).waitFor();
	await lookAround();
	await gigLoom.press("choice.analyse.ttl");
	await page.getByRole("switch", { name: texts["ableset.label"] }).click();
	await page.locator(".status").click();
	await lookAround();

	await gigLoom.openSong("Feuer", "tab.bpm");
	await lookAround();
	// The looks before and after a change are both needed, because a control may exist in only one
	// of the two states.
	await gigLoom.press("bpm.half");
	await lookAround();
	await page.getByRole("tab", { name: texts["tab.placement"] }).click();
	await page.getByRole("switch").click();
	await lookAround();
	await page.getByRole("tab", { name: texts["tab.volume"] }).click();
	await page.getByRole("slider").first().fill("-20");
	await lookAround();
	await page.getByRole("tab", { name: texts["tab.sections"] }).click();
	await page.locator(".lane").click();
	// The first section is the whole song
	await gigLoom.press("sec.add");
	await gigLoom.press("sec.add");
	await lookAround();
	await page.keyboard.press("Backspace");
	for (const tab of ["tab.key", "tab.stems", "tab.click", "tab.ableton"] as const) {
		// Looks before it switches, so the first round still sees the sections after the key
		// press, and the last tab needs the extra look below the loop.
		await lookAround();
		await page.getByRole("tab", { name: texts[tab] }).click();
	}
	await lookAround();
	// The MIDI texts are left out, since this walk never opens that tab.
	const isShown = (key: string) => !/midi/.test(key);
	// Equality works both ways: it fails for a control without a text and for a text without a
	// control.
	expect([...seen].sort()).toEqual(Object.keys(english).filter(isShown).sort());

	// The status list and what it says about its button can be read side by side
	const help = page.locator("#help");
	await page.getByRole("button", { name: texts["help.title"] }).click();
	expect(await help.innerText()).toContain(texts["help.howTo"]);
	await page.locator(".status").click();
	const exportButton = page.getByRole("button", { name: texts["status.export"] });
	await exportButton.hover();
	expect(await help.innerText()).toContain(english.export.desc);
	const [list, box] = [await page.locator("#export-status").boundingBox(), await help.boundingBox()];
	// The right edge of the list, its x plus its width, has to lie left of where the help box
	// begins.
	expect((list?.x ?? 0) + (list?.width ?? 0)).toBeLessThan(box?.x ?? 0);
	await page.keyboard.press("Escape");
	await page.keyboard.press("Escape");
	expect(await help.count()).toBe(0);
});
