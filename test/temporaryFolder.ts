import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** A new folder, which goes when the hook runs: `afterAll` for a file's tests, `onTestFinished` for one. */
export function temporaryFolder(hook: (remove: () => void) => void): string {
	const folder = mkdtempSync(join(tmpdir(), "gigloom-"));
	hook(() => rmSync(folder, { recursive: true }));
	return folder;
}
