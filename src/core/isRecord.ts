/** Whether a value from outside is a record, so that its members may be read. A list is none. */
export function isRecord(value: unknown): value is Record<string, unknown> {
	return typeof value === "object" && value !== null && !Array.isArray(value);
}
