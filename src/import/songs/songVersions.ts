import { groupBy } from "../../core/groupBy.ts";
import { numberOf } from "../roles/stemNames.ts";
import { isTechnical, type Stem } from "./stem.ts";

/**
 * A title that comes twice with the same files is two songs: "Home (Key of G)" and "Home (Key of A)", "01 Home" and
 * "12 Home". But "01 Home Kick" and "02 Home Bass" are one.
 */
export function splitVersions(song: readonly Stem[]): Stem[][] {
	const versions = groupBy(
		song.filter((stem) => !isTechnical(stem)),
		versionOf,
	);
	const [first = [], ...others] = versions.values();
	if (others.length === 0 || !others.every((files) => areSameFiles(files, first))) return [[...song]];
	const [firstVersion = ""] = versions.keys();
	const versionOfAny = (stem: Stem) => (versions.has(versionOf(stem)) ? versionOf(stem) : firstVersion);
	return [...groupBy(song, versionOfAny).values()];
}

function versionOf(stem: Stem): string {
	return [numberOf(stem), ...stem.name.facts.map(({ text }) => text)].join();
}

function areSameFiles(files: readonly Stem[], others: readonly Stem[]): boolean {
	const names = new Set(others.map(nameOf));
	const shared = files.filter((stem) => names.has(nameOf(stem))).length;
	return shared * 2 > Math.max(files.length, others.length);
}

/** Without what tells versions apart. "Home L" and "Home R" are halves of one file. */
function nameOf({ folder, name, start }: Stem): string {
	const text = name.text.slice(name.words[start]?.start).toLowerCase();
	return `${folder.sortedBy}/${text.replace(/[^\p{L}\p{M}\p{N}]+/gu, "")}`;
}
