import { execFileSync, spawnSync } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { request } from "node:http";
import { basename, join } from "node:path";
import { createInterface } from "node:readline";
import { chromium } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from "vitest";
import type { MenuChoice } from "../../src/main/bridge.ts";
import { findBrowser } from "../../src/main/desktop/browserHost/findBrowser.ts";
import { aiffFile } from "../audioFiles.ts";
import { sine, Tape } from "../makeAudio.ts";
import {
	createHome,
	PATIENCE_MS,
	type RunningApplication,
	removeHome,
	startApplication,
	startHost,
} from "./startApplication.ts";

describe("the open window", () => {
	let home = "";
	let application: RunningApplication;
	beforeAll(async () => {
		home = createHome();
		application = await startApplication(home);
	});
	afterAll(async () => {
		await application.close();
		removeHome(home);
	});

	function inMusic(name: string, contents: Uint8Array | string = ""): string {
		const path = join(home, "Music", name);
		writeFileSync(path, contents);
		return path;
	}

	test("is answered to its own page alone", async () => {
		const { host, origin, pathname } = new URL(application.page.url());
		const status = (path: string, headers: Record<string, string>) =>
			new Promise((resolve) => {
				request(origin + path, { headers }, (response) => resolve(response.resume().statusCode)).end();
			});
		expect(await status(pathname, { host })).toBe(200);
		expect(await status(pathname, { host, origin })).toBe(200);
		expect(await status("/", { host })).toBe(403);
		expect(await status(`/guess${pathname.slice(6)}`, { host })).toBe(403);
		expect(await status(pathname, { host, origin: "https://example.com" })).toBe(403);
		expect(await status(pathname, { host: `example.com:${new URL(origin).port}` })).toBe(403);
		expect(await status(`${pathname}..%2f..%2fpackage.json`, { host })).toBe(404);
	});

	test("hears a registered audio file, whole or in part, and no other file", async () => {
		const bytes = Uint8Array.from({ length: 1000 }, (_, index) => index % 251);
		const song = inMusic("50% + more #1.wav", bytes);
		const ask = (path: string, range?: string) =>
			application.page.evaluate(
				async ({ path, range }) => {
					const address = window.gigLoom?.getStemMediaUrl(path) ?? "";
					const response = await fetch(address, { headers: range ? { range } : {} });
					const length = (await response.arrayBuffer()).byteLength;
					return [response.status, response.headers.get("content-range"), length];
				},
				{ path, range },
			);
		expect(await ask(song)).toEqual([403, null, 9]);

		const notes = inMusic("notes.txt");
		const answer = await application.page.evaluate(
			(paths) => window.gigLoom?.registerMediaPaths({ paths, projectPath: null }),
			[song, notes, home, join(home, "gone.wav"), "song.wav"],
		);
		expect(answer).toEqual({ ok: true, count: 1, versions: { [song]: expect.any(String) } });
		expect(await ask(notes)).toEqual([403, null, 9]);
		for (const [range, expected] of [
			[undefined, [200, null, 1000]],
			["bytes=-", [200, null, 1000]],
			["bytes=0-", [206, "bytes 0-999/1000", 1000]],
			["bytes=100-199", [206, "bytes 100-199/1000", 100]],
			["bytes=900-5000", [206, "bytes 900-999/1000", 100]],
			["bytes=-100", [206, "bytes 900-999/1000", 100]],
			["bytes=-5000", [206, "bytes 0-999/1000", 1000]],
			["bytes=1000-", [416, "bytes */1000", 0]],
			["bytes=5-2", [416, "bytes */1000", 0]],
			["bytes=-0", [416, "bytes */1000", 0]],
		] as const) {
			expect(await ask(song, range), range).toEqual(expected);
		}
	});

	test("plays an AIFF file, and the mix of a song", async () => {
		const tone = new Tape(3, 48000).add(sine(440, 0.3));
		const samples = Buffer.from(tone.toWav().subarray(44)).swap16();
		const stemPaths = [inMusic("Bass.aif", aiffFile({ data: samples })), inMusic("Keys.wav", tone.toWav())];
		const heard = await application.page.evaluate(async (stemPaths) => {
			const bridge = window.gigLoom;
			await bridge?.registerMediaPaths({ paths: stemPaths, projectPath: null });
			const mix = await bridge?.premixMaster({ stemPaths, projectPath: null });
			return Promise.all(
				[stemPaths[0] ?? "", mix?.ok ? mix.path : ""].map(async (path) => {
					const player = new Audio(bridge?.getStemMediaUrl(path));
					const event = (name: string) => new Promise((resolve) => player.addEventListener(name, resolve));
					await event("loadedmetadata");
					const jumped = event("seeked");
					player.currentTime = 2.5;
					await jumped;
					return [player.duration, player.currentTime];
				}),
			);
		}, stemPaths);
		expect(heard).toEqual([
			[3, 2.5],
			[3, 2.5],
		]);
	});

	test("has a file dialog of its own", async () => {
		const songs = ["Song 2.wav", "Song 10.wav", "Song 11.wav"].map((name) => inMusic(name));
		inMusic("Song 3.txt");
		const { page } = application;
		const chosen = page.evaluate(() => window.gigLoom?.selectFiles());
		await page.getByRole("option", { name: "Song 2.wav" }).click();
		await page.getByRole("option", { name: "Song 11.wav" }).click({ modifiers: ["Shift"] });
		await page.getByRole("button", { name: "Open", exact: true }).click();
		expect(await chosen).toEqual(songs);

		const cancelled = page.evaluate(() => window.gigLoom?.selectFolder());
		await page.getByRole("textbox", { name: "Path" }).press("Escape");
		expect(await cancelled).toBeNull();
	});

	test("takes the folder that its dialog shows, or the one that the keyboard stands on", async () => {
		const [tour, stems] = ["Tour", "Tour/Stems"].map((name) => join(home, "Music", name));
		mkdirSync(stems ?? "", { recursive: true });
		const { page } = application;
		const path = page.getByRole("textbox", { name: "Path" });
		const open = page.locator(".chooser").getByRole("button", { name: "Open Folder" });
		const choose = () => page.evaluate(() => window.gigLoom?.selectFolder());

		const shown = choose();
		await path.fill(join(home, "gone"));
		await path.press("Enter");
		await page.getByText("There is no folder there").waitFor();
		expect(await open.isDisabled()).toBe(true);
		await path.fill(tour ?? "");
		await page.getByRole("listbox").press("Enter");
		expect(await shown).toBe(tour);

		const focused = choose();
		await page.getByRole("option", { name: "Stems" }).press("Enter");
		expect(await focused).toBe(stems);
	});

	test("makes a folder for a new project", async () => {
		const { page } = application;
		const place = page.evaluate(() => window.gigLoom?.selectProjectLocation());
		const path = page.getByRole("textbox", { name: "Path" });
		await path.fill(home);
		await path.press("Enter");
		await page.getByRole("listbox", { name: basename(home) }).waitFor();
		await path.fill("Shows");
		await path.press("Enter");
		await page.getByRole("button", { name: "Make Folder" }).click();
		await page.locator(".chooser").getByRole("button", { name: "Open Folder" }).click();
		expect(await place).toMatchObject({ ok: true, path: join(home, "Shows") });
		expect(existsSync(join(home, "Shows"))).toBe(true);
	});

	test("offers for a new project the place beside the opened one, not in it", async () => {
		const project = join(home, "Music", "Winter Tour");
		mkdirSync(join(project, "GigLoom"), { recursive: true });
		writeFileSync(join(project, "GigLoom", "project.gigloom.json"), "{}");
		const { page } = application;
		const path = page.getByRole("textbox", { name: "Path" });
		const accept = () => page.locator(".chooser .primary").click();
		const openFile = () => page.getByRole("option", { name: "project.gigloom.json" }).dblclick();
		for (const [folder, choose] of [
			[project, accept],
			[join(project, "GigLoom"), openFile],
		] as const) {
			const opened = page.evaluate(() => window.gigLoom?.openExistingProject());
			await path.fill(folder);
			await path.press("Enter");
			await page.getByRole("listbox", { name: basename(folder) }).waitFor();
			await choose();
			await opened;
			const place = page.evaluate(() => window.gigLoom?.selectProjectLocation());
			await accept();
			expect(await place).toMatchObject({ path: join(home, "Music") });
		}
	});

	test("gets the project that a second start was given", async () => {
		const project = join(home, "Summer Tour");
		mkdirSync(join(project, "GigLoom"), { recursive: true });
		writeFileSync(join(project, "GigLoom", "project.gigloom.json"), "{}");
		const opened = application.page.evaluate(
			() => new Promise((resolve) => window.gigLoom?.onOpenExternalPath(resolve)),
		);
		const [code] = await once(startHost(home, { DISPLAY: ":0" }, project), "exit");
		expect(code).toBe(0);
		expect(await opened).toEqual({
			kind: "project",
			path: project,
			jsonPath: join(project, "GigLoom", "project.gigloom.json"),
		});
	});
});

describe("the end", () => {
	let home = "";
	beforeEach(() => {
		home = createHome();
	});
	afterEach(() => removeHome(home));

	test("waits for what the page sends as it closes, and the page finds its storage again", async () => {
		const first = await startApplication(home);
		await first.page.evaluate(() => {
			localStorage.setItem("kept", "yes");
			window.addEventListener("beforeunload", () => {
				window.gigLoom?.writeLog({ message: `${"x".repeat(1_000_000)} the end` });
			});
		});
		await first.close();
		const log = readFileSync(join(home, ".config/GigLoom/logs/gigloom.log"), "utf8");
		expect(log.endsWith("x the end \n")).toBe(true);

		const second = await startApplication(home);
		expect(await second.page.evaluate(() => localStorage.getItem("kept"))).toBe("yes");
		await second.close();
	});

	test("takes the engine along when it ends", async () => {
		const { page, close } = await startApplication(home);
		const neverWritten = join(home, "Music", "pipe.wav");
		execFileSync("mkfifo", [neverWritten]);
		await page.evaluate((path) => {
			void window.gigLoom?.premixMaster({ stemPaths: [path], projectPath: null });
		}, neverWritten);
		const mixers = () => spawnSync("pgrep", ["-f", neverWritten], { encoding: "utf8" }).stdout;
		await expect.poll(mixers, { timeout: PATIENCE_MS }).not.toBe("");
		await close();
		await expect.poll(mixers, { timeout: PATIENCE_MS }).toBe("");
	});

	test("without a display the address is printed, and any browser of this machine can open it", async () => {
		const host = startHost(home, {});
		if (!host.stdout) throw new Error("The host has no output.");
		const [line] = await once(createInterface(host.stdout), "line");
		const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined });
		const openTab = async () => {
			const page = await browser.newPage();
			await page.goto(/http:.*/.exec(line)?.[0] ?? "");
			expect(await page.evaluate(() => window.gigLoom?.getAppVersion())).toMatch(/^\d+\.\d+\.\d+$/);
			const heard: string[] = [];
			await page.exposeFunction("hear", ({ action }: MenuChoice) => heard.push(action));
			await page.evaluate(() => window.gigLoom?.onMenuAction(Reflect.get(window, "hear")));
			const choose = async (menu: string, entry: string) => {
				await page.getByRole("menuitem", { name: menu, exact: true }).click();
				await page.getByRole("menu").getByText(entry).click();
			};
			return { page, heard, choose };
		};
		const [tab, other] = [await openTab(), await openTab()];
		await tab.choose("Setlist", "Add Song");
		await tab.choose("Language", "English");
		await expect.poll(() => other.heard).toEqual(["set-language-en"]);
		await expect.poll(() => tab.heard).toEqual(["add-song", "set-language-en"]);

		// A tab stays when the program ends, and has the same question as a window that closes
		await tab.page.evaluate(() => addEventListener("beforeunload", (event) => event.preventDefault()));
		await tab.choose("GigLoom", "Quit GigLoom");
		await tab.page.getByRole("alertdialog").getByText("Cancel").click();
		expect(await tab.page.evaluate(() => window.gigLoom?.getAppVersion())).toBeDefined();
		const ended = once(host, "exit");
		await tab.choose("GigLoom", "Quit GigLoom");
		await tab.page.getByRole("alertdialog").getByText("Leave Anyway").click();
		expect(await ended).toEqual([0, null]);
		await browser.close();
	});

	test("comes at once when the system wants it", async () => {
		const host = startHost(home, {});
		if (!host.stdout) throw new Error("The host has no output.");
		await once(createInterface(host.stdout), "line");
		host.kill("SIGINT");
		expect(await once(host, "exit")).toEqual([0, null]);
	});
});
