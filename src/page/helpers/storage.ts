/** From start to start, or in this window alone, as long as it is open. */
type Memory = "localStorage" | "sessionStorage";

/** What this browser remembers; nothing where it keeps no storage. */
export function recall(key: string, memory: Memory = "localStorage"): string | null {
	try {
		return globalThis[memory].getItem(key);
	} catch {
		return null;
	}
}

export function remember(key: string, value: string, memory: Memory = "localStorage"): void {
	try {
		globalThis[memory].setItem(key, value);
	} catch {
		// It holds until the page is closed.
	}
}
