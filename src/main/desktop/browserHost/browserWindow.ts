import { spawn } from "node:child_process";
import { Readable, Writable } from "node:stream";
import type { MenuRole, WindowLook } from "../desktop.ts";
import { openDebuggingPipe } from "./debuggingPipe.ts";
import { DROPPED_FILES } from "./hostProtocol.ts";
import { getWindow, performRole, type ShownPage } from "./windowRoles.ts";

/** The application's window: a browser with a profile of its own and nothing of a browser to see. */
export interface BrowserWindow {
	/** "" when the browser does not know. */
	pathOfDroppedFile(number: number): Promise<string>;
	focus(): void;
	perform(role: MenuRole): void;
	/** As if the user closed it: the page saves first, and may ask. */
	close(): void;
	/** The same, but whatever the page would ask is answered with yes. */
	closeUnasked(): void;
}

interface Opening {
	program: string;
	/** The browser's own folder for this application. */
	profile: string;
	/** Handed over through the pipe, since every user of the machine can read a command line. */
	address: URL;
	look: WindowLook;
	permissions: string[];
	onPageDied: (reason: string) => void;
	/** The browser has ended, or could not start. */
	onClosed: (failed: boolean) => void;
}

interface Target {
	targetId: string;
	type: string;
}

export function openBrowserWindow(opening: Opening): BrowserWindow {
	const { program, profile, address, look, permissions, onPageDied, onClosed } = opening;
	const browser = spawn(
		program,
		[
			// An empty page without the secret path. Ours takes its place, and its process too, which is quicker.
			`--app=${address.origin}`,
			"--renderer-process-limit=1",
			`--window-size=${look.width},${look.height}`,
			`--user-data-dir=${profile}`,
			"--remote-debugging-pipe",
			...QUIET,
			...(process.getuid?.() === 0 ? WITHOUT_SANDBOX : []),
		],
		// A process group of its own: Ctrl+C in the terminal reaches the host, which lets the page save.
		{ detached: process.platform !== "win32", stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"] },
	);
	browser.once("error", () => onClosed(true));
	browser.once("exit", (code) => onClosed(code !== 0));
	const [, , , toBrowser, fromBrowser] = browser.stdio;
	if (!(toBrowser instanceof Writable && fromBrowser instanceof Readable)) {
		throw new Error("The browser was started without its debugging pipe.");
	}
	const pipe = openDebuggingPipe(toBrowser, fromBrowser);
	const page = showPage();
	ignoreFailure(page);

	async function showPage(): Promise<ShownPage> {
		const targetId = await new Promise<string>((resolve) => {
			pipe.on<{ targetInfo: Target }>("Target.targetCreated", ({ targetInfo }) => {
				if (targetInfo.type === "page") resolve(targetInfo.targetId);
			});
			ignoreFailure(pipe.send("Target.setDiscoverTargets", { discover: true }));
		});
		pipe.on<Target>("Target.targetDestroyed", (target) => {
			// On macOS a browser stays after its last window.
			if (target.targetId === targetId) ignoreFailure(pipe.send("Browser.close"));
		});
		pipe.on<Target & { status: string }>("Target.targetCrashed", (target) => {
			if (target.targetId === targetId) onPageDied(target.status);
		});
		ignoreFailure(pipe.send("Browser.grantPermissions", { origin: address.origin, permissions }));
		const { sessionId } = await pipe.send<{ sessionId: string }>("Target.attachToTarget", {
			targetId,
			flatten: true,
		});
		await pipe.send("Page.navigate", { url: address.href }, sessionId);
		ignoreFailure(pipe.send("Page.resetNavigationHistory", {}, sessionId));
		// Its questions can then be answered from here.
		ignoreFailure(pipe.send("Page.enable", {}, sessionId));
		return { targetId, sessionId };
	}

	return {
		async pathOfDroppedFile(number) {
			const { sessionId } = await page;
			const { result } = await pipe.send<{ result: { objectId?: string } }>(
				"Runtime.evaluate",
				{ expression: `${DROPPED_FILES}[${Number(number)}]` },
				sessionId,
			);
			const { path } = await pipe.send<{ path: string }>(
				"DOM.getFileInfo",
				{ objectId: result.objectId },
				sessionId,
			);
			return path;
		},
		focus: () => ignoreFailure(bringToFront()),
		perform: (role) => ignoreFailure(page.then((shown) => performRole(role, pipe.send, shown))),
		close: () => ignoreFailure(close()),
		closeUnasked: () => ignoreFailure(closeUnasked()),
	};

	async function close(): Promise<void> {
		const { sessionId } = await page;
		await pipe.send("Page.close", {}, sessionId);
	}

	async function closeUnasked(): Promise<void> {
		const { sessionId } = await page;
		const sayYes = () => ignoreFailure(pipe.send("Page.handleJavaScriptDialog", { accept: true }, sessionId));
		pipe.on("Page.javascriptDialogOpening", sayYes);
		// The user may have been asked already.
		sayYes();
		await close();
	}

	async function bringToFront(): Promise<void> {
		const { targetId } = await page;
		const { windowId, bounds } = await getWindow(pipe.send, targetId);
		if (bounds.windowState === "minimized") {
			await pipe.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "normal" } });
		}
		await pipe.send("Target.activateTarget", { targetId });
	}
}

/** Whatever is asked of a window that is just closing fails, and nobody misses it. */
function ignoreFailure(work: Promise<unknown>): void {
	work.catch(() => {});
}

/** An application does not update components, offer translations or ask for a search engine. */
const QUIET = [
	// Nor does it speak to other computers: there is no such proxy, and this machine's own pages need none.
	"--proxy-server=127.0.0.1:9",
	"--no-first-run",
	"--no-default-browser-check",
	"--disable-background-networking",
	"--disable-breakpad",
	"--disable-component-update",
	"--disable-default-apps",
	"--disable-extensions",
	"--disable-sync",
	"--disable-features=Translate",
	"--disable-search-engine-choice-screen",
	"--hide-crash-restore-bubble",
	"--password-store=basic",
];

/** The sandbox does not work as root; the second switch removes the bar that warns of the first. */
const WITHOUT_SANDBOX = ["--no-sandbox", "--test-type"];
