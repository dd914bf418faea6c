import type { PushChannel, RequestChannel } from "../bridge.ts";

/**
 * What the main process needs of a desktop. Everything in main/ knows a shell by this interface alone;
 * Electron and the browser host stand behind it.
 */
export interface Desktop extends DesktopFacts {
	/**
	 * False when the application runs already: that one has been handed this one's command line, and this
	 * one must end. Paths on the command line are relative to its working folder.
	 */
	takeSingleInstance(
		onSecondStart: (commandLine: string[], workingFolder: string) => void,
	): boolean | Promise<boolean>;
	/** Files and folders that the operating system hands over; listened to before the shell is ready. */
	onOpenPath(listener: (path: string) => void): void;
	whenReady(): Promise<void>;

	openSplash(): Splash | null;
	/** A new window with the page in it, hidden where the shell has a splash for the time until then. */
	openWindow(look: WindowLook): DesktopWindow;
	/** The user wants the application back while it has no window: a click on its icon in the Dock. */
	onActivatedWithoutWindow(listener: () => void): void;
	onLastWindowClosed(listener: () => void): void;
	/** The program ends when the listener's work is done. */
	onBeforeQuit(listener: () => Promise<unknown>): void;
	quit(): void;

	/** An exception of the handler fails the page's request with its message. */
	answer<Payload, Answer>(
		request: RequestChannel<Payload, Answer>,
		handler: (payload: Payload, page: Page) => Answer | Promise<Answer>,
	): void;
	pushToAll<Payload>(push: PushChannel<Payload>, payload: Payload): void;
	/** Answers whatever the page fetches or plays below the address that `getStemMediaUrl` gives it. */
	serveMedia(handler: (request: Request) => Promise<Response>): void;
	/** Everything else that a page may ask its browser for is refused. */
	allowPermission(permission: "midi" | "midiSysex"): void;

	/** Null for a program that does not replace itself, or whose feed has no address. */
	followUpdates(feed: string, tell: (news: UpdateNews) => void): Promise<UpdateClient | null>;

	/** What the menu's "about" shows. */
	setAbout(about: About): void;
	/** Replaces the application's menu. */
	setMenu(menus: readonly Menu[]): void;

	showMessage(message: Message): Promise<void>;
	/** Opens with whatever the system uses for it; gives the system's error text, "" when it went well. */
	openPath(path: string): Promise<string>;
	/** Shows a file selected in its folder, and answers alike. */
	revealFile(path: string): Promise<string>;

	/** Runs a script of the application in a process of its own; see `parentProcess` for its side. */
	startProcess(script: string, name: string): ChildProcess;
}

export interface DesktopFacts {
	version: string;
	/** Installed, not run from the source tree. */
	packaged: boolean;
	folders: { userData: string; documents: string; resources: string };
	/** As macOS applications do: the last window closes, the program stays. */
	staysWithoutWindows: boolean;
}

/** One page that asked for something. */
export interface Page {
	/** The same in all its requests. */
	id: string;
	/** Lost when the page is gone. */
	push<Payload>(push: PushChannel<Payload>, payload: Payload): void;
	/** The paths that the user chose; none when the dialog was cancelled. */
	choose(choice: Choice): Promise<string[]>;
	/** Where a new file of this name goes; null when the dialog was cancelled. */
	chooseTarget(name: string): Promise<string | null>;
}

export interface Choice {
	/** Each is chosen in places of its own. */
	subject: "stems" | "projects" | "exports";
	/** What the user chooses for what. Without words, the dialog has its usual ones. */
	words: { title: string; button: string } | null;
	files: boolean;
	folders: boolean;
	multiple: boolean;
	/** Extensions without their dot, "*" for all. */
	filters: { name: string; extensions: string[] }[];
}

export interface WindowLook {
	width: number;
	height: number;
	minWidth: number;
	minHeight: number;
	background: string;
}

export interface DesktopWindow {
	/** The page has been drawn for the first time. */
	onReady(listener: () => void): void;
	/** The page's scripts have run, after every reload too. */
	onLoaded(listener: () => void): void;
	onPageDied(listener: (reason: string) => void): void;
	onClosed(listener: () => void): void;
	show(): void;
	/** In front of all others, also out of the Dock or the task bar. */
	focus(): void;
	close(): void;
	/** False when the page is gone and did not get it. */
	push<Payload>(push: PushChannel<Payload>, payload: Payload): boolean;
}

export interface Splash {
	close(): void;
}

export interface UpdateClient {
	/** What it finds, it downloads; the news tell of both. */
	check(): Promise<unknown>;
	/** Ends the program, and starts the new one. */
	install(): void;
}

export type UpdateNews =
	| { event: "checking" | "none" }
	| { event: "available" | "downloaded"; version: string; releaseDate: string | null }
	| { event: "progress"; percent: number; bytesPerSecond: number; total: number; transferred: number }
	| { event: "error"; error: Error };

export interface About {
	name: string;
	version: string;
	credits: string;
	website: string;
	copyright: string;
	authors: string[];
}

export interface Menu {
	label: string;
	/** Null: a line between two groups. */
	entries: readonly (MenuEntry | null)[];
}

export interface MenuEntry {
	label: string;
	/** "Shift+CmdOrCtrl+S" */
	keys: string | null;
	/** Null: the entry has no tick. */
	isTicked: boolean | null;
	/** What the shell itself does; null where `choose` does it. */
	role: MenuRole | null;
	/** The page has drawn the menu itself; null for a menu that is the system's. */
	choose(byKey: boolean, page: Pick<Page, "push"> | null): void;
}

/** By Electron's names. */
export type MenuRole =
	| "about"
	| "services"
	| "hide"
	| "hideOthers"
	| "unhide"
	| "quit"
	| "undo"
	| "redo"
	| "cut"
	| "copy"
	| "paste"
	| "selectAll"
	| "togglefullscreen"
	| "zoomIn"
	| "zoomOut"
	| "resetZoom"
	| "reload"
	| "forceReload"
	| "toggleDevTools";

export interface Message {
	kind: "info" | "error";
	title: string;
	message: string;
	detail: string;
}

/** Messages between two processes cross as JSON. */
export interface ProcessMessages {
	post(message: unknown): void;
	onMessage<Message>(listener: (message: Message) => void): void;
}

export interface ChildProcess extends ProcessMessages {
	/** Also when it could not start. */
	onExit(listener: (code: number | null) => void): void;
	end(): void;
}
