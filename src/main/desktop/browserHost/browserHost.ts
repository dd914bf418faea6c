/*
 * Builds the Desktop out of a local page server and, where possible, a browser window. Opening a
 * window starts the server, then either launches the browser or prints the address. Requests from
 * pages arrive through the server's handlers, and pushes go out to the pages that the server
 * lists. The variables at the top of createBrowserHost are the shared state: whether a browser is
 * set decides which menu entries exist and how quitting proceeds. When the browser closes, the
 * server closes first and the listeners for the last window run after it.
 */
import { EventEmitter } from "node:events";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { applicationRoot } from "../../../services/applicationRoot.ts";
import { findFreePath } from "../../../services/freePath.ts";
import type { PushChannel } from "../../bridge.ts";
import type { About, Desktop, Menu, MenuEntry, Page, WindowLook } from "../desktop.ts";
import { type BrowserWindow, openBrowserWindow } from "./browserWindow.ts";
import { startNodeProcess } from "./childProcess.ts";
import { createDialogs } from "./dialogs.ts";
import { findBrowser, hasDisplay } from "./findBrowser.ts";
import { listFolder, listPlaces, makeFolder } from "./folderListing.ts";
import { hostPushes, hostRequests } from "./hostProtocol.ts";
import { openPath, revealFile } from "./openWithSystem.ts";
import { createPageServer, type ServedPage } from "./pageServer.ts";
import { rememberedPort, rememberPort } from "./rememberedPort.ts";
import { handOverToRunning } from "./singleInstance.ts";
import { userDataFolder, userFolder } from "./systemFolders.ts";
import { isWindowRole } from "./windowRoles.ts";

/** What happens to the application's window. */
type WindowLife = EventEmitter<{ loaded: []; pageDied: [reason: string]; closed: [] }>;

/**
 * The desktop for machines without Electron: the page is served to this machine alone and shown in a
 * window of the installed browser. Without a browser or a display, the user opens the printed address.
 */
export function createBrowserHost(): Desktop {
	const { productName, version }: { productName: string; version: string } = JSON.parse(
		readFileSync(join(applicationRoot, "package.json"), "utf8"),
	);
	const userData = userDataFolder(productName);
	const server = createPageServer(
		join(applicationRoot, "dist", "page"),
		join(applicationRoot, "dist", "hostPage", "hostPage.js"),
	);
	const dialogs = createDialogs(server);
	const permissions: string[] = [];
	const lastWindowClosed: (() => void)[] = [];
	const workBeforeQuit: (() => Promise<unknown>)[] = [];
	let window: WindowLife | null = null;
	let browser: BrowserWindow | null = null;
	let about: About | null = null;
	let menus: readonly Menu[] = [];
	/** Printed where the application has no window of its own. */
	let invitation = "";

	// The menus go back as the answer because a page that loads after setMenu has missed its push.
	server.answer(hostRequests.pageLoaded, () => {
		window?.emit("loaded");
		return possibleMenus();
	});
	server.answer(hostRequests.chooseMenuEntry, ({ menu, entry, byKey }, page) => {
		// The page sends positions, not names, so they must be looked up in the same filtered list
		// that it was given. A position that holds nothing, or a null entry, falls back to the
		// empty object and does nothing.
		const { role = null, choose } = possibleMenus()[menu]?.entries[entry] ?? {};
		if (role === "quit") quit();
		else if (role === "about") showAbout(page);
		else if (role) browser?.perform(role);
		else choose?.(byKey, page);
	});
	server.answer(hostRequests.pathOfDroppedFile, (number) => browser?.pathOfDroppedFile(number) ?? "");
	server.answer(hostRequests.listPlaces, listPlaces);
	server.answer(hostRequests.listFolder, listFolder);
	server.answer(hostRequests.makeFolder, makeFolder);

	async function showPage(life: WindowLife, look: WindowLook): Promise<void> {
		const address = await server.open(rememberedPort(userData), look.background);
		let everLoaded = false;
		// The port is remembered only once a page has loaded from it, and only at the first load
		// of this window.
		life.once("loaded", () => {
			everLoaded = true;
			rememberPort(userData, address.port);
		});
		const program = hasDisplay() ? findBrowser() : null;
		if (!program) return invite(address);
		browser = openBrowserWindow({
			program,
			profile: join(userData, "browser"),
			address,
			look,
			permissions,
			onPageDied: (reason) => life.emit("pageDied", reason),
			// A browser that fails before any page has loaded does not end the window: the server
			// stays open and the user is given the address instead. After a first load, a failure
			// counts as an ordinary close.
			onClosed: (failed) => (failed && !everLoaded ? invite(address) : closeWindow(life)),
		});
	}

	function invite(address: URL): void {
		// With no browser set, the menus lose the entries for window roles, and quit asks the
		// pages itself.
		browser = null;
		invitation = `Open GigLoom in your browser: ${address}`;
		console.log(invitation);
	}

	async function closeWindow(life: WindowLife): Promise<void> {
		browser = null;
		// What the page saved last may still be on its way.
		await server.close();
		window = null;
		life.emit("closed");
		for (const listener of lastWindowClosed) listener();
	}

	async function quit(): Promise<void> {
		// Its end leads back here.
		if (browser) return browser.close();
		// The pages are asked one after another, and the first refusal stops the quit with nothing
		// ended.
		for (const page of server.pages()) {
			if (!(await dialogs.mayEnd(page))) return;
		}
		await end();
	}

	async function end(): Promise<void> {
		const leftOpen = window;
		// allSettled waits for all the work even if one promise rejects, so a failed task does not
		// keep the program from ending.
		await Promise.allSettled(workBeforeQuit.map((work) => work()));
		// A second start may have opened a window meanwhile.
		if (window === leftOpen) process.exit();
	}

	/** A page in the user's own browser has that one's menus beside it, for whatever this one then lacks. */
	function possibleMenus(): Menu[] {
		const isPossible = (entry: MenuEntry | null) =>
			!entry?.role ||
			["quit", "about"].includes(entry.role) ||
			(browser !== null && isWindowRole(entry.role));
		// Filtering moves the positions that chooseMenuEntry relies on. For entries A, a window
		// role and B, a page without the browser window gets A and B, and position 1 means B. Null
		// entries pass the filter, but a menu left with nothing else is dropped.
		return menus
			.map(({ label, entries }) => ({ label, entries: entries.filter(isPossible) }))
			.filter(({ entries }) => entries.some(Boolean));
	}

	function showAbout(page: ServedPage): void {
		if (!about) return;
		const { name: title, version, credits, website, copyright, authors } = about;
		// Empty parts are taken out before joining, so they leave no blank lines in the message.
		const detail = [credits, website, copyright, ...authors].filter(Boolean).join("\n");
		dialogs.showMessage(page, { kind: "info", title, message: version, detail });
	}

	function pushToAll<Payload>(push: PushChannel<Payload>, payload: Payload): void {
		for (const page of server.pages()) page.push(push, payload);
	}

	/** One of several tabs: a project that all of them opened would be saved by each. */
	function pushToNewest<Payload>(push: PushChannel<Payload>, payload: Payload): boolean {
		// With no page open this is undefined, and the false returned below tells the caller that
		// nobody received the push.
		const page = server.pages().at(-1);
		page?.push(push, payload);
		return page !== undefined;
	}

	// Ties the dialogs to the page that made the request, so that with several tabs the question
	// appears where the user acted.
	const pageOf = (page: ServedPage): Page => ({
		id: page.name,
		push: page.push,
		choose: (choice) => dialogs.choose(page, choice),
		async chooseTarget(name) {
			// A cancelled choice that yields an empty list leaves path undefined, and the caller
			// gets null.
			const [path] = await dialogs.choose(page, {
				subject: "projects",
				words: null,
				files: false,
				folders: true,
				multiple: false,
				filters: [],
			});
			return path ? findFreePath(join(path, name)) : null;
		},
	});

	// The system does not wait for an answer.
	for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
		// Neither branch puts the question that quit asks of the pages. Because of once, a repeat
		// of the same signal meets Node's default handling and ends the process at once.
		process.once(signal, () => (browser ? browser.closeUnasked() : end()));
	}

	return {
		version,
		packaged: false,
		folders: { userData, documents: userFolder("documents"), resources: applicationRoot },
		staysWithoutWindows: false,

		async takeSingleInstance(onSecondStart) {
			const thisStart = { commandLine: process.argv.slice(1), workingFolder: process.cwd() };
			// The callback serves later starts: it runs in the instance that is already running,
			// and what it returns is the reply that the later start prints. Only a null reply
			// means that this start is the one to go on.
			const reply = await handOverToRunning(userData, thisStart, ({ commandLine, workingFolder }) => {
				onSecondStart(commandLine, workingFolder);
				return invitation;
			});
			if (reply) console.log(reply);
			return reply === null;
		},
		onOpenPath() {
			// The operating system hands over to installed applications only.
		},
		whenReady: async () => {},

		openSplash: () => null,
		openWindow(look) {
			const life: WindowLife = new EventEmitter();
			window = life;
			// Not awaited, so the caller has the window object, and can attach its listeners,
			// before the first "loaded" is emitted.
			showPage(life, look);
			return {
				// Ready and loaded are the same event here, and both listeners run again whenever
				// a page reports that it has loaded.
				onReady: (listener) => life.on("loaded", listener),
				onLoaded: (listener) => life.on("loaded", listener),
				onPageDied: (listener) => life.on("pageDied", listener),
				onClosed: (listener) => life.on("closed", listener),
				show() {},
				focus: () => browser?.focus(),
				close: () => browser?.close(),
				push: pushToNewest,
			};
		},
		onActivatedWithoutWindow() {},
		onLastWindowClosed: (listener) => lastWindowClosed.push(listener),
		onBeforeQuit: (work) => workBeforeQuit.push(work),
		quit,

		answer: (request, handler) => server.answer(request, (payload, page) => handler(payload, pageOf(page))),
		pushToAll,
		serveMedia: server.serveMedia,
		allowPermission: (permission) => permissions.push(permission),

		followUpdates: async () => null,

		setAbout: (given) => {
			about = given;
		},
		setMenu(given) {
			menus = given;
			// Sends the filtered menus, not the given ones, to keep the pages' positions in step
			// with chooseMenuEntry.
			pushToAll(hostPushes.onMenu, possibleMenus());
		},
		async showMessage(message) {
			// The newest page shows the message; without one it goes to the error output, so it is
			// not lost.
			const page = server.pages().at(-1);
			if (page) await dialogs.showMessage(page, message);
			else console.error([message.title, message.message, message.detail].join("\n"));
		},
		openPath,
		revealFile,
		startProcess: startNodeProcess,
	};
}
