/*
 * Gives the tests a musician's computer: a home folder, recordings, a saved project and a window
 * with the actions of its user. A test usually creates the home first, fills it with record or
 * saveProject, and then opens the window on it with openGigLoom. The actions find buttons and
 * fields by the texts of the chosen language, so a test names text keys and the same action works
 * in German and English.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import type { TestContext } from "vitest";
import type { Language } from "../../src/core/language.ts";
import english from "../../src/page/texts/english.json";
import german from "../../src/page/texts/german.json";
import { MORE_TEXTS } from "../../src/page/texts/moreTexts.ts";
import { createSetlistSong, type SetlistSong } from "../../src/planning/setlist/setlistSong.ts";
import { chord, type Pattern, play, rockBeat, Tape } from "../makeAudio.ts";
import { createHome, removeHome, startApplication } from "./startApplication.ts";

/**
 * The folder goes away when the test is finished, whether it passed or not. Vitest runs such
 * callbacks in reverse order, so a window opened later is closed before its home is removed.
 */
export function createMusiciansHome({ onTestFinished }: TestContext): string {
	const home = createHome();
	onTestFinished(() => removeHome(home));
	return home;
}

/**
 * Writes one WAV file for each entry, named after its key. Folders are created as needed, and a
 * file of the same name is overwritten, so recording twice into one folder replaces the stems.
 */
export function record(folder: string, bpm: number, stems: Record<string, Pattern[]>): void {
	mkdirSync(folder, { recursive: true });
	for (const [name, patterns] of Object.entries(stems)) {
		writeFileSync(join(folder, `${name}.wav`), play(new Tape(16), [patterns], { bpm }).toWav());
	}
}

/** A song of eight bars as an analysis leaves it, in a project of its own. */
export function saveProject(home: string): string {
	record(join(home, "Stems"), 120, { Drums: rockBeat, Keys: chord([57, 60, 64]) });
	const stems = ["Drums", "Keys"].map((role) => ({
		id: role,
		fileName: `${role}.wav`,
		path: join(home, "Stems", `${role}.wav`),
		role,
		volumeDb: -3,
		volumeDbAuto: -3,
		volumeDbSource: "auto" as const,
	}));
	const sections = ["Strophe", "Refrain", "Schluss"].map((name, index) => {
		// The sections join without a gap and fill the 16 seconds. At 120 BPM a bar of four beats
		// lasts 2 seconds, so they are 4, 2 and 2 bars long.
		return {
			name,
			startSeconds: [0, 8, 12][index] ?? 0,
			endSeconds: [8, 12, 16][index] ?? 0,
			confidence: 0.8,
		};
	});
	const song: SetlistSong = createSetlistSong({
		name: "Feuer",
		bpm: 120,
		bpmSource: "audio",
		analysisSource: "audio",
		durationSeconds: 16,
		integratedLufs: -14,
		stems,
		sections,
	});
	// The same place that createProject gives for the name "Tour", so a test uses one or the other
	// within a home.
	const project = join(home, "Music/Tour");
	mkdirSync(join(project, "GigLoom"), { recursive: true });
	writeFileSync(
		join(project, "GigLoom/project.gigloom.json"),
		JSON.stringify({
			kind: "gigloom-project",
			name: "Tour",
			phase: "ready",
			analysisMode: "auto",
			songs: [song],
		}),
	);
	return project;
}

/** The open window, and what its user does there, going by the words that it shows. */
export async function openGigLoom({ onTestFinished }: TestContext, home: string, language: Language) {
	// Where both sources have the same key, the text from MORE_TEXTS wins.
	const texts = { de: { ...german, ...MORE_TEXTS.de }, en: { ...english, ...MORE_TEXTS.en } }[language];
	const userData = join(home, ".config", "GigLoom");
	mkdirSync(userData, { recursive: true });
	// Must be written before the start, so that the window comes up in this language whatever the
	// system's is.
	writeFileSync(join(userData, "gigloom-language.json"), JSON.stringify({ language }));
	const { page, close, end } = await startApplication(home);
	onTestFinished(close);

	// Takes the key of a text, not the text itself, so a mistyped key is a type error.
	const press = (text: keyof typeof texts) => page.getByRole("button", { name: texts[text] }).click();

	// Expects the folder chooser to be open already. The footer has to show the folder's name
	// before the click, or the button could still confirm the folder chosen before.
	async function chooseFolder(path: string): Promise<void> {
		const dialog = page.locator(".chooser");
		await dialog.getByRole("textbox").fill(path);
		await dialog.getByRole("textbox").press("Enter");
		await dialog.locator("footer").getByText(basename(path), { exact: true }).waitFor();
		await dialog.locator("footer .primary").click();
	}

	// Works only while the dialog for a new project is open, and returns when it has gone. The
	// path is put together here from the name, not read from the window.
	async function createProject(name: string): Promise<string> {
		await page.getByLabel(texts["np.name"]).fill(name);
		await press("np.browse");
		await chooseFolder(join(home, "Music"));
		await press("np.create");
		await page.getByRole("dialog").waitFor({ state: "detached" });
		return join(home, "Music", name);
	}

	// The type admits only keys that begin with "tab.", which keeps other texts from being used as
	// a tab.
	async function openSong(name: string, tab: keyof typeof texts & `tab.${string}`): Promise<void> {
		await page.getByRole("button", { name, exact: true }).click();
		await page.getByRole("tab", { name: texts[tab] }).click();
	}

	/** Gives what the dialog says in the end; before, it has no button. */
	async function exportShow(): Promise<string> {
		await page.locator(".statusbar .status").click();
		await press("status.export");
		const dialog = page.getByRole("dialog");
		// Because buttons appear only at the end, waiting for the first one means waiting for the
		// export to finish or fail.
		await dialog.getByRole("button").first().waitFor();
		return dialog.innerText();
	}

	return { page, texts, close, end, press, chooseFolder, createProject, openSong, exportShow };
}
