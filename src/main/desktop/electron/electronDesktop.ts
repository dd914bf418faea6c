import { join } from "node:path";
import {
	app,
	BrowserWindow,
	dialog,
	Menu as ElectronMenu,
	ipcMain,
	protocol,
	session,
	shell,
	utilityProcess,
	webContents,
} from "electron";
import { errorMessage } from "../../../core/errorMessage.ts";
import { applicationRoot } from "../../../services/applicationRoot.ts";
import { getLanguage } from "../../../services/language.ts";
import type { PushChannel } from "../../bridge.ts";
import type { Choice, Desktop, DesktopWindow, MenuEntry, MenuRole, Page, WindowLook } from "../desktop.ts";
import { LOSS_QUESTION } from "../lossQuestion.ts";
import { connectUpdater } from "./updateClient.ts";
import { MEDIA_SCHEME, type RequestOutcome, UNDO_CHANNEL } from "./wireFormat.ts";

const isMac = process.platform === "darwin";

let asksBeforeClosing = true;

/** Electron as the program's desktop. Declares the media scheme, which is possible only before it is ready. */
export function createElectronDesktop(): Desktop {
	app.setName("GigLoom");
	protocol.registerSchemesAsPrivileged([
		{
			scheme: MEDIA_SCHEME,
			privileges: { standard: true, secure: true, supportFetchAPI: true, corsEnabled: true, stream: true },
		},
	]);
	const workBeforeQuit: (() => Promise<unknown>)[] = [];
	const permissions: string[] = [];
	let workDone = false;
	ipcMain.on(UNDO_CHANNEL, undoTypedText);
	// The system does not wait for an answer.
	for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
		process.once(signal, () => {
			asksBeforeClosing = false;
			app.quit();
		});
	}
	app.on("will-quit", async (event) => {
		if (workDone) return;
		event.preventDefault();
		await Promise.allSettled(workBeforeQuit.map((work) => work()));
		// A second start may have opened a window meanwhile.
		if (BrowserWindow.getAllWindows().length > 0) return;
		workDone = true;
		app.quit();
	});

	return {
		version: app.getVersion(),
		packaged: app.isPackaged,
		folders: {
			userData: app.getPath("userData"),
			documents: app.getPath("documents"),
			resources: process.resourcesPath,
		},
		staysWithoutWindows: isMac,

		takeSingleInstance(onSecondStart) {
			app.on("second-instance", (_event, commandLine, workingFolder) =>
				onSecondStart(commandLine, workingFolder),
			);
			return app.requestSingleInstanceLock();
		},
		onOpenPath: (listener) =>
			app.on("open-file", (event, path) => {
				event.preventDefault();
				listener(path);
			}),
		async whenReady() {
			await app.whenReady();
		},

		openSplash,
		openWindow,
		async onActivatedWithoutWindow(listener) {
			// The launch itself is an activation too, before there can be a window.
			await app.whenReady();
			app.on("activate", () => {
				if (BrowserWindow.getAllWindows().length === 0) listener();
			});
		},
		onLastWindowClosed: (listener) => app.on("window-all-closed", listener),
		onBeforeQuit: (work) => workBeforeQuit.push(work),
		quit: () => app.quit(),

		answer({ channel }, handler) {
			// Electron would put words of its own before an exception's message.
			ipcMain.handle(channel, async (event, payload): Promise<RequestOutcome> => {
				try {
					return { value: await handler(payload, pageOf(event.sender)) };
				} catch (error) {
					return { error: errorMessage(error) };
				}
			});
		},
		pushToAll(push, payload) {
			for (const window of BrowserWindow.getAllWindows()) send(window.webContents, push, payload);
		},
		serveMedia: (handler) =>
			protocol.handle(MEDIA_SCHEME, async (request) => {
				const response = await handler(request);
				// The page is a file, so to the browser this scheme is another origin.
				response.headers.set("Access-Control-Allow-Origin", "*");
				return response;
			}),
		allowPermission(permission) {
			permissions.push(permission);
			session.defaultSession.setPermissionRequestHandler((_page, asked, answer) =>
				answer(permissions.includes(asked)),
			);
			session.defaultSession.setPermissionCheckHandler((_page, asked) => permissions.includes(asked));
		},

		async followUpdates(feed, tell) {
			if (!app.isPackaged || !feed) return null;
			// Loaded by programs that need it alone.
			const { default: updaters } = await import("electron-updater");
			return connectUpdater(updaters.autoUpdater, feed, tell);
		},

		setAbout: ({ name, version, credits, website, copyright, authors }) =>
			app.setAboutPanelOptions({
				applicationName: name,
				applicationVersion: version,
				version,
				// macOS shows no website, so it stands on a line of its own there.
				credits: [credits, website].filter(Boolean).join("\n"),
				...(website && { website }),
				...(copyright && { copyright }),
				authors,
			}),
		setMenu: (menus) =>
			ElectronMenu.setApplicationMenu(
				ElectronMenu.buildFromTemplate(
					menus.map(({ label, entries }) => ({ label: plain(label), submenu: entries.map(menuItem) })),
				),
			),

		async showMessage({ kind, title, message, detail }) {
			await dialog.showMessageBox({ type: kind, title, message, detail });
		},
		openPath: (path) => shell.openPath(path),
		async revealFile(path) {
			shell.showItemInFolder(path);
			return "";
		},

		startProcess(script, name) {
			const child = utilityProcess.fork(script, [], { serviceName: name });
			return {
				post: (message) => child.postMessage(JSON.stringify(message)),
				onMessage: (listener) => child.on("message", (text) => listener(JSON.parse(text))),
				onExit: (listener) => child.on("exit", listener),
				end: () => child.kill(),
			};
		},
	};
}

function menuItem(entry: MenuEntry | null): Electron.MenuItemConstructorOptions {
	if (!entry) return { type: "separator" };
	const { label, keys, isTicked, role, choose } = entry;
	return {
		label: plain(label),
		...(keys && { accelerator: keys }),
		...(isTicked !== null && { type: "radio", checked: isTicked }),
		...(role
			? performRole(role)
			: { click: (_item, _window, event) => choose(event.triggeredByAccelerator ?? false, null) }),
	};
}

const performRole = (role: MenuRole) => (role === "undo" ? { click: undo } : { role });

/** The system knows typed text alone. A dialog of its own has the focus where no window has it. */
function undo(_item: Electron.MenuItem, window: Electron.BaseWindow | undefined): void {
	if (window instanceof BrowserWindow) window.webContents.send(UNDO_CHANNEL);
	else undoTypedText();
}

function undoTypedText(): void {
	if (isMac) ElectronMenu.sendActionToFirstResponder("undo:");
	else webContents.getFocusedWebContents()?.undo();
}

/** A single "&" would underline the letter after it. */
function plain(label: string): string {
	return label.replaceAll("&", "&&");
}

function openWindow({ background, ...size }: WindowLook): DesktopWindow {
	const window = new BrowserWindow({
		...size,
		backgroundColor: background,
		show: false,
		// Only macOS leaves its window buttons on a page that draws its own title bar.
		...(isMac && { titleBarStyle: "hidden", trafficLightPosition: { x: 18, y: 19 } }),
		webPreferences: {
			preload: join(applicationRoot, "dist", "main", "preload.cjs"),
			contextIsolation: true,
			nodeIntegration: false,
			sandbox: true,
			webSecurity: true,
			// It would fetch its dictionaries from outside.
			spellcheck: false,
		},
	});
	// Any other page in this window would get `gigLoom` too, and with it the user's files.
	window.webContents.on("will-navigate", (event) => event.preventDefault());
	window.webContents.setWindowOpenHandler(() => ({ action: "deny" }));
	// Without an answer, a page that would lose something keeps its window open without a word.
	window.webContents.on("will-prevent-unload", (event) => {
		if (!asksBeforeClosing || isLossAccepted(window)) event.preventDefault();
	});
	window.loadFile(join(applicationRoot, "dist", "page", "index.html"));
	return {
		onReady: (listener) => window.once("ready-to-show", listener),
		onLoaded: (listener) => window.webContents.on("did-finish-load", listener),
		onPageDied: (listener) =>
			window.webContents.on("render-process-gone", (_event, { reason }) => listener(reason)),
		onClosed: (listener) => window.once("closed", listener),
		show: () => window.show(),
		focus() {
			if (window.isMinimized()) window.restore();
			window.show();
			window.focus();
		},
		close: () => window.close(),
		push: (push, payload) => !window.isDestroyed() && send(window.webContents, push, payload),
	};
}

/** The answer has to be there before the window can close. */
function isLossAccepted(window: BrowserWindow): boolean {
	const { title, message, leave, stay } = LOSS_QUESTION[getLanguage()];
	const buttons = [leave, stay];
	const choice = {
		type: "warning",
		message: title,
		detail: message,
		buttons,
		defaultId: 1,
		cancelId: 1,
	} as const;
	return dialog.showMessageBoxSync(window, choice) === 0;
}

function openSplash() {
	const splash = new BrowserWindow({
		width: 480,
		height: 240,
		frame: false,
		transparent: true,
		resizable: false,
		skipTaskbar: true,
	});
	splash.loadFile(join(applicationRoot, "assets", "splash.html"));
	return {
		close() {
			// The user may have been faster.
			if (!splash.isDestroyed()) splash.close();
		},
	};
}

function pageOf(page: Electron.WebContents): Page {
	return {
		id: String(page.id),
		push: (push, payload) => send(page, push, payload),
		async choose({ words, files, folders, multiple, filters }: Choice) {
			const options: Electron.OpenDialogOptions = {
				...(words && { title: words.title, message: words.title, buttonLabel: words.button }),
				filters,
				properties: [
					...(files ? ["openFile" as const] : []),
					// Elsewhere than on macOS, every dialog makes folders.
					...(folders ? ["openDirectory" as const, "createDirectory" as const] : []),
					...(multiple ? ["multiSelections" as const] : []),
				],
			};
			const owner = BrowserWindow.fromWebContents(page);
			const { filePaths } = await (owner
				? dialog.showOpenDialog(owner, options)
				: dialog.showOpenDialog(options));
			return filePaths;
		},
		async chooseTarget(defaultPath) {
			const owner = BrowserWindow.fromWebContents(page);
			const { filePath } = await (owner
				? dialog.showSaveDialog(owner, { defaultPath })
				: dialog.showSaveDialog({ defaultPath }));
			return filePath || null;
		},
	};
}

function send<Payload>(
	page: Electron.WebContents,
	{ channel }: PushChannel<Payload>,
	payload: Payload,
): boolean {
	if (page.isDestroyed()) return false;
	page.send(channel, payload);
	return true;
}
