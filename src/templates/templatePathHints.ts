/** The default template set as projects name it, wherever the application is installed. */
export const DEFAULT_TEMPLATE_PATH = "assets/templates/default/GIG_LOOM_Default.als";

/** Whether a path names the default template set, judged by its text alone. */
export function isBundledDefaultTemplatePathString(path: string | null | undefined): boolean {
	return toSlashes(path).toLowerCase().endsWith(DEFAULT_TEMPLATE_PATH.toLowerCase());
}

export function toSlashes(path: string | null | undefined): string {
	return (path ?? "").replaceAll("\\", "/").trim();
}
