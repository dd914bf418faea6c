import { isAudioFile } from "../../core/text.ts";
import { withoutExtension } from "../songs/songFolders.ts";
import { classifyStemRole } from "./stemRoleClassifier.ts";
import { ROLE_ALIASES, WITH_WORDS } from "./stemVocabulary.ts";

const apart = (pattern: string) => `(?<![\\p{L}\\p{N}])${pattern}(?![\\p{L}\\p{N}])`;
const anyOf = (words: readonly string[]) => apart(`(?:${words.join("|")})`);
const GAP = "[\\s_.,:/()-]+";
const WORD = apart("[\\p{L}\\p{M}]+");
const WITH = anyOf(WITH_WORDS);
const AND = `(?:${GAP}${anyOf(["und", "and", "en", "e", "et", "y"])}${GAP}|\\s*[+&]\\s*)`;
const MUSIC = anyOf([
	"track",
	"tracks",
	"music",
	"musik",
	...wordsOfRole("Backing Track"),
	...wordsOfRole("Master"),
]);
const SIDE = GAP + anyOf(["l", "r", "left", "right", "links", "rechts"]);

/** Where a name speaks of a click in the music: "mit Klick und Ansagen", "+ Click", "Click L Track R". */
const INSIDE = [
	`${WITH}${GAP}${WORD}(?:${AND}${WORD})*(?:${GAP}${anyOf(["track", "spur"])})?`,
	`${MUSIC}${AND}${WORD}`,
	`${WORD}${AND}${MUSIC}`,
	`\\+\\s*${WORD}`,
	`${WORD}${SIDE}${GAP}${MUSIC}${SIDE}`,
	`${MUSIC}${SIDE}${GAP}${WORD}${SIDE}`,
].map((pattern) => new RegExp(pattern, "giu"));

/** The name of music without its extension and what it says of a click inside, or null where it speaks of none. */
export function withoutClickInside(fileName: string): string | null {
	// "Kick + Click" are both played.
	if (!isClick(fileName)) return null;
	const name = isAudioFile(fileName) ? withoutExtension(fileName) : fileName;
	const music = INSIDE.reduce(
		(text, pattern) =>
			text.replace(pattern, (found) => (found.split(/[^\p{L}\p{M}]+/u).some(isClick) ? "" : found)),
		name,
	);
	return music === name ? null : music.replace(/[([][\s_-]*[)\]]/g, "").replace(/[\s_-]+$/, "");
}

function wordsOfRole(name: string): string[] {
	return ROLE_ALIASES.flatMap(({ role, words }) => (role === name ? words : []));
}

function isClick(name: string): boolean {
	return classifyStemRole(name).technicalRole === "click";
}
