import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { expect, test } from "vitest";
import { createMusiciansHome, openGigLoom, saveProject } from "./musician.ts";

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
});
