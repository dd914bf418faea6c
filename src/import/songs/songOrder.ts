import { findArchive, type ImportedArchive, withoutExtension } from "./songFolders.ts";

/**
 * As file browsers list them, "2 Home" before "10 Encore"; dropped and listed files come in any order. What came out
 * of an archive stands where that does.
 */
export function inListedOrder(paths: readonly string[], archives: readonly ImportedArchive[] = []): string[] {
	const { compare } = new Intl.Collator("en", { numeric: true });
	const placeOf = (path: string) => {
		const { archive, name } = findArchive(path, archives);
		return archive ? `${withoutExtension(archive.zipPath)}/${name}` : path;
	};
	// A tab sorts before all that names hold, so that "Home" stands before "Home Again".
	const keys = new Map(paths.map((path) => [path, placeOf(path).replace(/[\\/]/g, "\t")]));
	return [...paths].sort((a, b) => compare(keys.get(a) ?? a, keys.get(b) ?? b));
}
