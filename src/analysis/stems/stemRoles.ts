import type { SongModel, StemAssignment } from "../../core/project/songModel.ts";
import {
	type CanonicalRole,
	detectStemRoleCanonical,
	normalizeRoleText,
	ROLE_TAXONOMY,
	wordList,
} from "../../import/roles/stemTaxonomy.ts";
import { type ShowTrack, stemGroups } from "../../live-set/showTracks.ts";

/** What a stem is in the show; "misc" where nothing tells. */
export type StemRole = CanonicalRole | "misc";

/** A group of the set and the audio tracks in it that play stems. */
export interface LaneGroup {
	name: string;
	lanes: readonly string[];
	/** A full mix holds the instruments too; references lead band and lights. */
	holds: "instruments" | "voices" | "references";
}

interface RoleMeaning {
	/** Without one, its stems are not in the set. */
	group: LaneGroup | null;
	/** The stem slots that mean it, in lower case. */
	slots: string;
	/** What plans call it besides. */
	otherNames?: string;
	/** How well the engine hears the song's meter in it; 0 for not at all. */
	meterTrust: number;
	/** How well its length tells that of the song. */
	lengthTrust: number;
}

const drums = laneGroup(stemGroups.drums, "instruments");
const instrumental = laneGroup(stemGroups.instrumental, "instruments");
const backgroundVocals = laneGroup(stemGroups.backgroundVocals, "voices");
const bass = laneGroup(stemGroups.bass, "instruments");
const leadVocal = laneGroup(stemGroups.leadVocal, "voices");
const click = laneGroup(stemGroups.click, "references");
const cue = laneGroup(stemGroups.cue, "references");
const timecode = laneGroup(stemGroups.timecode, "references");

export const CLICK_GROUP = click.name;
export const TIMECODE_GROUP = timecode.name;

/**
 * All that a role means, save for its words in names (`stemTaxonomy.ts`), its level in the mix (`stemMixProfiles.ts`)
 * and how well it carries the tempo (`stemTempoOrder.ts`, which knows the slots of the window, too).
 */
export const STEM_ROLES: Readonly<Record<StemRole, RoleMeaning>> = {
	click: { group: click, slots: "click", meterTrust: 0, lengthTrust: 0.7 },
	cue: {
		group: cue,
		slots: "guide vocals, guide, cue",
		otherNames: "guide, loop_guide",
		meterTrust: 0,
		lengthTrust: 0.6,
	},
	ltc: { group: timecode, slots: "ltc, timecode", otherNames: "timecode", meterTrust: 0, lengthTrust: 0.9 },
	drums: { group: drums, slots: "drums, drums 2", meterTrust: 0.4, lengthTrust: 0.5 },
	bass: { group: bass, slots: "bass", meterTrust: 0.7, lengthTrust: 0.3 },
	background_vocals: {
		group: backgroundVocals,
		slots: "backing vocals, background vocals, adlibs, adlips",
		otherNames: "bgv, adlibs, harmonies",
		meterTrust: 0.3,
		lengthTrust: 0.4,
	},
	lead_vocal: {
		group: leadVocal,
		slots: "main vocals, main vocal, lead vocal, lead vocals, lv",
		otherNames: "lv",
		meterTrust: 0.3,
		lengthTrust: 0.2,
	},
	instrumental: {
		group: instrumental,
		slots: "instrumental, backing track, midhighs, mid highs, keys, guitars, guitar, fx, video",
		otherNames: "playback",
		meterTrust: 0.9,
		lengthTrust: 0.8,
	},
	master: {
		group: instrumental,
		slots: "full mix, fullmix, stereo mix, mixdown, master",
		otherNames: "full_mix",
		meterTrust: 1,
		lengthTrust: 1,
	},
	misc: { group: null, slots: "", meterTrust: 0.5, lengthTrust: 0.1 },
};

/** By their names in plans, where each role's stems play. */
export const ROLE_LANES: ReadonlyMap<string, LaneGroup> = new Map(
	Object.entries(STEM_ROLES).flatMap(([role, { group, otherNames = "" }]) =>
		group ? [role, ...wordList(otherNames)].map((name) => [name, group] as const) : [],
	),
);

/** Whether a lane's clips follow the set's tempo: no desk reads timecode that was stretched. */
export function isWarped(groupTarget: string, warpEnabled: boolean): boolean {
	return warpEnabled && groupTarget !== TIMECODE_GROUP;
}

export interface RoleDecision {
	role: StemRole;
	confidence: number;
	source: "slot_mapping" | "mapping" | "filename" | "folder" | "single_file_song" | "fallback_misc";
}

const SLOT_TO_ROLE = new Map(
	ROLE_TAXONOMY.flatMap(({ role }) => wordList(STEM_ROLES[role].slots).map((slot) => [slot, role] as const)),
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
	const isReference = role && STEM_ROLES[role].group?.holds === "references";
	return isReference || (role === "master" && !isOnlyStem) ? null : role;
}

function laneGroup({ name, members }: ShowTrack, holds: LaneGroup["holds"]): LaneGroup {
	return { name, lanes: members.filter(({ kind }) => kind === "audio").map((lane) => lane.name), holds };
}
