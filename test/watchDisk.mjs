// Loaded into an export before anything else: notes the order in which files reach the disk itself.
import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";

const { openSync, fsyncSync, renameSync } = fs;
const openPaths = new Map();

fs.openSync = (path, ...options) => {
	const file = openSync(path, ...options);
	openPaths.set(file, String(path));
	return file;
};
fs.fsyncSync = (file) => {
	fsyncSync(file);
	note({ flushed: openPaths.get(file) });
};
fs.renameSync = (from, to) => {
	renameSync(from, to);
	note({ from, to });
};
syncBuiltinESMExports();

/** @param {object} event */
function note(event) {
	fs.appendFileSync(process.env.DISK_LOG ?? "", `${JSON.stringify(event)}\n`);
}
