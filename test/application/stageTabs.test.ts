import { join } from "node:path";
import { expect, test } from "vitest";
import { readAlsXml } from "../../src/live-set/setFile.ts";
import { findTagBlocks, readAttrValue } from "../../src/live-set/tagBlocks.ts";
import { collectTopLevelTracks, findTrackByName } from "../../src/live-set/tracks.ts";
import { CUE_RACKS, GUIDE_PREFIX } from "../../src/writers/cues/cuePads.ts";
import { readShow } from "../readShow.ts";
import { readAutomation, readManual } from "../setAutomation.ts";
import { createMusiciansHome, openGigLoom, saveProject } from "./musician.ts";

/** What a track's drum rack plays: "12 Chorus". */
function readNotes(xml: string, rack: keyof typeof CUE_RACKS): string[] {
	const sounds = new Map(
		CUE_RACKS[rack]?.pads.map(({ note, sound }) => [String(note), sound.replace(GUIDE_PREFIX, "")]),
	);
	const notes = Array.from(findTagBlocks(xml, "MidiClip")).flatMap(({ content: clip }) =>
		Array.from(findTagBlocks(clip, "KeyTrack")).flatMap(({ content }) =>
			Array.from(content.matchAll(/<MidiNoteEvent Time="([^"]+)"/g), ([, time]) => ({
				beat: Number(readAttrValue(clip, "CurrentStart")) + Number(time),
				sound: sounds.get(readAttrValue(content, "MidiKey") ?? ""),
			})),
		),
	);
	return notes.sort((a, b) => a.beat - b.beat).map(({ beat, sound }) => `${beat} ${sound}`);
}

function readStage(alsPath: string) {
	const tracks = collectTopLevelTracks(readAlsXml(alsPath));
	const xmlOf = (name: string) => findTrackByName(tracks, name)?.xml ?? "";
	const decibels = readAutomation(xmlOf("Drums 1"), "Volume")?.map((event) => {
		return (20 * Math.log10(Number(event.split(":")[1]))).toFixed(1);
	});
	return {
		locators: readShow(alsPath).locators,
		clicks: readNotes(xmlOf("CLICK"), "clickRack"),
		cues: readNotes(xmlOf("Guide +GUIDE"), "guideRack"),
		counts: readNotes(xmlOf("Guide +LOOPGUIDE"), "loopguideRack"),
		drumsDb: decibels?.at(-1),
		keysOn: readManual(xmlOf("Inst 1"), "Speaker"),
	};
}

test("what the tabs of a song say is what happens on stage", async (context) => {
	const home = createMusiciansHome(context);
	const project = saveProject(home);
	const { page, texts, ...gigLoom } = await openGigLoom(context, home, "en");
	await gigLoom.press("btn.openProject");
	await gigLoom.chooseFolder(project);
	const flip = (name: keyof typeof texts) => page.getByRole("switch", { name: texts[name] }).click();
	const openTab = (name: keyof typeof texts) => page.getByRole("tab", { name: texts[name] }).click();
	const refrain = page.locator(".row", { hasText: "Refrain" });
	const exportAgain = async () => {
		expect(await gigLoom.exportShow()).toContain(texts["export.done.title"]);
		await page.keyboard.press("Escape");
		return readStage(join(project, "Tour.als"));
	};
	await flip("ableset.label");

	await gigLoom.openSong("Feuer", "tab.click");
	await page.getByRole("button", { name: "1/8" }).click();
	await page.getByRole("combobox", { name: texts["click.countin.name"] }).selectOption("2 bars");
	await refrain.getByLabel(texts["click.cue"]).selectOption("Chorus");
	await refrain.getByLabel(texts["click.cueLead"]).selectOption(texts["click.cueLead.fourBars"]);

	await openTab("tab.ableton");
	await flip("aset.writeSectionLocators.name");
	await flip("aset.nosong.name");
	await page.getByTitle("Orange").click();
	await page.getByLabel(texts["aset.tags.name"]).fill("#zugabe, leise");
	await page.getByLabel(texts["aset.desc.name"]).fill("Capo 2");
	await refrain.getByLabel(texts["aset.quickJump"]).click();
	await refrain.getByLabel(texts["aset.loop"]).fill("4");
	await refrain.getByLabel(texts["aset.pause"]).click();

	await openTab("tab.volume");
	await page.getByLabel(texts["vol.loudnessNormalize.label"]).check();
	await page.getByLabel(texts["vol.genre.label"]).selectOption("Pop");
	const target = page.getByLabel(texts["vol.loudnessTarget.label"]);
	expect(await target.inputValue()).toBe("-9");
	await target.fill("-12");
	await page.getByRole("slider", { name: "Drums" }).fill("-6");
	await page.getByRole("button", { name: "MUTE" }).last().click();

	const onStage = await exportAgain();
	expect(onStage).toMatchObject({
		locators: [
			"4 Feuer [orange] [nosong] {Capo 2} #zugabe #leise",
			"28 >> Refrain +PAUSE +LOOP:4",
			"44 SONG END",
		],
		cues: ["9 2", "10 3", "11 4", "12 Chorus", "25 2", "26 3", "27 4"],
		counts: ["32 REPEAT", "33 TWO", "34 THREE", "35 FOUR"],
		// 2 dB up from -14 LUFS to the target
		drumsDb: "-4.0",
		keysOn: "false",
	});
	expect(onStage.clicks.slice(0, 3)).toEqual(["12 Brix Click up", "12.5 click 8th", "13 Brix Click down"]);

	await openTab("tab.stems");
	// Where a song was delivered twice, only the folders tell which is which.
	await page.getByTitle(join(home, "Stems", "Keys.wav")).waitFor();
	const roleOfKeys = page.getByLabel(`${texts["stems.role"]}: Keys.wav`);
	await roleOfKeys.selectOption("Bass");

	// Without AbleSet nothing loops, and the intro is announced
	await page.getByRole("button", { name: texts["detail.close"] }).click();
	await flip("ableset.label");
	const classic = await exportAgain();
	expect(classic.locators).toEqual(["4 01 Feuer", "44 STOP - Feuer"]);
	expect(classic.cues).toEqual(["8 Intro", "12 Chorus"]);
	expect(classic.counts).toEqual(["9 TWO", "10 THREE", "11 FOUR", "25 TWO", "26 THREE", "27 FOUR"]);
	expect(readShow(join(project, "Tour.als"))).toMatchObject({ "Bass 1": [expect.stringMatching(/ Keys$/)] });

	await gigLoom.openSong("Feuer", "tab.stems");
	await roleOfKeys.selectOption("Keys");
	await openTab("tab.click");
	await flip("click.generate.name");
	await flip("click.intro.name");
	await page.getByRole("combobox", { name: texts["click.countin.name"] }).selectOption("0 bars");
	await refrain.getByLabel(texts["click.cue"]).selectOption(texts["click.noCue"]);
	await openTab("tab.volume");
	await page.getByLabel(texts["vol.loudnessNormalize.label"]).uncheck();
	await gigLoom.press("vol.reset.label");
	await page.getByRole("button", { name: "MUTE" }).last().click();
	await page.getByRole("button", { name: texts["detail.close"] }).click();
	await flip("ableset.label");
	await gigLoom.openSong("Feuer", "tab.ableton");
	// The pause and the loop stay stored
	await flip("aset.writeSectionLocators.name");
	await flip("aset.nosong.name");
	await page.getByTitle(texts["aset.color.none"]).click();
	await page.getByLabel(texts["aset.tags.name"]).fill("");
	await page.getByLabel(texts["aset.desc.name"]).fill("");
	expect(await exportAgain()).toEqual({
		locators: ["4 Feuer", "36 SONG END"],
		clicks: [],
		cues: [],
		counts: [],
		drumsDb: "-3.0",
		keysOn: "true",
	});
});
