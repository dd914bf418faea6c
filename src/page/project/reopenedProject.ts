import { recall, remember } from "../helpers/storage.ts";
import type { PageState } from "../store.ts";
import { openProjectAt } from "./projectFile.ts";

/** The folder of the project that this window has. */
const OPEN_PROJECT = "gigloom.openProject";

/** To be called after every change of the page. The tour's demo has no folder, and is not meant. */
export function rememberOpenProject({ project }: PageState): void {
	if (project.path) remember(OPEN_PROJECT, project.path, "sessionStorage");
}

/** After a reload. A copy of a browser's tab remembers the same, and both would save the project then. */
export async function reopenProject(): Promise<void> {
	const [start] = performance.getEntriesByType("navigation");
	const isReload = start instanceof PerformanceNavigationTiming && start.type === "reload";
	const path = isReload ? recall(OPEN_PROJECT, "sessionStorage") : null;
	if (path) await openProjectAt(path);
}
