import { remembered } from "../remembered.ts";
import { readWords } from "../songs/nameWords.ts";
import {
	ROLE_ALIASES,
	splitCompound,
	TECHNICAL_ROLE_ALIASES,
	type TechnicalRole,
	WITH_WORDS,
	WITHOUT_WORDS,
} from "./stemVocabulary.ts";

export interface StemRoleClassification {
	/** The stem slot under which the page shows and routes the stem. */
	role: string;
	confidence: "high" | "medium";
	/** Which rule decided. */
	confidenceReason: string;
	technicalRole: TechnicalRole | null;
	stemCategory: "song" | "technical";
}

const TECHNICAL_TO_DISPLAY: Record<TechnicalRole, string> = {
	click: "Click",
	ltc: "LTC",
	timecode: "LTC",
	cue: "Guide Vocals",
	guide: "Guide Vocals",
	loop_guide: "Guide Vocals",
	soundcheck: "MidHighs",
	sections_cc: "MidHighs",
};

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
	return looksLikeMasterByYearHeuristic(fileName)
		? musicRole("Master", "year_pattern_implies_master_song_file", "medium")
		: musicRole("MidHighs", NO_ROLE_NAMED, "medium");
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
	const role = findMusicRole(text);
	const technicalRole = detectTechnicalRole(text, role !== null);
	if (!technicalRole) {
		const isMain = role === "Main Vocals" && !findAlias(ROLE_ALIASES, text.replace(" main ", " "));
		return role ? musicRole(role, isMain ? MAIN_ALONE : "alias_match") : null;
	}
	return {
		role: TECHNICAL_TO_DISPLAY[technicalRole],
		confidence: "high",
		confidenceReason: `technical_${technicalRole}`,
		technicalRole,
		stemCategory: "technical",
	};
});

/** "Strings with Choir" are strings, but "Home mit Gesang" is the whole song, not its voice. */
function findMusicRole(text: string): string | null {
	const [, before = "", held = ""] = HELD.exec(text) ?? [];
	const role = findAlias(ROLE_ALIASES, before.replace(ALL_INSTRUMENTS, ""));
	if (role && !isWholeSong({ role, confidence: "high" })) return role;
	return findAlias(ROLE_ALIASES, held) ? "Master" : findAlias(ROLE_ALIASES, text);
}

/** "Horn Sections" and "Strings CC 1" are music. */
function detectTechnicalRole(text: string, namesMusic: boolean): TechnicalRole | null {
	const role = findAlias(TECHNICAL_ROLE_ALIASES, text);
	return role === "sections_cc" && namesMusic ? null : role;
}

function findAlias<Role>(aliases: readonly { role: Role; words: readonly string[] }[], text: string) {
	return (
		aliases.find(({ words }) => words.some((word) => text.includes(word) && text.includes(` ${word} `)))
			?.role ?? null
	);
}

function musicRole(
	role: string,
	confidenceReason: string,
	confidence: "high" | "medium" = "high",
): StemRoleClassification {
	return { role, confidence, confidenceReason, technicalRole: null, stemCategory: "song" };
}
