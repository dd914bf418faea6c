import { existsSync } from "node:fs";
import { basename } from "node:path";
import { FALLBACK_BPM } from "../../core/project/songModel.ts";
import { readHeaderMetadataFast } from "../../import/audio/audioHeaderFast.ts";
import {
	createIdAllocator,
	type IdSource,
	nextPointeeIdEdits,
	readNextPointeeId,
} from "../../live-set/ids.ts";
import type { SetText } from "../../live-set/openSets.ts";
import { applyEdits, cutsOf, type TextEdit } from "../../live-set/textEdits.ts";
import { findTrackByName, plainName, type TrackEntry, type TrackType } from "../../live-set/tracks.ts";
import { rewriteClipXml } from "../../writers/clips/audioClipFromDonor.ts";
import { appendClips } from "../../writers/clips/trackClips.ts";
import type { ClipDonor } from "./clipFixture.ts";
import { inSetOrder, makeTrack, type NewTrack, TRACK_TYPES } from "./newTracks.ts";
import type { SetCommand } from "./setCommands.ts";

export interface EditRequest {
	set: SetText;
	/** Tracks that the new layout does not take over. */
	removedTracks: readonly TrackEntry[];
	templates: Readonly<Partial<Record<TrackType, TrackEntry>>>;
	clipDonor: ClipDonor;
	/** What locators and automation may be meant for. */
	supportedTargets: readonly string[];
	/** The tempo of each song, by its id. */
	tempos: ReadonlyMap<string | null | undefined, number>;
}

interface Outcome {
	status:
		| "written_structure_only"
		| "planned_not_written"
		| "skipped_missing_target"
		| "unsupported"
		| "failed";
	reason: string;
}

/** What became of a command. */
export type CommandOutcome = SetCommand & Outcome;

export function isWrittenOutcome({ status }: Outcome): boolean {
	return status === "written_structure_only";
}

export interface ClipFileRef {
	trackName: string;
	clipName: string;
	path: string;
	relativePath: string;
	exists: true;
}

/** The set with all that the commands could add to it; all edits are joined once, at the end. */
export interface EditedSet {
	xml: string;
	outcomes: CommandOutcome[];
	newTracks: NewTrack[];
	clipFileRefs: ClipFileRef[];
	newIds: number[];
	nextId: number;
}

/** What a run has made so far. */
interface Work extends EditRequest {
	allocId: IdSource;
	keptTracks: readonly TrackEntry[];
	/** New tracks outside all groups. */
	topLevel: NewTrack[];
	clips: { track: TrackEntry; startBeat: number; xml: string }[];
	clipFileRefs: ClipFileRef[];
}

export function editSet(commands: readonly SetCommand[], request: EditRequest): EditedSet {
	const { set, removedTracks } = request;
	const allocId = createIdAllocator(set.xml, readNextPointeeId(set.xml));
	const firstId = allocId.peekNext();
	const keptTracks = set.tracks.filter((track) => !removedTracks.includes(track));
	const work: Work = { ...request, allocId, keptTracks, topLevel: [], clips: [], clipFileRefs: [] };
	const outcomes = commands.map((command) => ({ ...command, ...carryOut(command, work) }));

	const newTracks = inSetOrder(work.topLevel);
	const place = set.tracks.find(({ type }) => type === "ReturnTrack")?.start ?? set.tracks.at(-1)?.end ?? 0;
	const text = newTracks.map((track) => applyEdits(track.xml, clipEdits(track, work))).join("");
	const nextId = allocId.peekNext();
	const xml = applyEdits(set.xml, [
		...cutsOf(removedTracks),
		...keptTracks.flatMap((track) => clipEdits(track, work)),
		{ start: place, end: place, text },
		...nextPointeeIdEdits(set.xml, nextId),
	]);
	const newIds = Array.from({ length: nextId - firstId }, (_, index) => firstId + index);
	return { xml, outcomes, newTracks, clipFileRefs: work.clipFileRefs, newIds, nextId };
}

function clipEdits(track: TrackEntry, { clips }: Work): TextEdit[] {
	const own = clips.filter((clip) => clip.track === track).sort((a, b) => a.startBeat - b.startBeat);
	const texts = own.map(({ xml }) => xml);
	const edit = own.length > 0 && appendClips(track, texts);
	return edit ? [edit] : [];
}

function carryOut(command: SetCommand, work: Work): Outcome {
	const type = TRACK_TYPES.get(command.type);
	if (type) return createTrack(command, type, work);
	if (command.type === "place_audio_clip") return placeClip(command, work);
	if (!work.supportedTargets.includes(command.targetTrack ?? "")) {
		return { status: "skipped_missing_target", reason: "target track missing from template contract" };
	}
	return leaveOut("operation planned but not written by current offline ALS writer");
}

function createTrack({ name, targetTrack = "", parent }: SetCommand, type: TrackType, work: Work): Outcome {
	const { set, templates, topLevel, allocId } = work;
	const trackName = (name ?? targetTrack).trim();
	if (!trackName) return { status: "unsupported", reason: "empty target track name" };
	const template = templates[type];
	const kind = type.replace("Track", "").toLowerCase();
	if (!template) return { status: "unsupported", reason: `no ${kind} template track found in ALS` };
	const group = inSetOrder(topLevel).findLast(
		(track) => track.type === "GroupTrack" && plainName(track) === parent?.trim(),
	);
	(group?.members ?? topLevel).push(makeTrack(template, trackName, group, set.tracks, allocId));
	const source = type === "GroupTrack" ? "template track" : "existing template track";
	return { status: "written_structure_only", reason: `${kind} track cloned from ${source}` };
}

function placeClip(command: SetCommand, work: Work): Outcome {
	const { keptTracks, topLevel, clipDonor, tempos, allocId } = work;
	const { targetTrack = "", startBeat = 0, duration, songId } = command;
	const trackName = (command.trackName ?? targetTrack).trim();
	const path = command.filePath?.trim();
	if (!trackName || !path) return leaveOut("missing targetTrack or filePath");
	if ("issue" in clipDonor) return leaveOut(clipDonor.issue);
	const track = findTrackByName([...keptTracks, ...inSetOrder(topLevel)], trackName, "AudioTrack");
	if (!track) return leaveOut("target_track_not_found_for_clip");
	if (!existsSync(path)) return leaveOut("clip_source_file_missing");
	if (!appendClips(track, [])) return { status: "failed", reason: "arranger_automation_missing" };

	const clipName = (command.clipName ?? command.name)?.trim() || basename(path);
	const relativePath = command.relativePath || basename(path);
	const length = measureClip(path, duration ?? 0, tempos.get(songId) ?? FALLBACK_BPM);
	const clip = { name: clipName, path, relativePath, startBeat, ...length };
	work.clips.push({ track, startBeat, xml: rewriteClipXml(clipDonor.xml, clip, allocId) });
	work.clipFileRefs.push({ trackName, clipName, path, relativePath, exists: true });
	return { status: "written_structure_only", reason: "audio clip cloned from fixture template" };
}

function leaveOut(reason: string): Outcome {
	return { status: "planned_not_written", reason };
}

/** A clip plays its file as it is, to the end of the file or of its place in the song. */
function measureClip(path: string, plannedBeats: number, bpm: number) {
	const { durationSeconds, sampleRate, fileSizeBytes } = readHeaderMetadataFast(path);
	const fileBeats = ((durationSeconds ?? 0) * bpm) / 60;
	const durationBeats = Math.max(1, Math.min(plannedBeats || fileBeats, fileBeats || plannedBeats));
	return {
		durationBeats,
		durationSeconds: (durationBeats * 60) / bpm,
		fileSeconds: durationSeconds ?? 0,
		sampleRate: sampleRate ?? 48_000,
		fileSize: fileSizeBytes ?? 0,
		lastModDate: 0,
		warped: false,
	};
}
