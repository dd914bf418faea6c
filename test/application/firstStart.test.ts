/*
 * Checks what a first user meets, consent and then the guided tour, and that a tour replayed later
 * does not touch an open project. The first test starts the application three times on one home
 * folder, so that each start builds on what the one before left there: declined, accepted, done.
 * The second test replays the tour three times over a saved project and ends it in a different way
 * each time. It compares the project file with a copy of its text taken before the first replay.
 */
import { once } from "node:events";
import { cpSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, type TestContext, test } from "vitest";
import english from "../../src/page/texts/english.json";
import german from "../../src/page/texts/german.json";
import { rockBeat } from "../makeAudio.ts";
import { createMusiciansHome, openGigLoom, record } from "./musician.ts";
import { createNewHome, dropOnSetlist, removeHome, startApplication, startHost } from "./startApplication.ts";

/**
 * Unlike openGigLoom, this writes no language file, so the home folder alone decides what the
 * window shows. It may be called several times on one home, provided that the start before has
 * been closed.
 */
async function start({ onTestFinished }: TestContext, home: string, ...browserSwitches: string[]) {
	const { page, close } = await startApplication(home, ...browserSwitches);
	onTestFinished(close);
	const press = (name: string) => page.getByRole("button", { name }).click();
	const choose = async (menu: string, entry: string) => {
		await page.getByRole("menuitem", { name: menu, exact: true }).click();
		// The language entries have the role of a radio item, and a search for plain menu items
		// would miss them.
		await page
			.getByRole(/Deutsch|English/.test(entry) ? "menuitemradio" : "menuitem", { name: entry })
			.click();
	};
	return { page, close, press, choose };
}

test("somebody new reads, accepts and is shown around, once", async (context) => {
	const home = createNewHome();
	context.onTestFinished(() => removeHome(home));

	const first = await start(context, home);
	await first.page.getByText(english["consent.sec.datenschutz"], { exact: true }).first().click();
	await first.page.getByText("Who is responsible").waitFor();
	await first.choose("File", "New Project");
	// The consent page has to survive both menu choices: its text is still there afterwards, now
	// in German.
	await first.choose("Language", "Deutsch");
	await first.page.getByText("Wer verantwortlich ist").waitFor();
	// The wait is set up before the click, since the window could otherwise be gone before anybody
	// listens.
	const closed = first.page.waitForEvent("close");
	await first.press(german["consent.decline"]);
	await closed;
	await first.close();

	const networkLog = join(home, "network.json");
	// After a refusal the question comes again, and in German, because the language chosen in the
	// first start was kept.
	const second = await start(context, home, `--log-net-log=${networkLog}`);
	const { page } = second;
	const acceptButton = page.getByRole("button", { name: german["consent.accept"] });
	await page.getByRole("checkbox").first().check();
	// One tick is not enough; the button stays disabled until the last box is ticked too.
	expect(await acceptButton.isDisabled()).toBe(true);
	await page.getByRole("checkbox").last().check();
	await acceptButton.click();
	const card = page.locator("#tour");
	for (let step = 1; step <= 10; step += 1) {
		// Waiting for the number before each key press keeps the arrow keys in step with the card.
		await card.getByText(`Schritt ${step}/10`).waitFor();
		await page.keyboard.press("ArrowRight");
	}
	await page.getByRole("button", { name: german["np.create"] }).waitFor();
	await second.close();
	// The browser is closed by now, so the log is complete and can be parsed. One address in the
	// list means that no other computer was contacted or looked up.
	expect(readConnections(networkLog)).toEqual(["127.0.0.1"]);

	const third = await start(context, home);
	await third.page.getByRole("button", { name: german["np.create"] }).waitFor();
	// A tour that wrongly came back would need a moment to appear. The one dialog left is that for
	// a new project.
	await third.page.waitForTimeout(1000);
	expect(await third.page.getByRole("dialog").count()).toBe(1);
});

/** The computers that the browser connected to, or looked for. */
function readConnections(file: string): string[] {
	const { constants, events }: NetworkLog = JSON.parse(readFileSync(file, "utf8"));
	// The log numbers its event types and brings the table of names along, so the numbers are
	// looked up instead of being written down here.
	const { TCP_CONNECT_ATTEMPT, HOST_RESOLVER_MANAGER_JOB } = constants.logEventTypes;
	const found = events.flatMap(({ type, params }) => {
		if (type === TCP_CONNECT_ATTEMPT) return params?.address?.replace(/:\d+$/, "") ?? [];
		return type === HOST_RESOLVER_MANAGER_JOB ? (params?.host ?? []) : [];
	});
	return [...new Set(found)];
}

/**
 * Just the fields of the browser's log that readConnections uses. The parameters are optional
 * because not every event carries them.
 */
interface NetworkLog {
	constants: { logEventTypes: Record<string, number> };
	events: { type: number; params?: { address?: string; host?: string } }[];
}

test("the tour leaves an open show as it is, whatever ends it", async (context) => {
	const home = createMusiciansHome(context);
	record(join(home, "Stems/Eis"), 120, { Drums: rockBeat });
	const { page, texts, close, ...gigLoom } = await openGigLoom(context, home, "en");
	const project = await gigLoom.createProject("Tour");
	await dropOnSetlist(page, [join(home, "Stems")]);
	await gigLoom.press("choice.manual.ttl");
	await page.getByText(texts["save.status.saved"]).waitFor();
	const read = () => readFileSync(join(project, "GigLoom/project.gigloom.json"), "utf8");
	// The file is polled for the chosen mode, so that the text kept for comparison already holds
	// it.
	await expect.poll(read).toContain('"manual"');
	const before = read();
	const card = page.locator("#tour");
	// Starts the tour from the settings and returns once its first step is on screen. With a
	// project open it has 17 steps, against 10 at the first start.
	async function replay(): Promise<void> {
		await page.keyboard.press("Control+,");
		await page.getByRole("tab", { name: texts["settings.tab.diagnostics"] }).click();
		await gigLoom.press("settings.tutorial.replay");
		await card.getByText("Step 1/17").waitFor();
	}

	await replay();
	for (let step = 1; step <= 17; step += 1) {
		await card.getByText(`Step ${step}/17`).waitFor();
		await page.keyboard.press("ArrowRight");
	}
	await page.locator(".song-name", { hasText: "Eis" }).waitFor();
	expect(read()).toBe(before);

	const other = join(home, "Music/Other");
	cpSync(project, other, { recursive: true });
	await replay();
	// First way out: a second start that names another project folder. That process ends by
	// itself, and the window already running must drop the tour and show the songs.
	await once(startHost(home, { DISPLAY: ":0" }, other), "exit");
	await card.waitFor({ state: "detached" });
	await page.locator(".song-name", { hasText: "Eis" }).waitFor();

	await replay();
	await page.keyboard.press("ArrowRight");
	await page.keyboard.press("ArrowRight");
	await card.getByText("Step 3/17").waitFor();
	// Dropping songs during the tour must not change the project either; the comparison at the end
	// would show it.
	await dropOnSetlist(page, [join(home, "Stems")]);
	const focused = new Set<string>();
	// Ten presses go round the three buttons more than three times, so a focus that escapes from
	// the card would add a fourth text to the set.
	for (let press = 0; press < 10; press += 1) {
		await page.keyboard.press("Tab");
		focused.add(await page.locator(":focus").innerText());
	}
	expect([...focused].sort()).toEqual(["Back", "Next", "Skip"]);
	// Last way out: the window is closed in the middle of the tour.
	await close();
	expect(read()).toBe(before);
});
