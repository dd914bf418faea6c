/** Its keys, folders and file manager have names of their own. */
export function isMac(): boolean {
	return navigator.userAgent.includes("Macintosh");
}
