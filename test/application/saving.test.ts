import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { createSavedProject, createSnapshot } from "../../src/planning/setlist/savedProject.ts";
import { createSetlistSong } from "../../src/planning/setlist/setlistSong.ts";
import { createMusiciansHome, openGigLoom } from "./musician.ts";

test("what could not be saved is not lost without a question, except when the system ends the program", async (context) => {
	const home = createMusiciansHome(context);
	const project = join(home, "Music/Tour");
	const file = join(project, "GigLoom/project.gigloom.json");
	mkdirSync(dirname(file), { recursive: true });
	writeFileSync(
		file,
		JSON.stringify(
			createSnapshot(createSavedProject({ analysisMode: "manual", songs: [createSetlistSong()] })),
		),
	);
	const { page, texts, ...gigLoom } = await openGigLoom(context, home, "en");
	const title = page.locator(".titlebar");
	const sees = (status: "save.status.saved" | "save.status.error") =>
		title.getByText(texts[status]).waitFor();

	await gigLoom.press("btn.openProject");
	await gigLoom.chooseFolder(project);
	await sees("save.status.saved");
	await page.reload();
	await sees("save.status.saved");
	// A new project that was asked for by mistake
	for (const back of ["question.cancel", "np.create"] as const) {
		await page.keyboard.press("Control+n");
		await gigLoom.press(back);
		await page.getByRole("dialog").waitFor({ state: "detached" });
	}

	renameSync(project, `${project} 2026`);
	await gigLoom.press("sidebar.addSlot");
	await sees("save.status.error");
	// The key's release waits behind the question
	const stays = page.waitForEvent("dialog").then((question) => question.dismiss());
	await page.keyboard.press("Control+q");
	await stays;

	renameSync(`${project} 2026`, project);
	await sees("save.status.saved");
	expect(readFileSync(file, "utf8")).toContain('"isEmptySlot": true');

	renameSync(project, `${project} 2026`);
	await gigLoom.press("sidebar.addSlot");
	await sees("save.status.error");
	// Nobody answers
	page.on("dialog", () => {});
	await gigLoom.end();
});
