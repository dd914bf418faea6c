/*
 * Tests the updater on two levels. The first test runs the real AppImage updater against a small
 * local server that offers version 1.1.0, once whole and once with a changed byte. The others
 * replace the update client with a stub, to check that installing waits for running work, that a
 * copy without a feed says so, and that scheduled checks wait for consent. They share one
 * temporary folder, so the consent saved by the last test would also hold for any test added after
 * it.
 */
import { createHash } from "node:crypto";
import { once } from "node:events";
import { readdirSync, readFileSync } from "node:fs";
import { createServer, request } from "node:http";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { AppImageUpdater } from "electron-updater";
import { ElectronHttpExecutor } from "electron-updater/out/electronHttpExecutor.js";
import { afterAll, expect, onTestFinished, test, vi } from "vitest";
import { createRequestDesk } from "../../../test/requestDesk.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { setApplicationFolders } from "../../services/applicationPaths.ts";
import { setUserDataDir } from "../../services/settings.ts";
import { updaterRequests } from "../bridge.ts";
import { saveConsent } from "../consent/consentStore.ts";
import type { Desktop, UpdateNews } from "../desktop/desktop.ts";
import { connectUpdater } from "../desktop/electron/updateClient.ts";
import { finishBeforeQuit } from "../unfinishedWork.ts";
import { registerUpdaterIpc } from "./updateManager.ts";

const folder = temporaryFolder(afterAll);
setApplicationFolders({ userData: folder, documents: folder });

/** Node asks in Electron's place. */
const httpExecutor = Object.assign(new ElectronHttpExecutor(), { createRequest: request });

/**
 * The text is repeated until it fills 100,000 bytes.
 */
const newProgram = Buffer.alloc(100_000, "GigLoom 1.1.0");
/** What tells one asking program from another. */
const ids = new Set<unknown>();
const feed = createServer(({ url = "", headers }, response) => {
	ids.add(headers["x-user-staging-id"]);
	const sha512 = createHash("sha512").update(newProgram).digest("base64");
	// The checksum is that of the whole program in both folders, so the damaged copy has to fail
	// against it.
	const files = [{ url: "GigLoom-1.1.0.AppImage", sha512, size: newProgram.length }];
	// The updater asks for its channel file first, whose name contains "latest". It expects YAML,
	// which JSON satisfies.
	if (url.includes("latest")) response.end(JSON.stringify({ version: "1.1.0", files }));
	else response.end(url.startsWith("/damaged") ? Buffer.from(newProgram).fill("x", 500, 501) : newProgram);
}).listen(0, "127.0.0.1");
afterAll(() => feed.close());

/** Version 1.0.0, which asks this folder of the feed. */
async function startProgram(folderOfFeed: string) {
	// Port 0 lets the system choose a free port, which is known once the server listens.
	if (!feed.listening) await once(feed, "listening");
	const address = feed.address();
	const port = typeof address === "object" ? address?.port : 0;
	// Each feed folder gets its own user data, so the downloads of the two programs do not mix.
	const userDataPath = join(folder, folderOfFeed);
	const program = {
		version: "1.0.0",
		name: "GigLoom",
		isPackaged: true,
		userDataPath,
		baseCachePath: userDataPath,
		whenReady: async () => {},
		onQuit() {},
	};
	const desk = createRequestDesk();
	const updater = Object.assign(new AppImageUpdater(null, program), { httpExecutor });
	// The feed answers with the whole file and offers no block map, so there is nothing to build a
	// partial download from.
	updater.disableDifferentialDownload = true;
	const followUpdates: Desktop["followUpdates"] = async (feed, tell) => connectUpdater(updater, feed, tell);
	const feedAddress = `http://127.0.0.1:${port}/${folderOfFeed}`;
	registerUpdaterIpc({ answer: desk.answer, pushToAll() {}, followUpdates }, feedAddress);
	return { desk, userDataPath, status: () => desk.ask(updaterRequests.getStatus, undefined) };
}

test("a new version is found and downloaded, and a damaged one refused", async () => {
	// The AppImage updater takes itself for inactive unless this variable names the running file.
	vi.stubEnv("APPIMAGE", join(folder, "GigLoom-1.0.0.AppImage"));
	const { desk, status, userDataPath } = await startProgram("good");
	await desk.ask(updaterRequests.checkNow, undefined);
	// The download goes on after the check has been answered, so the status is polled.
	await expect.poll(status).toMatchObject({ status: "downloaded", version: "1.1.0", downloadPercent: 100 });
	// Searched at any depth, because the updater chooses the subfolder for its download.
	const files = readdirSync(userDataPath, { recursive: true, encoding: "utf8" });
	const download = files.find((file) => file.endsWith("1.1.0.AppImage")) ?? "";
	expect(readFileSync(join(userDataPath, download))).toEqual(newProgram);

	const other = await startProgram("damaged");
	await other.desk.ask(updaterRequests.checkNow, undefined);
	await expect
		.poll(other.status)
		.toMatchObject({ status: "error", errorMessage: expect.stringMatching(/sha512/) });
	// The set collects the header from all requests of both programs. One single entry means that
	// it does not tell them apart.
	expect([...ids]).toEqual([""]);
});

test("a new version takes over when everything under way has come to its end", async () => {
	const desk = createRequestDesk();
	const steps: string[] = [];
	// Replaced while registerUpdaterIpc runs, since followUpdates is called there at once; the
	// test can then send news itself.
	let tell = (_: UpdateNews) => {};
	const followUpdates = async (_: string, hear: typeof tell) => {
		tell = hear;
		return { check: async () => {}, install: () => steps.push("new version") };
	};
	registerUpdaterIpc({ answer: desk.answer, pushToAll() {}, followUpdates });
	// Nothing is downloaded yet, so the request is answered without an install.
	await desk.ask(updaterRequests.installNow, undefined);
	expect(steps).toEqual([]);
	// The export takes 50 ms. If the install did not wait for it, "new version" would come first
	// in the list.
	finishBeforeQuit(wait(50).then(() => steps.push("export")));
	tell({ event: "downloaded", version: "1.1.0", releaseDate: null });
	await desk.ask(updaterRequests.installNow, undefined);
	expect(steps).toEqual(["export", "new version"]);
});

test("a copy without a feed says so", async () => {
	const desk = createRequestDesk();
	registerUpdaterIpc({ answer: desk.answer, pushToAll() {}, followUpdates: async () => null });
	expect(await desk.ask(updaterRequests.checkNow, undefined)).toMatchObject({ updatesItself: false });
});

test("nothing is asked by itself before the legal texts are accepted", async () => {
	// Must come before registration, or the schedule would be set on the real clock.
	vi.useFakeTimers();
	onTestFinished(() => void vi.useRealTimers());
	setUserDataDir(folder);
	const check = vi.fn(async () => {});
	const client = { check, install() {} };
	const desk = createRequestDesk();
	registerUpdaterIpc({ answer: desk.answer, pushToAll() {}, followUpdates: async () => client });
	// Past the first check at 30 seconds, which finds no consent and does nothing.
	await vi.advanceTimersByTimeAsync(60_000);
	expect(check).not.toHaveBeenCalled();
	saveConsent({ locale: "en", processingConsent: true });
	// The repeating check was set at the start and falls due at six hours. The clock now stands at
	// six hours and one minute, so it has fired once, this time with consent.
	await vi.advanceTimersByTimeAsync(6 * 3_600_000);
	expect(check).toHaveBeenCalledOnce();
});
