import { expect, test } from "vitest";
import { classifyStemRole, classifyStemRoleWithContext } from "./stemRoleClassifier.ts";

test.each([
	[
		"Drums",
		"Kick In, Song_Title_Drums, Kick 808, OH L, HiHat, SN btm, Schlagzeug, BeatLoop, Room L, Bassdrum, Floor, Standtom, Drumkit, Drum Set, Handclaps, Trommel, Kick Click, Batería, Batterie, Schlagwerk, Grosse caisse",
	],
	[
		"Bass",
		"Synth Bass, BassSynth, 808s, Sub, Bass DI, Kontrabass, Bassgitarre, Bajo, Baixo, Basgitaar, Kontrabässe",
	],
	[
		"Main Vocals",
		"Song Vocals, Song Vox, Song Lead, LV DBL, LeadVox 2, Hauptstimme, Gesang, Main Voc, LDVOX, Voz, Lead Vox - Key of Am, Lead Vocals with BVs, Solisten",
	],
	[
		"Backing Vocals",
		"BGV Hi, BVs, BGVs 3, Song Backings, Chor, Gang Vox, Harmony 2, BG Vox L, Vox BG, Adlibs, Backing Vocal, BackVox, Backup Vocals, BGVocals, 2. Stimme, Vox Back, Kinderchor",
	],
	[
		"Guitars",
		"Gtr L 2, Song Lead Guitar, Leadgitarre, E-Git 1, AG, Akustikgitarre, Akkustikgitarre, Gtr Room",
	],
	[
		"Keys",
		"Main Keys, Klavier, Song Strings, Staccato Strings, Rhodes, Warm Pad, Orgel, Strings with Choir, Piano mit Gesang",
	],
	[
		"MidHighs",
		"Lead Synth, Accordion, Piccolo, Horn Sections, Bläser, Solist Violine, Orchester mit Chor, Song Title, ",
	],
	[
		"Backing Track",
		"Playback, Zuspieler, Backing Track, Halbplayback, Bandmix, Mix ohne Klick, Mix no Vocals, Song minus Vox, Song without backing vocals, Song sans voix",
	],
	[
		"Master",
		"Full Mix, Main Mix, Gesamtmix, Premaster, Original Track, Reference, Ref, Rough, Song 2024, Vollplayback, Mix mit Gesang, Song with backing vocals, Song con coros, Playback + Chor, Instrumental mit Gesang",
	],
	["FX", "FX 1, Riser"],
	["Misc", "Other, Master_other, Home (Full Mix)_(Other)"],
])("%s: %s", (role, names) => {
	for (const name of names.split(", ")) {
		const found = classifyStemRole(`${name}.wav`);
		expect([name, found.role, found.technicalRole]).toEqual([name, role, null]);
	}
});

test.each([
	[
		"click",
		"Click",
		"Click Song, click_8th, Klick, Metronom, Klickspur, CLK, Klicks, Claqueta, Clic, Metrónomo, Vorklick, homeclick, Klik, Clique, Metronoom",
	],
	["ltc", "LTC", "LTC_010000_30fps, SMPTE"],
	["timecode", "LTC", "Timecode 25fps, TimeCode, Time Code"],
	[
		"cue",
		"Guide Vocals",
		"Song Cue, Count-In, Talkback, Ansage, Einzähler, Einzaehler, Contagem, Conteggio, Aftellen, Souffleur",
	],
	["guide", "Guide Vocals", "Guide Vox, Guida"],
	["loop_guide", "Guide Vocals", "Loop Guide"],
	["sections_cc", "MidHighs", "SECTIONS +CC"],
])("%s is technical: %s %s", (technicalRole, role, names) => {
	for (const name of names.split(", ")) {
		expect([name, classifyStemRole(`${name}.wav`)]).toEqual([
			name,
			expect.objectContaining({ role, technicalRole, stemCategory: "technical" }),
		]);
	}
});

test("the folder speaks where the name says nothing", () => {
	const inFolder = (folderPath: string, fileName: string) =>
		classifyStemRoleWithContext({ folderPath, fileName });
	expect(inFolder("Stems/Drums", "Take 3.wav")).toMatchObject({ role: "Drums", confidence: "medium" });
	expect(inFolder("Show/Click", "Take 3.wav")).toMatchObject({ role: "Click", stemCategory: "technical" });
	expect(inFolder("Stems/Bass", "Kick Take.wav").role).toBe("Drums");
	expect(inFolder("Playbacks/Synths", "Take 3.wav").role).toBe("MidHighs");
});
