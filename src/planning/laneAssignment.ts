import { lanePriorityTier } from "../analysis/stems/lanePriority.ts";
import type { SkippedStem, StemDeepRow } from "../analysis/stems/stemDeepAnalyzer.ts";
import {
	CLICK_GROUP,
	isWarped,
	type LaneGroup,
	ROLE_LANES,
	TIMECODE_GROUP,
} from "../analysis/stems/stemRoles.ts";
import { groupBy } from "../core/groupBy.ts";
import { type Message, tell } from "../core/messages.ts";
import { roundTo } from "../core/numbers.ts";
import { explainMissingLane, needsLane } from "./missingStem.ts";
import { audioEndBeat, type TimelinePlan, type TimelineSong } from "./setlistTimeline.ts";
import { shareTimecode } from "./songHandover.ts";
import { secondsBetween } from "./tempoMap.ts";

/** Which stem plays on which audio track of the set, when and for how long. */
export interface LaneAssignmentPlan {
	laneAssignments: LaneAssignment[];
	/** Stems of songs that have more of them than their group has lanes. */
	overflowAssignments: UnassignedStem[];
	/** Stems whose role has no lanes. */
	reviewRequiredAssignments: UnassignedStem[];
	/** Every file that the set lacks, cuts short or doubles. */
	warnings: Message[];
}

export interface LaneAssignment {
	stemId: string;
	songId: string;
	role: string;
	groupTarget: string;
	targetTrack: string;
	/** The lane's number in its group, from 1. */
	assignmentIndexForRole: number;
	startBeat: number;
	durationBeats: number;
	/** How much of the file plays in these beats; null where its length is unknown. */
	durationSeconds: number | null;
	durationBeatsSource: string;
	confidence: number;
	source: "role_mapping";
	warnings: string[];
}

export interface UnassignedStem {
	stemId: string;
	songId: string;
	role: string;
	reason: "lane_overflow_max_5" | "unknown_role_requires_review";
}

export type StemToPlace = Pick<
	StemDeepRow,
	| "stemId"
	| "songId"
	| "fileName"
	| "roleConfidence"
	| "roleWarnings"
	| "durationSeconds"
	| "muted"
	| "coveredByStems"
	| "isSpare"
> & { readonly role: string };

const MILLISECOND = 0.001;

/** A stem on its lane. */
interface Clip {
	stem: StemToPlace;
	song: TimelineSong;
	group: LaneGroup;
	lane: string;
	/** The tempos that the audio plays through. */
	tempos: readonly TimelineSong[];
	/** Where the audio ends. */
	endBeat: number;
	/** Where it has to stop before that. */
	cutBeat?: number;
	/** The song that takes over the lane there. */
	nextSong?: TimelineSong;
}

/** A stem without a lane. Without a group, its role has none. */
interface LeftOutStem {
	stem: StemToPlace;
	song: TimelineSong;
	group?: LaneGroup;
}

export function buildGoldLaneAssignmentPlan(
	stemDeepAnalysis: { readonly stems: readonly StemToPlace[]; readonly skippedStems: readonly SkippedStem[] },
	{ songs }: Pick<TimelinePlan, "songs">,
	{ warpEnabled = false }: { warpEnabled?: boolean } = {},
): LaneAssignmentPlan {
	const { clips, leftOut } = shareOutLanes(stemDeepAnalysis.stems, songs, warpEnabled);
	const unassigned = leftOut.map(describeLeftOutStem);
	return {
		laneAssignments: clips.map(describeClip),
		overflowAssignments: unassigned.filter(({ reason }) => reason === "lane_overflow_max_5"),
		reviewRequiredAssignments: unassigned.filter(({ reason }) => reason === "unknown_role_requires_review"),
		warnings: [
			...stemDeepAnalysis.skippedStems.map(warnOfSkippedFile),
			...leftOut.filter(({ stem }) => !stem.isSpare).map(warnOfMissingStem),
			...clips.flatMap(warnOfCut),
			...clips.filter((clip) => soundsTwice(clip, clips)).map(warnOfFullMix),
			...[...clips, ...leftOut].filter(({ stem }) => stem.coveredByStems).map(tellOfSilentMix),
		],
	};
}

/**
 * Every stem takes the first lane of its group that is free where its song's audio begins, the main stems
 * first. Where overlapping songs need more lanes than there are, the earlier song gives up its lowest ones.
 */
function shareOutLanes(stems: readonly StemToPlace[], songs: readonly TimelineSong[], warpEnabled: boolean) {
	const stemsOfSongs = groupBy(stems.filter(needsLane), ({ songId }) => songId);
	const clips: Clip[] = [];
	const leftOut: LeftOutStem[] = [];
	const lastClips = new Map<string, Clip>();
	const handovers = findHandovers(songs, stemsOfSongs);
	for (const song of songs) {
		const groups = groupBy(stemsOfSongs.get(song.songId) ?? [], ({ role }) => ROLE_LANES.get(role));
		for (const [group, groupStems] of groups) {
			const isFree = (lane: string) => lastBeatOf(lastClips.get(lane)) <= song.contentStartBeat;
			const lanes = chooseLanes(group?.lanes ?? [], groupStems, isFree);
			const ranked = groupStems.toSorted((a, b) => lanePriorityTier(a) - lanePriorityTier(b));
			for (const [index, stem] of ranked.entries()) {
				const lane = lanes[index];
				if (!group || !lane) {
					leftOut.push({ stem, song, group });
					continue;
				}
				// Unwarped audio keeps its pace when the next song changes the tempo under it.
				const tempos = isWarped(group.name, warpEnabled) ? [song] : songs;
				const endBeat = audioEnd(stem, song, tempos);
				const handover = handovers.get(song)?.get(group.name) ?? endBeat;
				const clip: Clip = { stem, song, group, lane, tempos, endBeat };
				if (handover < endBeat) clip.cutBeat = handover;
				const previous = lastClips.get(lane);
				if (previous && !isFree(lane)) {
					Object.assign(previous, { cutBeat: song.contentStartBeat, nextSong: song });
				}
				lastClips.set(lane, clip);
				clips.push(clip);
			}
		}
	}
	return { clips, leftOut };
}

function lastBeatOf(clip: Clip | undefined): number {
	return clip?.cutBeat ?? clip?.endBeat ?? 0;
}

/** By song and group, where the click and the timecode that a song brings give way to the next song's. */
function findHandovers(
	songs: readonly TimelineSong[],
	stemsOfSongs: ReadonlyMap<string, readonly StemToPlace[]>,
): Map<TimelineSong, Map<string, number | undefined>> {
	const stemsOf = (song: TimelineSong, group: string) =>
		(stemsOfSongs.get(song.songId) ?? []).filter(({ role }) => ROLE_LANES.get(role)?.name === group);
	const timecode = shareTimecode(
		songs,
		songs.map((song) => {
			const ends = stemsOf(song, TIMECODE_GROUP).map((stem) => audioEnd(stem, song, songs));
			return ends.length > 0 ? Math.max(...ends) : null;
		}),
	);
	return new Map(
		songs.map((song, index) => {
			const next = songs[index + 1];
			const hasClick = next?.clickOn || (next && stemsOf(next, CLICK_GROUP).some(({ muted }) => !muted));
			const songEnd = audioEndBeat(song, song.durationSeconds, songs);
			// A click that runs on is no count for the next song, whose own takes over with its audio.
			const clickEnd = hasClick ? Math.min(songEnd, next.contentStartBeat) : songEnd;
			const handovers = new Map([
				[TIMECODE_GROUP, timecode[index]?.endBeat],
				[CLICK_GROUP, next && Math.max(next.startBeat, clickEnd)],
			]);
			return [song, handovers];
		}),
	);
}

/**
 * As many lanes as there are stems, in the order of their group: free ones rather than held ones. What nobody
 * misses takes no lane from a song that still plays.
 */
function chooseLanes(
	lanes: readonly string[],
	stems: readonly StemToPlace[],
	isFree: (lane: string) => boolean,
): string[] {
	const free = lanes.filter(isFree);
	const held = lanes.filter((lane) => !isFree(lane)).reverse();
	const missed = stems.filter(({ isSpare }) => !isSpare).length;
	const chosen = [...free.slice(0, stems.length), ...held.slice(0, Math.max(0, missed - free.length))];
	return lanes.filter((lane) => chosen.includes(lane));
}

function audioEnd(stem: StemToPlace, song: TimelineSong, tempos: readonly TimelineSong[]): number {
	return stem.durationSeconds ? audioEndBeat(song, stem.durationSeconds, tempos) : song.endBeat;
}

function describeClip(clip: Clip): LaneAssignment {
	const { stem, song, group, lane, tempos } = clip;
	const { contentStartBeat, bpm } = song;
	const lastBeat = lastBeatOf(clip);
	const fileSeconds = stem.durationSeconds;
	const playedSeconds = secondsBetween(tempos, contentStartBeat, lastBeat);
	// Beats are rounded, so a file that plays to its end can seem a little longer than its clip.
	const isCut = fileSeconds && fileSeconds - playedSeconds > MILLISECOND;
	return {
		stemId: stem.stemId,
		songId: stem.songId,
		role: stem.role,
		groupTarget: group.name,
		targetTrack: lane,
		assignmentIndexForRole: group.lanes.indexOf(lane) + 1,
		startBeat: contentStartBeat,
		durationBeats: roundTo(3, lastBeat - contentStartBeat),
		durationSeconds: isCut ? playedSeconds : fileSeconds,
		durationBeatsSource: fileSeconds
			? `recomputed_from_sample_sec×bpm:${fileSeconds.toFixed(2)}s×${bpm}bpm`
			: "song_timing_fallback",
		confidence: stem.roleConfidence,
		source: "role_mapping",
		warnings: stem.roleWarnings,
	};
}

function describeLeftOutStem({ stem, group }: LeftOutStem): UnassignedStem {
	const { stemId, songId, role } = stem;
	return { stemId, songId, role, reason: group ? "lane_overflow_max_5" : "unknown_role_requires_review" };
}

/** A full mix holds what its song's other stems play as well. */
function soundsTwice(clip: Clip, clips: readonly Clip[]): boolean {
	const isFullMix = clip.stem.role === "master" || clip.stem.role === "full_mix";
	return (
		isFullMix &&
		!clip.stem.muted &&
		clips.some(
			({ song, group, stem }) =>
				song === clip.song && stem !== clip.stem && group.holds === "instruments" && !stem.muted,
		)
	);
}

function warnOfSkippedFile({ songName: song, fileName: file }: SkippedStem): Message {
	return tell("stem_format_unsupported", { song, file });
}

function warnOfMissingStem({ stem, song, group }: LeftOutStem): Message {
	return explainMissingLane({ song: song.title, file: stem.fileName }, group);
}

function warnOfCut({ stem, song, group, nextSong }: Clip): Message[] {
	if (!nextSong || stem.isSpare) return [];
	const about = { song: song.title, file: stem.fileName };
	return [tell("stem_cut_by_next_song", { ...about, nextSong: nextSong.title, group: group.name })];
}

function warnOfFullMix({ stem, song }: Clip): Message {
	return tell("full_mix_sounds_too", { song: song.title, file: stem.fileName });
}

function tellOfSilentMix({ stem, song }: Clip | LeftOutStem): Message {
	return tell("full_mix_silent", { song: song.title, file: stem.fileName });
}
