import { remembered } from "../remembered.ts";
import { readWords } from "../songs/nameWords.ts";
import {
	type Alias,
	ROLE_ALIASES,
	splitCompound,
	TECHNICAL_ROLE_ALIASES,
	WITH_WORDS,
	WITHOUT_WORDS,
} from "./stemVocabulary.ts";

export interface StemRoleClassification {
	/** The stem slot under which the page shows and routes the stem. */
	role: string;
	confidence: "high" | "medium";
	/** Which rule decided. */
	confidenceReason: string;
	technicalRole: string | null;
	stemCategory: "song" | "technical";
}

/** The reason for a voice that is called nothing but "Main". */
export const MAIN_ALONE = "main_alone";
/** The reason for the role of a file that is called like its song, and nothing else. */
export const TITLE_ALONE = "title_alone";
/** The reason for the role of a file whose name and folder speak of none. */
export const NO_ROLE_NAMED = "no_alias_match_default_midhighs";

const FOLDER_HINT = "folder_path_hint";

/** Drummers and singers make them too. */
const PLAYED_CLICKS = / (?:kick|rim|finger|tongue) clicks?(?= )/;
/** "Mix ohne Klick" and "Full Mix No Vocals" name what they do not hold. */
const LEFT_OUT = new RegExp(
	` (?:${WITHOUT_WORDS.join("|")})(?: (?:lead|main|backing|background))? \\p{L}+(?= )`,
	"gu",
);
/** What a stem is, and what it holds besides. */
const HELD = new RegExp(`^(.*? )(?:${WITH_WORDS.join("|")})( .+)`);
/** Stems and whole songs are called so. */
const ALL_INSTRUMENTS = / (?:instrumentals?|inst|music)(?= )/g;

/** The role that a file name speaks of. */
export function classifyStemRole(fileName: string): StemRoleClassification {
	return classifyStemRoleWithContext({ fileName });
}

/** The same; where the name says nothing, the folder does ("Drums/Take 3.wav"). */
export function classifyStemRoleWithContext({
	fileName,
	folderPath = null,
}: {
	fileName: string;
	folderPath?: string | null;
}): StemRoleClassification {
	const own = findRole(fileName);
	if (own) return own;
	const folder = detectFolderRole(folderPath ?? "");
	if (folder) return { ...folder, confidence: "medium", confidenceReason: FOLDER_HINT };
	const hasYear = looksLikeMasterByYearHeuristic(fileName);
	return {
		role: hasYear ? "Master" : "MidHighs",
		confidence: "medium",
		confidenceReason: hasYear ? "year_pattern_implies_master_song_file" : NO_ROLE_NAMED,
		technicalRole: null,
		stemCategory: "song",
	};
}

/** "Playbacks/Synths" are synths. */
function detectFolderRole(folderPath: string): StemRoleClassification | null | undefined {
	return folderPath.split("/").map(findRole).findLast(Boolean);
}

/** "Home 2024" is a finished song. */
function looksLikeMasterByYearHeuristic(fileName: string): boolean {
	return / (?:19|20)\d\d /.test(roleText(fileName));
}

/** Neither the name nor its folder tells the role. */
export function isGuessed(stem: { confidence: string; confidenceReason: string | null }): boolean {
	return stem.confidence === "medium" && stem.confidenceReason !== FOLDER_HINT;
}

/** Finished mixes and playbacks, and what names no stem. */
export function isWholeSong({ role, confidence }: { role: string; confidence: string }): boolean {
	return confidence === "medium" || role === "Backing Track" || role === "Master";
}

/** The words of a name between blanks, so that only whole words are found. */
function roleText(name: string): string {
	return ` ${readWords(name)
		.words.flatMap(({ key }) => splitCompound(key))
		.join(" ")} `;
}

const findRole = remembered((name: string): StemRoleClassification | null => {
	const text = roleText(name).replace(PLAYED_CLICKS, " snap").replace(LEFT_OUT, " minus one");
	const found = detectTechnicalRole(text) ?? findMusic(text);
	if (!found) return null;
	const { role, technicalRole } = found;
	const isMain = role === "Main Vocals" && !findAlias(ROLE_ALIASES, text.replace(" main ", " "));
	return {
		role,
		confidence: "high",
		confidenceReason: technicalRole ? `technical_${technicalRole}` : isMain ? MAIN_ALONE : "alias_match",
		technicalRole,
		stemCategory: technicalRole ? "technical" : "song",
	};
});

/** What leads the band goes first: a "Click Track" is a click. */
function detectTechnicalRole(text: string): Alias | undefined {
	return findAlias(TECHNICAL_ROLE_ALIASES, text);
}

/** "Strings with Choir" are strings, but "Home mit Gesang" is the whole song, not its voice. */
function findMusic(text: string): Alias | undefined {
	const [, before = "", held = ""] = HELD.exec(text) ?? [];
	const music = findAlias(ROLE_ALIASES, before.replace(ALL_INSTRUMENTS, ""));
	if (music && !isWholeSong({ ...music, confidence: "high" })) return music;
	return findAlias(ROLE_ALIASES, findAlias(ROLE_ALIASES, held) ? " master " : text);
}

function findAlias(aliases: readonly Alias[], text: string): Alias | undefined {
	// Nearly all words are ruled out before a text is made of them.
	return aliases.find(({ words }) => words.some((word) => text.includes(word) && text.includes(` ${word} `)));
}
