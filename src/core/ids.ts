let idCount = 0;

/** A new record id; unique within its process whatever the clock does. */
export function makeId(prefix = "id"): string {
	idCount += 1;
	return `${prefix}_${Date.now()}_${idCount}`;
}

export function nowIso(): string {
	return new Date().toISOString();
}
