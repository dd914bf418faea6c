import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { type Browser, chromium, type Page } from "playwright-core";
import { CURRENT_VERSIONS } from "../../src/main/consent/legalTexts.ts";
import { findBrowser } from "../../src/main/desktop/browserHost/findBrowser.ts";

/** For steps in the window: the audio engine and the exports share the machine with all other tests. */
export const PATIENCE_MS = 120_000;

const runningHosts = new Set<ChildProcess>();

/** A test that ran into its time limit leaves its application behind, which would keep the test runner waiting. */
export async function endApplications(): Promise<void> {
	await Promise.all(
		[...runningHosts].map(async (host) => {
			const ended = once(host, "exit");
			host.kill();
			await Promise.race([ended, wait(5_000)]);
			host.kill("SIGKILL");
		}),
	);
}

/** The application as its user has it: its own window in a real browser, which the test can drive. */
export interface RunningApplication {
	page: Page;
	/** Closes the window as a user does, and waits until the program has ended. */
	close(): Promise<void>;
	/** As the system does it. */
	end(): Promise<void>;
}

/**
 * The home folder of somebody who has accepted the legal texts and taken the tour. Everything that the
 * application remembers lies in it.
 */
export function createHome(): string {
	const home = createNewHome();
	const userData = join(home, ".config/GigLoom");
	mkdirSync(userData, { recursive: true });
	writeFileSync(join(userData, "consent.json"), JSON.stringify({ versions: CURRENT_VERSIONS }));
	writeFileSync(
		join(userData, "settings.json"),
		JSON.stringify({ schemaVersion: 1, onboardingCompleted: true }),
	);
	return home;
}

/** Of somebody who starts the application for the first time. */
export function createNewHome(): string {
	const home = mkdtempSync(join(tmpdir(), "gigloom-home-"));
	mkdirSync(join(home, "Music"));
	return home;
}

export function removeHome(home: string): void {
	rmSync(home, { recursive: true, force: true, maxRetries: 10 });
}

export async function startApplication(
	home: string,
	...browserSwitches: string[]
): Promise<RunningApplication> {
	putDrivenBrowserOnPath(home, browserSwitches);
	const portFile = join(home, ".config/GigLoom/browser/DevToolsActivePort");
	rmSync(portFile, { force: true });
	const host = startHost(home, { DISPLAY: ":0" });
	const browser = await connect(portFile, host);
	const page = browser.contexts()[0]?.pages()[0];
	if (!page) throw new Error("The browser has no window.");
	page.setDefaultTimeout(PATIENCE_MS);
	// Not the empty page that is there before.
	await page.waitForURL(/127\.0\.0\.1:\d+\/./);
	const ended = once(host, "exit");
	return {
		page,
		async close() {
			if (host.exitCode === null && !page.isClosed()) await page.close({ runBeforeUnload: true });
			await ended;
		},
		async end() {
			host.kill();
			await ended;
		},
	};
}

export function startHost(home: string, environment: NodeJS.ProcessEnv, ...args: string[]): ChildProcess {
	const host = spawn(process.execPath, ["--enable-source-maps", "dist/main/browserHost.js", ...args], {
		stdio: ["ignore", "pipe", "inherit"],
		env: {
			...process.env,
			HOME: home,
			XDG_CONFIG_HOME: "",
			PATH: [join(home, "bin"), process.env.PATH].join(delimiter),
			DISPLAY: "",
			WAYLAND_DISPLAY: "",
			...environment,
		},
	});
	runningHosts.add(host);
	host.once("exit", () => runningHosts.delete(host));
	return host;
}

/** The host takes the first browser that it finds: the system's own, which here needs no display. */
function putDrivenBrowserOnPath(home: string, switches: readonly string[]): void {
	const folder = join(home, "bin");
	mkdirSync(folder, { recursive: true });
	writeFileSync(
		join(folder, "chromium"),
		`#!/bin/sh\nexec "${findBrowser()}" --headless=new --remote-debugging-port=0 ${switches.join(" ")} "$@"\n`,
		{ mode: 0o755 },
	);
	// Whatever else showed a folder would outlive the test, and write into this home.
	writeFileSync(join(folder, "xdg-open"), "#!/bin/sh\n", { mode: 0o755 });
}

/** The browser writes its port into a file once it can be driven. */
async function connect(portFile: string, host: ChildProcess): Promise<Browser> {
	while (host.exitCode === null) {
		try {
			const [port] = readFileSync(portFile, "utf8").split("\n");
			return await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
		} catch {
			await wait(20);
		}
	}
	throw new Error("The application ended before its window was open.");
}

/** Drops files or folders of the disk. */
export async function dropOnSetlist(page: Page, files: string[]): Promise<void> {
	const session = await page.context().newCDPSession(page);
	for (const type of ["dragEnter", "dragOver", "drop"] as const) {
		await session.send("Input.dispatchDragEvent", {
			type,
			x: 160,
			y: 400,
			data: { items: [], files, dragOperationsMask: 1 },
		});
	}
	await session.detach();
}
