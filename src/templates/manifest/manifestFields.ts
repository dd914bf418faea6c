import { isRecord } from "../../core/isRecord.ts";
import { DEFAULT_TEMPLATE_TARGET_ALIASES, type TargetAliases } from "./templateTargets.ts";

/** A track, group or bus of a manifest with whatever it says of itself. */
export interface ManifestTarget {
	name: string;
	role: string;
	required: boolean;
	output: string;
	lanes: string[];
}

// A manifest is a file that anybody may have written: what is missing or of another kind reads as empty.

export function manifestText(manifest: unknown, field: string): string {
	return String(memberOf(manifest, field) ?? "").trim();
}

export function manifestList(manifest: unknown, field: string): unknown[] {
	const list = memberOf(manifest, field);
	return Array.isArray(list) ? list : [];
}

/** The named entries of one of the manifest's lists. */
export function manifestTargets(
	manifest: unknown,
	field: "tracks" | "groups" | "busTracks",
): ManifestTarget[] {
	return manifestList(manifest, field).flatMap((entry) => {
		const name = memberOf(entry, "name");
		if (typeof name !== "string") return [];
		return {
			name,
			role: manifestText(entry, "role"),
			required: Boolean(memberOf(entry, "required")),
			output: String(memberOf(entry, "output") ?? ""),
			lanes: manifestList(entry, "lanes").filter(isText),
		};
	});
}

/** The manifest's own table of other names, which replaces the built-in one whole. */
export function manifestAliases(manifest: unknown): TargetAliases {
	const aliases = memberOf(manifest, "targetAliases");
	if (!isRecord(aliases)) return DEFAULT_TEMPLATE_TARGET_ALIASES;
	return Object.fromEntries(
		Object.keys(aliases).map((target) => [target, manifestList(aliases, target).filter(isText)]),
	);
}

function memberOf(value: unknown, field: string): unknown {
	return isRecord(value) ? value[field] : undefined;
}

function isText(value: unknown): value is string {
	return typeof value === "string";
}
