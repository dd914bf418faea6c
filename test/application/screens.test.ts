import { readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import { expect, test } from "vitest";
import { click, rockBeat } from "../makeAudio.ts";
import { createMusiciansHome, openGigLoom, record, saveProject } from "./musician.ts";
import { dropOnSetlist } from "./startApplication.ts";

const axe = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

interface Barrier {
	id: string;
	impact: string;
	nodes: { html: string }[];
}

test("no screen shuts out somebody who listens to it or sees little", async (context) => {
	const home = createMusiciansHome(context);
	const project = saveProject(home);
	const { page, texts, ...gigLoom } = await openGigLoom(context, home, "de");
	await page.evaluate(axe);
	const barriers: string[] = [];
	async function look(): Promise<void> {
		const found: Barrier[] = await page.evaluate("axe.run().then(({ violations }) => violations)");
		const serious = found.filter(({ impact }) => impact === "serious" || impact === "critical");
		barriers.push(...serious.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`)));
	}

	await look();
	await gigLoom.press("btn.openProject");
	await page.locator(".chooser").waitFor();
	await look();
	await gigLoom.chooseFolder(project);
	for (const theme of ["settings.theme.light", "settings.theme.dark"] as const) {
		await page.keyboard.press("Control+,");
		await page.getByLabel(texts["settings.theme"]).selectOption(texts[theme]);
		await look();
		await page.keyboard.press("Escape");
		await page.locator(".status").click();
		await look();
		await gigLoom.openSong("Feuer", "tab.bpm");
		for (const tab of await page.locator(".head").getByRole("tab").all()) {
			await tab.click();
			await look();
		}
		await page.getByRole("button", { name: texts["detail.close"] }).click();
	}
	expect(barriers).toEqual([]);

	await page.emulateMedia({ forcedColors: "active" });
	const warp = page.getByRole("switch", { name: texts["warp.label"] });
	const pictures: string[] = [];
	for (let click = 0; click < 2; click += 1) {
		await warp.click();
		pictures.push((await warp.screenshot({ animations: "disabled" })).toString("base64"));
	}
	expect(pictures[0]).not.toBe(pictures[1]);
});

test("every control can be reached in the smallest window, enlarged by half", async (context) => {
	const home = createMusiciansHome(context);
	const project = saveProject(home);
	const { page, press, chooseFolder, openSong } = await openGigLoom(context, home, "de");
	await page.setViewportSize({ width: 733, height: 467 });
	/** Up and down, everything scrolls. */
	const countBeyond = (place: string) =>
		page.locator(place).evaluate((element) => {
			const { left, right } = element.getBoundingClientRect();
			const controls = [...element.querySelectorAll("button, input, select")];
			const places = controls.map((control) => control.getBoundingClientRect());
			return places.filter((place) => place.left < left || place.right > right).length;
		});

	await press("btn.openProject");
	const open = await page.locator(".chooser footer .primary").boundingBox();
	expect((open?.y ?? 0) + (open?.height ?? 0)).toBeLessThan(467);
	await chooseFolder(project);
	const beyond = [await countBeyond(".pane")];
	await openSong("Feuer", "tab.bpm");
	for (const tab of await page.locator(".head").getByRole("tab").all()) {
		await tab.click();
		beyond.push(await countBeyond(".pane"));
	}
	expect(beyond).toEqual(beyond.map(() => 0));
});

test.for([1100, 1900])(
	"no notice is so long that it covers a button of what opens beside it, also when it came in a window of %i",
	async (width, context) => {
		const home = createMusiciansHome(context);
		const project = saveProject(home);
		const { page, texts, ...gigLoom } = await openGigLoom(context, home, "de");
		await page.setViewportSize({ width, height: 700 });
		await gigLoom.press("btn.openProject");
		await gigLoom.chooseFolder(project);
		await page.getByRole("button", { name: "Feuer", exact: true }).waitFor();
		record(join(home, "Stems"), 120, { Click: click, "Full Mix": rockBeat });
		for (const name of ["Packed.zip", "../Torn.zip"]) writeFileSync(join(home, "Stems", name), "PK");
		await dropOnSetlist(page, [join(home, "Stems"), join(home, "Torn.zip")]);
		await page.getByText(texts["import.packed"]).waitFor();
		await page.setViewportSize({ width: 1100, height: 700 });
		await page.locator(".status").click();
		await page.locator("#export-status").getByText(texts["status.critical"]).last().click();
		await page.keyboard.press("Control+,");
		await page.locator(".settings footer .button").click();
		expect(await page.locator(".notice").count()).toBe(1);
	},
);
