type Version = [major: number, minor: number, patch: number];

export type RangeCheck =
	| { ok: true }
	| { ok: false; reason: "invalid_version" | "missing_range" }
	| { ok: false; reason: "range_mismatch"; token: string };

/** The three numbers of a version; a suffix such as "-beta" plays no part. */
export function parseVersion(text: string): Version | null {
	const numbers = /^v?(\d+)\.(\d+)\.(\d+)/i.exec(text.trim());
	return numbers && [Number(numbers[1]), Number(numbers[2]), Number(numbers[3])];
}

/** Below 0 when `a` is the older version, above 0 when it is the newer one. */
export function cmpVersion(a: Version, b: Version): number {
	return a[0] - b[0] || a[1] - b[1] || a[2] - b[2];
}

const comparisons = new Map<string, (order: number) => boolean>([
	[">=", (order) => order >= 0],
	["<=", (order) => order <= 0],
	[">", (order) => order > 0],
	["<", (order) => order < 0],
	["=", (order) => order === 0],
	["", (order) => order === 0],
]);

/** Whether a version satisfies every comparison of a range such as ">=1.0.0 <2.0.0". */
export function compareSemver(versionText: string, range: string): RangeCheck {
	const version = parseVersion(versionText);
	if (!version) return { ok: false, reason: "invalid_version" };
	const tokens = range.match(/[<>=]+\s*\S*|\S+/g);
	if (!tokens) return { ok: false, reason: "missing_range" };
	const token = tokens.find((token) => !compareVersionToToken(version, token));
	return token === undefined ? { ok: true } : { ok: false, reason: "range_mismatch", token };
}

/** Whether a version satisfies one comparison, such as ">=1.0.0". */
export function compareVersionToToken(version: Version, token: string): boolean {
	const [, operator = "", bound = ""] = /^([<>=]*)\s*(v?\d+\.\d+\.\d+)$/i.exec(token) ?? [];
	const boundVersion = parseVersion(bound);
	return boundVersion !== null && (comparisons.get(operator)?.(cmpVersion(version, boundVersion)) ?? false);
}
