/*
 * Measures how long the application's page takes to import a large show and to answer single
 * inputs. It prepares a home folder with stems and an empty project, starts the application and
 * drives its page from outside. The measuring functions are handed to page.evaluate, run inside
 * the page and return their times for printing here. The steps build on each other: the import
 * must have filled the setlist before tempos, faders and sections can be tried.
 */
import { once } from "node:events";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import {
	createHome,
	dropOnSetlist,
	removeHome,
	startApplication,
	startHost,
} from "../../test/application/startApplication.ts";
import { wavFile } from "../../test/audioFiles.ts";
import { bundleApplication } from "../bundle.mjs";

/** A show of sixty songs with sixteen stems each, in the page as it ships. */
const SONGS = 60;
const STEMS = ["Kick", "Snare", "Hat", "Toms", "Percussion", "Bass", "Sub Bass", "Keys"].concat([
	"Piano",
	"Pads",
	"Guitar L",
	"Guitar R",
	"Lead Vocals",
	"BGV high",
	"BGV low",
	"FX",
]);

await bundleApplication();
const home = createHome();
const stems = join(home, "Stems");
/**
 * Small files keep the disk's share low; what counts is their number, 60 * 16 = 960.
 */
const data = new Uint8Array(16_000);
for (let song = 1; song <= SONGS; song += 1) {
	const folder = join(stems, `${String(song).padStart(2, "0")} Song ${song}`);
	mkdirSync(folder, { recursive: true });
	for (const stem of STEMS) writeFileSync(join(folder, `${stem}.wav`), wavFile({ sampleRate: 8000, data }));
}
const project = join(home, "Music", "Tour");
mkdirSync(join(project, "GigLoom"), { recursive: true });
writeFileSync(
	join(project, "GigLoom", "project.gigloom.json"),
	JSON.stringify({ kind: "gigloom-project", name: "Tour", songs: [] }),
);

const { page, close } = await startApplication(home);
try {
	// The host started with the project has to exit, and the dialog has to go, before anything is
	// dropped on the setlist.
	await once(startHost(home, { DISPLAY: ":0" }, project), "exit");
	await page.getByRole("dialog").waitFor({ state: "detached" });

	// Started before the drop and awaited after it, because it must have wrapped the bridge before
	// the page asks for headers.
	const imported = page.evaluate(measureImport, SONGS);
	await dropOnSetlist(page, [stems]);
	const importMs = await imported;
	console.log(
		`${SONGS * STEMS.length} files: ${importMs.toFixed(0)} ms from the last header to their songs  goal: 2000`,
	);

	await page.getByRole("button", { name: "Manual" }).click();
	report(await page.evaluate(measureChanges, SONGS));

	await page.getByRole("tab", { name: "Volume" }).click();
	report(await page.evaluate(measureFader, SONGS));

	// From here to the second press of n, the lane is prepared for measureDrags, which takes hold
	// of a divider and a block.
	await page.getByRole("tab", { name: "BPM" }).click();
	await page.locator(".readout input").first().fill("300");
	await page.getByRole("tab", { name: "Sections" }).click();
	await page.keyboard.press("n");
	await page.locator(".lane").click();
	await page.keyboard.press("n");
	report(await page.evaluate(measureDrags, SONGS));
} finally {
	await close();
	removeHome(home);
}

function report(changes: Record<string, number[]>): void {
	for (const [change, times] of Object.entries(changes)) {
		// Sorted into a copy, slowest last. Of 60 times the one at index 30 counts as the middle.
		const all = times.toSorted((a, b) => a - b);
		const [middle = 0, worst = 0] = [all[Math.floor(all.length / 2)], all.at(-1)];
		console.log(`${change}: ${middle.toFixed(1)} ms of script, at most ${worst.toFixed(1)}  goal: 16`);
	}
}

/** Runs in the page, as the next ones do. */
async function measureImport(songs: number): Promise<number> {
	// Only the function's source reaches the page, so it can use nothing from this module; the
	// number of songs comes as an argument.
	const { gigLoom } = window;
	if (!gigLoom) throw new Error("The page has no bridge.");
	const { analyzeAudioHeadersFast } = gigLoom;
	// Puts a wrapper in place of the bridge's function that notes when the headers are back and
	// passes them on unchanged. A promise settles once, so the first answer sets the time.
	const headersRead = new Promise<number>((resolve) => {
		gigLoom.analyzeAudioHeadersFast = async (request) => {
			const headers = await analyzeAudioHeadersFast(request);
			resolve(performance.now());
			return headers;
		};
	});
	// Looks once a frame, so the result is exact to about a frame.
	while (document.querySelectorAll(".song").length < songs) await new Promise(requestAnimationFrame);
	return performance.now() - (await headersRead);
}

async function measureChanges(count: number): Promise<Record<string, number[]>> {
	const eachFrame = async (change: (index: number) => void) => {
		const times: number[] = [];
		for (let index = 0; index < count; index += 1) {
			// Each change starts in a frame of its own. Only the script that runs during the
			// change is timed, not the layout and painting that follow.
			await new Promise(requestAnimationFrame);
			const start = performance.now();
			change(index);
			times.push(performance.now() - start);
		}
		return times;
	};
	return {
		"An arrow key in the setlist": await eachFrame(() => {
			document.dispatchEvent(new KeyboardEvent("keydown", { key: "ArrowDown" }));
		}),
		"A tempo entered in its field": await eachFrame((index) => {
			const field = document.querySelector<HTMLInputElement>(".readout input");
			if (!field) throw new Error("There is no field.");
			// A value set by script fires no event, hence the dispatch below. It differs each
			// time, from 60 to 119, so that no entry repeats the last.
			field.value = String(60 + index);
			field.dispatchEvent(new Event("change"));
		}),
	};
}

async function measureFader(count: number): Promise<Record<string, number[]>> {
	const fader = document.querySelector<HTMLInputElement>(".fader input");
	if (!fader) throw new Error("There is no fader.");
	const times: number[] = [];
	for (let step = 0; step < count; step += 1) {
		await new Promise(requestAnimationFrame);
		const start = performance.now();
		// Goes down by half a unit a step, from 0 to -29.5 in 60 steps.
		fader.valueAsNumber = -step / 2;
		fader.dispatchEvent(new Event("input"));
		times.push(performance.now() - start);
	}
	return { "A step of a fader": times };
}

async function measureDrags(count: number): Promise<Record<string, number[]>> {
	const { left = 0, width = 0 } = document.querySelector(".track")?.getBoundingClientRect() ?? {};
	const drag = async (held: string, holdMs: number) => {
		const times: number[] = [];
		// Sweeps over the track in eighths: with left 100 and width 800, steps 0, 1 and 7 lie at
		// 100, 200 and 800, and step 8 is back at 100. Bubbling lets listeners further up see the
		// press.
		const at = (step: number) => ({ bubbles: true, clientX: left + (width * (step % 8)) / 8 });
		document.querySelector(held)?.dispatchEvent(new PointerEvent("pointerdown", at(0)));
		// The block is held for 500 ms before it moves, the divider for no set time.
		await new Promise((resolve) => setTimeout(resolve, holdMs));
		for (let step = 0; step < count; step += 1) {
			await new Promise(requestAnimationFrame);
			const start = performance.now();
			document.dispatchEvent(new PointerEvent("pointermove", at(step)));
			times.push(performance.now() - start);
		}
		// Ends this drag, so that the next one does not begin with a pointer still down.
		document.dispatchEvent(new PointerEvent("pointerup", at(0)));
		return times;
	};
	return {
		"A step of a dragged divider": await drag(".divider", 0),
		"A step of a held block": await drag(".block", 500),
	};
}
