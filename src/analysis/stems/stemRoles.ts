import type { SongModel, StemAssignment } from "../../core/project/songModel.ts";
import {
	type CanonicalRole,
	detectStemRoleCanonical,
	normalizeRoleText,
	wordList,
} from "../../import/roles/stemTaxonomy.ts";
import { isReferenceRole } from "./stemTempoOrder.ts";

/** What a stem is in the show; "misc" where nothing tells. */
export type StemRole = CanonicalRole | "misc";

export interface RoleDecision {
	role: StemRole;
	confidence: number;
	source: "slot_mapping" | "mapping" | "filename" | "folder" | "single_file_song" | "fallback_misc";
}

/** The stem slots of each role, in lower case. */
const SLOTS_OF_ROLES: [CanonicalRole, string][] = [
	["drums", "drums, drums 2"],
	["bass", "bass"],
	["instrumental", "instrumental, backing track, midhighs, mid highs, keys, guitars, guitar, fx, video"],
	["master", "full mix, fullmix, stereo mix, mixdown, master"],
	["background_vocals", "backing vocals, background vocals, adlibs, adlips"],
	["lead_vocal", "main vocals, main vocal, lead vocal, lead vocals, lv"],
	["cue", "guide vocals, guide, cue"],
	["click", "click"],
	["ltc", "ltc, timecode"],
];

const SLOT_TO_ROLE = new Map(
	SLOTS_OF_ROLES.flatMap(([role, slots]) => wordList(slots).map((slot) => [slot, role] as const)),
);

/** The slot that the user sees decides; where it says nothing, the names do. */
export function classifyRole(
	stem: Pick<StemAssignment, "userOverrides" | "assignedStemSlot" | "detectedRole" | "originalFileName">,
	song: Pick<SongModel, "name">,
	isOnlyStem: boolean,
): RoleDecision {
	const slot = (stem.userOverrides?.role ?? stem.assignedStemSlot ?? stem.detectedRole).trim().toLowerCase();
	return (
		decide(SLOT_TO_ROLE.get(slot), 0.99, "slot_mapping") ??
		decide(detectStemRoleCanonical(slot), 0.98, "mapping") ??
		decide(roleOfFileName(stem.originalFileName, song.name, isOnlyStem), 0.75, "filename") ??
		decide(musicRoleOfTitle(song.name, isOnlyStem), 0.8, "folder") ??
		decide(isOnlyStem ? "master" : null, 0.7, "single_file_song") ?? {
			role: "misc",
			confidence: 0.2,
			source: "fallback_misc",
		}
	);
}

function decide(
	role: CanonicalRole | null | undefined,
	confidence: number,
	source: RoleDecision["source"],
): RoleDecision | null {
	return role ? { role, confidence, source } : null;
}

/** "Click Boom - Pad.wav" is a pad. */
function roleOfFileName(fileName: string, title: string, isOnlyStem: boolean): CanonicalRole | null {
	const label = ` ${normalizeRoleText(fileName)} `.replace(` ${normalizeRoleText(title)} `, " ");
	if (isOnlyStem) return detectStemRoleCanonical(label);
	// "Home - 2024" is one stem among others.
	const role = detectStemRoleCanonical(label.replace(/ (?:19|20)\d\d(?= )/g, ""));
	// Stem splitters call so whatever is neither drums, bass nor voice, also in a file called "Master".
	const isRest = /\bother\b/.test(label) && (role === null || role === "master");
	return isRest ? "instrumental" : role;
}

/**
 * "Click Boom" names no click: sent there, a stem would leave the room and play in the band's ears. And "1979" makes no
 * full mix of one stem among others.
 */
function musicRoleOfTitle(title: string, isOnlyStem: boolean): CanonicalRole | null {
	const role = detectStemRoleCanonical(title);
	return isReferenceRole(role) || (role === "master" && !isOnlyStem) ? null : role;
}
