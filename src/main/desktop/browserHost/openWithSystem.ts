import { type SpawnOptions, spawn } from "node:child_process";
import { dirname } from "node:path";

type Command = [program: string, ...args: string[]];

const OPENERS: Partial<Record<NodeJS.Platform, (path: string) => Command>> = {
	darwin: (path) => ["open", path],
	win32: (path) => ["explorer", path],
};

const REVEALERS: Partial<Record<NodeJS.Platform, (path: string) => Command>> = {
	darwin: (path) => ["open", "-R", path],
	// The Explorer wants quotation marks around the path alone; Node would put them around the whole argument.
	win32: (path) => ["explorer", `/select,"${path}"`],
};

/** On Linux, every program that might open a path is tried in turn. */
const LONGEST_SEARCH_MS = 10_000;

const openOnLinux = (path: string): Command => ["xdg-open", path];

/** Gives the error text, "" when the system took the path. */
export function openPath(path: string): Promise<string> {
	return run((OPENERS[process.platform] ?? openOnLinux)(path));
}

export function revealFile(path: string): Promise<string> {
	const command = (REVEALERS[process.platform] ?? ((file) => openOnLinux(dirname(file))))(path);
	return run(command, { windowsVerbatimArguments: true });
}

function run([program, ...args]: Command, options: SpawnOptions = {}): Promise<string> {
	return new Promise((resolve) => {
		const opener = spawn(program, args, { detached: true, stdio: "ignore", ...options });
		opener.once("error", (error) => resolve(error.message));
		// The Windows Explorer ends with 1 whatever happens.
		opener.once("exit", (code) =>
			resolve(code && program !== "explorer" ? `${program}: exit code ${code}` : ""),
		);
		// Some openers are the application itself and stay as long as it does.
		setTimeout(() => resolve(""), LONGEST_SEARCH_MS).unref();
		opener.unref();
	});
}
