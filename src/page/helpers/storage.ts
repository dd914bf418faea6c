/** What this browser remembers from start to start; nothing where it keeps no storage. */
export function recall(key: string): string | null {
	try {
		return localStorage.getItem(key);
	} catch {
		return null;
	}
}

export function remember(key: string, value: string): void {
	try {
		localStorage.setItem(key, value);
	} catch {
		// It holds until the page is closed.
	}
}
