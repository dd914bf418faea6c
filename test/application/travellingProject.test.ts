import { readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { balladBeat, chord, rockBeat } from "../makeAudio.ts";
import { listSamples } from "../readShow.ts";
import { zipFile } from "../zipFile.ts";
import { createMusiciansHome, openGigLoom, record } from "./musician.ts";
import { dropOnSetlist, PATIENCE_MS } from "./startApplication.ts";

const DURATION = { timeout: 2 * PATIENCE_MS };

test(
	"a show keeps its songs when its project goes elsewhere and their own folders are gone",
	DURATION,
	async (context) => {
		const home = createMusiciansHome(context);
		const stems = join(home, "Stems");
		record(join(stems, "Feuer"), 120, { Drums: rockBeat, Keys: chord([57, 60, 64]) });
		record(join(stems, "Eis"), 100, { Bass: chord([50], [0, 1, 2, 3]) });
		const read = (name: string) => readFileSync(join(stems, name));
		const [drums, keys, bass] = ["Feuer/Drums.wav", "Feuer/Keys.wav", "Eis/Bass.wav"].map(read);
		const archive = join(home, "Eis.zip");
		writeFileSync(archive, zipFile([{ name: "Eis/Bass.wav", data: bass }]));
		rmSync(join(stems, "Eis"), { recursive: true });

		const show = [drums, bass];
		const expectWholeShow = (alsPath: string) => {
			const samples = listSamples(alsPath).map((path) => readFileSync(path));
			for (const stem of show) expect(samples.some((sample) => stem?.equals(sample))).toBe(true);
		};
		const first = await openGigLoom(context, home, "en");
		const tour = await first.createProject("Tour");
		record(join(tour, "Wind"), 110, { Drums: rockBeat });
		await dropOnSetlist(first.page, [stems, archive, join(tour, "Wind")]);
		await first.press("choice.analyse.ttl");
		await first.page.getByText(first.texts["settings.general"]).waitFor();
		await first.exportShow();
		expectWholeShow(join(tour, "Tour.als"));
		await first.close();

		const renamed = join(home, "Music", "Tour 2027");
		renameSync(tour, renamed);
		rmSync(stems, { recursive: true });
		const samples = listSamples(join(renamed, "Tour.als"));
		record(join(renamed, "Wind"), 110, { Drums: balladBeat });
		show.push(readFileSync(join(renamed, "Wind/Drums.wav")));
		for (const copy of samples) if (keys?.equals(readFileSync(copy))) rmSync(copy);
		const { page, texts, ...second } = await openGigLoom(context, home, "en");
		await second.press("btn.openProject");
		await second.chooseFolder(renamed);
		await page.locator(".status").click();
		await page.getByText("Source file is missing: Keys.wav").waitFor();
		await page.locator(".status").click();
		for (const song of ["Feuer", "Eis"]) {
			await second.openSong(song, "tab.sections");
			await page.locator('.wave polygon[points*=","]').waitFor({ state: "attached" });
		}
		expect(await second.exportShow()).toContain("Drums.wav");
		expectWholeShow(join(renamed, "Tour.als"));
		await page.keyboard.press("Escape");

		await page.keyboard.press("Control+Shift+s");
		await page.getByLabel(texts["np.name"]).fill("Winter");
		await second.press("saveAs.save");
		await page.getByRole("dialog").waitFor({ state: "detached" });
		const projectFile = readFileSync(join(renamed, "GigLoom", "project.gigloom.json"), "utf8");
		expect(JSON.parse(projectFile)).toMatchObject({ name: "Tour" });
		rmSync(renamed, { recursive: true });
		await second.exportShow();
		expectWholeShow(join(home, "Music", "Winter", "Winter.als"));
	},
);
