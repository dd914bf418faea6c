/*
 * Drives two exports for the people at the desk through the "Datei" menu, reading back the files
 * written as well as the messages shown. The light show goes out first, while the recordings are
 * intact. Then the test damages two songs on disk and exports the cue points, so the order of the
 * two halves matters. Both exports write below the musician's home folder.
 */
import { readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { resolveWritePath } from "../../src/core/project/projectLayout.ts";
import { writeJson } from "../../src/import/projectFs.ts";
import { chord, rockBeat } from "../makeAudio.ts";
import { createMusiciansHome, openGigLoom, record } from "./musician.ts";
import { dropOnSetlist } from "./startApplication.ts";

test("a lighting operator gets the songs, and hears which one is missing", async (context) => {
	const home = createMusiciansHome(context);
	const stems = join(home, "Stems");
	for (const name of ["Eis", "Feuer", "Wind"]) {
		record(join(stems, name), 120, { Drums: rockBeat, Bass: chord([36]) });
	}
	const { page, texts, ...gigLoom } = await openGigLoom(context, home, "de");
	const chooseInMenu = async (entry: string) => {
		await page.getByRole("menuitem", { name: "Datei" }).click();
		await page.getByRole("menuitem", { name: entry }).click();
	};
	const project = await gigLoom.createProject("Tour");
	// The setlist is still empty here, so the entry has to answer with a message.
	await chooseInMenu("Lightshow exportieren…");
	await page.getByText(texts["cue.export.noSongs"]).waitFor();
	await dropOnSetlist(page, [stems]);
	await gigLoom.press("choice.manual.ttl");

	await chooseInMenu("Lightshow exportieren…");
	await gigLoom.press("light.next");
	// The songs lie one hour apart from this start on: Eis at 02, Feuer at 03, Wind at 04. The set
	// itself starts at 01, which brings up the notice awaited below.
	await page.getByLabel(texts["light.start"]).fill("02:00:00:00");
	await gigLoom.press("light.next");
	await page.getByText("Der Timecode des Sets ist ein anderer (Start bei 01:00:00:00)").waitFor();
	await gigLoom.press("light.next");
	await gigLoom.press("np.browse");
	await gigLoom.chooseFolder(home);
	await gigLoom.press("light.export");
	await page.getByText("3 von 3 Songs exportiert").waitFor();
	await gigLoom.press("common.close");
	const lightshow = ["Eis_02-00-00-00.wav", "Feuer_03-00-00-00.wav", "Wind_04-00-00-00.wav"];
	expect(readdirSync(join(home, "Lightshow/Songs"))).toEqual(lightshow);

	// Feuer loses both stems to unreadable content and drops out, while Wind keeps its drums and
	// is still exported, marked as incomplete.
	for (const stem of ["Drums", "Bass"]) writeFileSync(join(stems, `Feuer/${stem}.wav`), "no audio");
	rmSync(join(stems, "Wind/Bass.wav"));
	// There is no file manager.
	writeFileSync(join(home, "bin/xdg-open"), "#!/bin/sh\nexit 3\n");
	// This must be on disk before the export, which compares its 25 fps with the 30 of the cues.
	writeJson(resolveWritePath(project, "exported-files.json"), { ltcFps: 25 });
	await chooseInMenu("CuePoints exportieren…");
	await gigLoom.chooseFolder(home);
	const exported = `2 Song(s) exportiert nach ${home}/CuePoints.`;
	await page
		.getByText(`${exported} Das Set sendet Timecode mit 25 fps, diese Cues sind aber für 30`)
		.waitFor();
	const empty = "Ohne Cues, weil sie noch keine Sektionen haben: Eis, Wind.";
	await page.getByText(`Ohne Audio: Feuer. Unvollständig: Wind. ${empty}`).waitFor();
	await gigLoom.press("err.banner.details");
	await page.getByText(/^Feuer: Quelldatei nicht lesbar: .*\nWind: Quelldatei fehlt: Bass\.wav$/).waitFor();
	// A song that drops out keeps its hour: Wind stays at 03 although Feuer, at 02, has no file.
	expect(readdirSync(join(home, "CuePoints/Songs"))).toEqual(["Eis_01-00-00-00.wav", "Wind_03-00-00-00.wav"]);
	expect(readdirSync(join(home, "CuePoints/Cues"))).toHaveLength(3);
});
