/*
 * Tests the MIDI tab in a bare browser page, without the application's own process. The page's
 * code is bundled in memory and served through request interception, with a made-up list of MIDI
 * ports in place of real ones. The test puts a song straight into the page's store, works the form
 * as a user would, and reads the result back from the same store.
 */
import { join } from "node:path";
import { build } from "esbuild";
import { chromium, type Page } from "playwright-core";
import { expect, type TestContext, test } from "vitest";
import { findBrowser } from "../../src/main/desktop/browserHost/findBrowser.ts";
import type { PageState } from "../../src/page/store.ts";
import { createSetlistSong } from "../../src/planning/setlist/setlistSong.ts";
import { applicationRoot } from "../../src/services/applicationRoot.ts";

const PAGE = join(applicationRoot, "src/page");
/**
 * No server listens here; the route set up in openTab answers the requests.
 */
const ADDRESS = "http://localhost/";

/** The store of the page, as the entry below hands it out. */
declare const store: { state: PageState; update(patch: Partial<PageState>): void };

/** The page without the program around it. Nothing in it leads to the tab, so the store does. */
async function openTab({ onTestFinished }: TestContext): Promise<Page> {
	// Bundling the page's start and its store from one entry gives both the same store module, so
	// a change made by the test reaches the page on display. Style sheets imported by the code are
	// replaced by nothing, and the result stays in memory.
	const { outputFiles } = await build({
		stdin: {
			contents:
				'import "./start.ts"; import * as store from "./store.ts"; Object.assign(globalThis, { store });',
			resolveDir: PAGE,
		},
		bundle: true,
		format: "esm",
		loader: { ".css": "empty" },
		write: false,
	});
	const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined });
	onTestFinished(() => browser.close());
	const page = await browser.newPage();
	await page.route(`${ADDRESS}**`, (route) => {
		// The bare address gives an empty name and so index.html; start.ts gets the bundle, and
		// other names are read from the page's folder.
		const name = route.request().url().slice(ADDRESS.length) || "index.html";
		if (name === "start.ts") {
			return route.fulfill({ contentType: "text/javascript", body: outputFiles[0]?.text ?? "" });
		}
		return route.fulfill({ path: join(PAGE, name) });
	});
	// Runs before the page's own scripts, which therefore find the false ports. The list holds a
	// port without a name and one name twice on purpose. The map uses the position as key, so the
	// two of the same name remain separate ports.
	await page.addInitScript(() => {
		const ports = [{ name: "Cortex" }, { name: null }, { name: "Interface" }, { name: "Cortex" }];
		const access = Object.assign(new EventTarget(), { outputs: new Map(ports.entries()) });
		Object.assign(navigator, { requestMIDIAccess: async () => access });
	});
	await page.goto(ADDRESS);
	return page;
}

test("a device gets its port, its type and a scene for each section", async (context) => {
	const page = await openTab(context);
	const sections = ["Verse", "Chorus"].map((name, index) => {
		return { name, startSeconds: index * 16, endSeconds: index * 16 + 16, confidence: 0.3 };
	});
	const song = createSetlistSong({ id: "song", name: "Feuer", bpm: 120, durationSeconds: 32, sections });
	// The song is passed as an argument because the function runs in the browser and cannot see
	// the variables of the test.
	await page.evaluate((song) => {
		const newProject = { ...store.state.newProject, open: false };
		store.update({ phase: "ready", songs: [song], activeSongId: song.id, activeTab: "midi", newProject });
	}, song);
	const field = (name: string) =>
		page.locator("label", { has: page.getByText(name, { exact: true }) }).locator("input, select");
	const enter = async (name: string, entry: string) => {
		await field(name).fill(entry);
		await field(name).press("Enter");
	};
	await page.getByRole("switch").click();
	await page.getByText("No device yet — add one.").waitFor();
	// Both devices are new, and the entries that follow go to the second one.
	for (const _ of ["first", "second"]) await page.getByText("Add device").click();
	await enter("Name", "Synth");
	await enter("MIDI port", "Interface");
	await field("Device type").selectOption("Fractal Axe-FX / FM");
	// Beyond the range of MIDI controllers, which ends at 127; the value expected below is 127.
	await enter("Control CC", "200");
	await field("MIDI channel").selectOption("Ch 16");
	await enter("Scene 3", "Lead ");
	// The second list belongs to the Chorus, which starts at second 16. The option shows the name
	// without the trailing space that the device itself keeps.
	await page.getByLabel("Scene: ").nth(1).selectOption("Scene 3 · Lead");
	const offered = page.locator("datalist option");
	// Four ports give two suggestions: the nameless one is left out and Cortex appears once.
	expect(await offered.evaluateAll((ports) => ports.map((port) => port.getAttribute("value")))).toEqual([
		"Cortex",
		"Interface",
	]);
	const readDevices = () =>
		page.evaluate(() => {
			const { project, songs } = store.state;
			return { devices: project.settings.midiDevices, scenes: songs[0]?.midiScenes };
		});
	const { devices, scenes } = await readDevices();
	expect(devices).toMatchObject([
		{ name: "Cortex – Git", port: "", channel: 1, profileId: "quad_cortex" },
		{
			name: "Synth",
			port: "Interface",
			channel: 16,
			profileId: "fractal",
			cc: 127,
			sceneNames: ["", "", "Lead "],
		},
	]);
	// Scenes are kept under the device's id and then the start of the section, "16.0". Scene 3 is
	// stored as 2, since counting starts at zero.
	expect(scenes).toEqual({ [devices[1]?.id ?? ""]: { "16.0": 2 } });

	// Removing a device must also take away the scenes that songs hold for it, while the other
	// device stays as it was.
	await page.getByLabel("Remove").last().click();
	await page.getByRole("alertdialog").getByText("Remove", { exact: true }).click();
	expect(await readDevices()).toEqual({ devices: devices.slice(0, 1), scenes: {} });
});
