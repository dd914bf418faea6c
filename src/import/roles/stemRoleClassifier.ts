import { remembered } from "../remembered.ts";
import { readWords } from "../songs/nameWords.ts";
import { type CanonicalRole, detectStemRoleCanonical } from "./stemTaxonomy.ts";
import { ROLE_ALIASES, splitCompound, TECHNICAL_ROLE_ALIASES, type TechnicalRole } from "./stemVocabulary.ts";

export interface StemRoleClassification {
	/** The stem slot under which the page shows and routes the stem. */
	role: string;
	confidence: "high" | "medium";
	/** Which rule decided. */
	confidenceReason: string;
	technicalRole: TechnicalRole | null;
	stemCategory: "song" | "technical";
}

const CANONICAL_TO_DISPLAY: ReadonlyMap<CanonicalRole | null, string> = new Map([
	["drums", "Drums"],
	["bass", "Bass"],
	["background_vocals", "Backing Vocals"],
	["lead_vocal", "Main Vocals"],
]);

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
	const folder = folderPath ? findRole(folderPath) : null;
	if (folder) return { ...folder, confidence: "medium", confidenceReason: "folder_path_hint" };
	return / (?:19|20)\d\d /.test(roleText(fileName))
		? musicRole("Master", "year_pattern_implies_master_song_file", "medium")
		: musicRole("MidHighs", "no_alias_match_default_midhighs", "medium");
}

/** The words of a name between blanks, so that only whole words are found. */
function roleText(name: string): string {
	return ` ${readWords(name)
		.words.flatMap(({ key }) => splitCompound(key))
		.join(" ")} `;
}

const findRole = remembered((name: string): StemRoleClassification | null => {
	const text = roleText(name);
	const music = findMusicRole(text);
	const technicalRole = findAlias(TECHNICAL_ROLE_ALIASES, text);
	// "Horn Sections" and "Strings CC 1" are music.
	if (!technicalRole || (technicalRole === "sections_cc" && music)) return music;
	return {
		role: TECHNICAL_TO_DISPLAY[technicalRole],
		confidence: "high",
		confidenceReason: `technical_${technicalRole}`,
		technicalRole,
		stemCategory: "technical",
	};
});

function findMusicRole(text: string): StemRoleClassification | null {
	if (/ (?:synth bass|bass synth) /.test(text)) return musicRole("Bass", "synth_bass_compound");
	const alias = findAlias(ROLE_ALIASES, text);
	// The lead or main part of an instrument is that instrument.
	const isInstrument = alias !== null && !["Main Vocals", "Master", "Misc"].includes(alias);
	const canonical = detectStemRoleCanonical(isInstrument ? text.replace(/ (?:lead|main)(?= )/g, "") : text);
	const routed = CANONICAL_TO_DISPLAY.get(canonical);
	// "Vox BG" only begins like a lead.
	if (routed && !(routed === "Main Vocals" && alias === "Backing Vocals"))
		return musicRole(routed, `taxonomy_${canonical}`);
	if (alias) return musicRole(alias, "alias_match");
	return canonical === "instrumental" ? musicRole("MidHighs", "taxonomy_instrumental") : null;
}

function findAlias<Role>(aliases: readonly { role: Role; words: readonly string[] }[], text: string) {
	return aliases.find(({ words }) => words.some((word) => text.includes(` ${word} `)))?.role ?? null;
}

function musicRole(
	role: string,
	confidenceReason: string,
	confidence: "high" | "medium" = "high",
): StemRoleClassification {
	return { role, confidence, confidenceReason, technicalRole: null, stemCategory: "song" };
}
