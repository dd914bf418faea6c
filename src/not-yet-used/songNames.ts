import { groupBy } from "../core/groupBy.ts";
import { ROLE_ALIASES, wordKind } from "../import/roles/stemVocabulary.ts";
import { detectSongs, type SongInfo } from "../import/songs/songDetector.ts";
import {
	DEFAULT_NAME_SIMILARITY_THRESHOLD,
	joinAlike,
	type NameOptions,
	normalizeForGroup,
	ratio,
	slugSimilarity,
	tokenize,
} from "../import/songs/songGrouping.ts";

// Waits for a screen that proposes which songs are one.

const BOILERPLATE_SHARE = 0.6;

/** What the path of a file tells without its neighbours. */
export function parseSongInfo(filePath: string): SongInfo {
	return detectSongs([{ path: filePath, seconds: 0, bytes: 0 }])[0] as SongInfo;
}

/** The words that more than a share of all file names hold, roles and short numbers aside. */
export function learnBoilerplateTokens(
	fileNames: readonly string[],
	threshold = BOILERPLATE_SHARE,
): Set<string> {
	if (fileNames.length < 3) return new Set();
	const tokens = fileNames.flatMap((name) => [...new Set(tokenize(name))]);
	const counted = groupBy(
		tokens.filter((token) => wordKind(token) === "title"),
		(token) => token,
	);
	return new Set(
		[...counted].filter(([, uses]) => uses.length > threshold * fileNames.length).map(([token]) => token),
	);
}

/** The positions of names that are spelled alike. */
export function clusterBySimilarity(
	names: readonly string[],
	{
		threshold = DEFAULT_NAME_SIMILARITY_THRESHOLD,
		boilerplate = learnBoilerplateTokens(names),
	}: NameOptions & { threshold?: number } = {},
): number[][] {
	const slugs = names.map((name) => normalizeForGroup(name, { boilerplate }));
	return joinAlike([...names.keys()], (a, b) => slugSimilarity(slugs[a] ?? "", slugs[b] ?? "") >= threshold);
}

/** From 0 to 1. */
export function nameSimilarity(nameA: string, nameB: string, options: NameOptions = {}): number {
	return slugSimilarity(normalizeForGroup(nameA, options), normalizeForGroup(nameB, options));
}

/** How alike the words of two texts are, in any order; 1 when one text holds all words of the other. */
export function tokenSetRatio(a: string, b: string): number {
	const [wordsA, wordsB] = [new Set(tokenize(a)), new Set(tokenize(b))];
	const common = [...wordsA].filter((word) => wordsB.has(word)).sort();
	const withRest = (words: Set<string>) =>
		[...common, ...[...words].filter((word) => !common.includes(word)).sort()].join(" ");
	const [shared, fullA, fullB] = [common.join(" "), withRest(wordsA), withRest(wordsB)];
	return Math.max(ratio(shared, fullA), ratio(shared, fullB), ratio(fullA, fullB));
}

export function getRoleAliases(): typeof ROLE_ALIASES {
	return ROLE_ALIASES;
}
