// Waits for log entries that name a person.

/** The form in which an e-mail address may stand in the log. */
export function maskEmail(email: string | null | undefined): string {
	const address = (email ?? "").trim();
	if (!address) return "(none)";
	const at = address.indexOf("@");
	return at > 0 ? `${address[0]}***${address.slice(at)}` : "***";
}
