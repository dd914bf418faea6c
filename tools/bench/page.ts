import { chromium } from "playwright-core";
import { createServer } from "vite";
import { findBrowser } from "../../src/main/desktop/browserHost/findBrowser.ts";
import { createSetlistSong, type SetlistSong } from "../../src/planning/setlist/setlistSong.ts";

const SONGS = 60;
const STEMS = 16;
const GOAL_MS = 16;

const songs = Array.from({ length: SONGS }, (_, song) =>
	createSetlistSong({
		id: `song${song}`,
		name: `Song ${song}`,
		bpm: 120,
		bpmSource: "audio",
		durationSeconds: 240,
		stems: Array.from({ length: STEMS }, (_, stem) => ({
			id: `stem${song}_${stem}`,
			fileName: `Song ${song} Stem ${stem}.wav`,
			path: `/Music/Summer Tour/Song ${song}/Song ${song} Stem ${stem}.wav`,
			role: "Keys",
		})),
	}),
);

// The page's libraries as they ship, without their checks for developers.
process.env.NODE_ENV = "production";
const server = await createServer({
	configFile: false,
	root: "src/page",
	server: { watch: null },
	logLevel: "error",
});
const browser = await chromium.launch({ executablePath: findBrowser() ?? "", args: ["--no-sandbox"] });
try {
	await server.listen();
	const page = await browser.newPage();
	await page.goto(server.resolvedUrls?.local[0] ?? "");
	await page.waitForSelector(".window");
	const times = await page.evaluate(measure, songs);
	for (const [change, all] of Object.entries(times)) {
		const sorted = all.toSorted((a, b) => a - b);
		const [middle = 0, worst = 0] = [sorted[Math.floor(sorted.length / 2)], sorted.at(-1)];
		console.log(
			`${change}   ${middle.toFixed(1)} ms of script, at most ${worst.toFixed(1)}  goal: ${GOAL_MS}`,
		);
	}
} finally {
	await browser.close();
	await server.close();
}

/** Runs in the page. */
async function measure(songs: SetlistSong[]): Promise<Record<string, number[]>> {
	const module = (path: string) => import(new URL(path, location.href).href);
	const store: { update(patch: object): void } = await module("store.ts");
	const commands: { setBpm(entry: string): void } = await module("song/songCommands.ts");
	const project = { name: "Summer Tour", path: "/Music/Summer Tour", settings: {} };
	store.update({ songs, project, phase: "ready", analysisMode: "auto", newProject: { open: false } });

	const eachFrame = async (change: (index: number) => void) => {
		const times: number[] = [];
		for (const index of songs.keys()) {
			await new Promise(requestAnimationFrame);
			const start = performance.now();
			change(index);
			times.push(performance.now() - start);
		}
		return times;
	};
	const arrowDown = () => document.dispatchEvent(new KeyboardEvent("keydown", { key: "ArrowDown" }));
	return {
		"An arrow key in the setlist": await eachFrame(arrowDown),
		"A tempo typed into its field": await eachFrame((index) => commands.setBpm(String(60 + index))),
	};
}
