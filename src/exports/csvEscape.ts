/** One field of a CSV file. */
export function csvEscape(value: string | number | boolean | null | undefined): string {
	const text = String(value ?? "");
	return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
