import { existsSync, statSync } from "node:fs";
import type { StemDeepRow } from "../../analysis/stems/stemDeepAnalyzer.ts";
import { isWarped, ROLE_LANES } from "../../analysis/stems/stemRoles.ts";
import { isAnalysisFile } from "../../core/text.ts";
import type { IdSource } from "../../live-set/ids.ts";
import type { SetText } from "../../live-set/openSets.ts";
import { readAttrInt } from "../../live-set/tagBlocks.ts";
import type { TextEdit } from "../../live-set/textEdits.ts";
import type { TrackEntry } from "../../live-set/tracks.ts";
import { type AudioClip, rewriteClipXml, withSlashes } from "../../writers/clips/audioClipFromDonor.ts";
import { appendClips } from "../../writers/clips/trackClips.ts";
import { setValues } from "../../writers/donorValues.ts";
import { resolveAudioTrackByGroupAndName } from "../../writers/targetTracks.ts";
import type { CompileOptions, StageInput } from "../compileStage.ts";
import type { ClipFileRef, FailedAudioClip, SkippedAudioClip } from "../report/audioClipReport.ts";
import { extractAudioClipDonorForTrack } from "./clipDonors.ts";
import { needsReview, type PlannedAudioClip } from "./plannedAudioClips.ts";

export interface PlacedAudioClips {
	clipFileRefs: ClipFileRef[];
	skippedClips: SkippedAudioClip[];
	failedClips: FailedAudioClip[];
	/** Of the set's text, one for each track. */
	edits: TextEdit[];
}

/** A track that can take clips, with those that it gets. */
interface Lane {
	track: TrackEntry;
	donor: string;
	clips: string[];
}

export interface AudioClipContext extends Pick<StageInput, "set" | "reference" | "show"> {
	options: Pick<CompileOptions, "warpEnabled" | "missingGuideDonorPolicy">;
}

type Obstacle = Omit<FailedAudioClip, "stemId">;

const DEFAULT_SAMPLE_RATE = 44_100;

/** Gives every planned stem its clip, or says what is in the way. The plans of a track come in order of time. */
export function placeAudioClips(
	planned: readonly PlannedAudioClip[],
	{ set, reference, show, options }: AudioClipContext,
	allocId: IdSource,
): PlacedAudioClips {
	const { warpEnabled = false, missingGuideDonorPolicy = "defer_cue" } = options;
	const rows = new Map(show.stemDeepAnalysis.stems.map((row) => [row.stemId, row]));
	const lanes = new Map<string, Lane>();
	const clipFileRefs: ClipFileRef[] = [];
	const skippedClips: SkippedAudioClip[] = [];
	const failedClips: FailedAudioClip[] = [];
	for (const clip of planned) {
		const { stemId } = clip;
		const reasonToSkip = findReasonToSkip(clip, missingGuideDonorPolicy);
		if (reasonToSkip) {
			skippedClips.push({ stemId, ...reasonToSkip });
			continue;
		}
		const path = trackPath(clip);
		const lane = findObstacle(clip) ?? lanes.get(path) ?? openLane(clip, set, reference, lanes);
		if ("reason" in lane) {
			failedClips.push({ stemId, ...lane });
			continue;
		}
		lanes.set(path, lane);
		const warped = isWarped(clip.groupTarget, warpEnabled);
		const audioClip = describeAudioClip(clip, rows.get(stemId), warped);
		lane.clips.push(rewriteClipXml(lane.donor, audioClip, allocId));
		clipFileRefs.push(describeFileRef(clip, audioClip));
	}
	const edits = Array.from(lanes.values()).flatMap(({ track, clips }) => appendClips(track, clips) ?? []);
	return { clipFileRefs, skippedClips, failedClips, edits };
}

function trackPath({ groupTarget, targetTrack }: PlannedAudioClip): string {
	return `${groupTarget}/${targetTrack}`;
}

function findReasonToSkip(
	{ role, targetTrack, filePath }: PlannedAudioClip,
	missingGuideDonorPolicy: string,
): Omit<SkippedAudioClip, "stemId"> | undefined {
	if (missingGuideDonorPolicy === "defer_cue" && role === "cue" && targetTrack.trim() === "Guide +GUIDE") {
		return { reason: "guide_donor_missing_deferred", targetTrack };
	}
	if (needsReview(role)) return { reason: "skipped_review_required_assignment", role };
	return isAnalysisFile(filePath) ? { reason: "asd_ignored" } : undefined;
}

function findObstacle({ role, targetTrack, filePath }: PlannedAudioClip): Obstacle | undefined {
	if (!existsSync(filePath)) return { reason: "audio_file_not_found", filePath };
	const isAllowed = ROLE_LANES.get(role)?.lanes.includes(targetTrack);
	return isAllowed ? undefined : { reason: "failed_clip_target_track_mismatch", role, targetTrack };
}

/** Finds the track of a clip whose role may play there. */
function openLane(
	{ role, groupTarget, targetTrack }: PlannedAudioClip,
	set: SetText,
	reference: SetText,
	lanes: ReadonlyMap<string, Lane>,
): Lane | Obstacle {
	const { track, parentGroupName, reason } = resolveAudioTrackByGroupAndName(
		set.tracks,
		groupTarget,
		targetTrack,
	);
	if (!track) {
		return {
			reason: "failed_clip_target_track_missing",
			targetTrack,
			groupTarget,
			resolveReason: reason,
		};
	}
	const expectedGroup = ROLE_LANES.get(role)?.name;
	if (parentGroupName !== expectedGroup) {
		return {
			reason: "failed_clip_target_group_mismatch",
			targetTrack,
			expectedGroup,
			parentGroup: parentGroupName,
		};
	}
	// Another name of the same track.
	if (Array.from(lanes.values()).some((lane) => lane.track === track)) {
		return { reason: "failed_clip_target_track_taken", targetTrack };
	}
	if (!appendClips(track, [])) return { reason: "arranger_automation_missing", targetTrack };
	const donor = extractAudioClipDonorForTrack(reference.tracks, targetTrack);
	const hasOwnLook = donor.source === "reference_track_donor";
	const color = hasOwnLook ? undefined : readAttrInt(track.xml, "Color");
	return { track, donor: setValues(donor.clipXml, { Color: color }), clips: [] };
}

/** A clip that the next song cuts plays only the beginning of its file. */
function describeAudioClip(clip: PlannedAudioClip, row: StemDeepRow | undefined, warped: boolean): AudioClip {
	const { stemId, fileName, startBeat, durationBeats, durationSeconds, filePath, relativePath } = clip;
	return {
		name: fileName.replace(/\.[^./]+$/, "") || `clip_${stemId}`,
		startBeat,
		durationBeats,
		path: withSlashes(filePath),
		relativePath,
		fileSize: statSync(filePath).size,
		lastModDate: 0,
		durationSeconds: durationSeconds ?? 0,
		fileSeconds: row?.durationSeconds ?? 0,
		sampleRate: row?.fileInfo.sampleRate || DEFAULT_SAMPLE_RATE,
		warped,
	};
}

function describeFileRef(clip: PlannedAudioClip, { name, path }: AudioClip): ClipFileRef {
	const { stemId, songId, groupTarget, targetTrack, startBeat, durationBeats, relativePath } = clip;
	return {
		targetParentGroupName: groupTarget,
		targetTrackPath: trackPath(clip),
		songId,
		stemId,
		targetTrack,
		clipName: name,
		filePath: path,
		relativePath,
		startBeat,
		durationBeats,
		fileExists: true,
	};
}
