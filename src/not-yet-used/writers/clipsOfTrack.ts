import { errorMessage } from "../../core/errorMessage.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import { collectTopLevelTracks, type TrackType } from "../../live-set/tracks.ts";
import { replaceClips } from "../../writers/clips/trackClips.ts";
import { findTrackByPath } from "../../writers/trackPaths.ts";
import type { SkipRecord, XmlWriteResult } from "./writeResult.ts";

export interface ClipWriteResult extends XmlWriteResult {
	trackResolved: boolean;
	trackType: TrackType | null;
}

type ClipTrackType = "AudioTrack" | "MidiTrack";

/** Notes why a clip is not written, or what to look at although it is. */
type Report = (reason: string, details?: Record<string, unknown>) => undefined;

export interface PlannedClips<Plan> {
	type: ClipTrackType;
	plans: readonly Plan[];
	/** What names a clip in the records of skipped ones. */
	identify: (plan: Plan) => Record<string, unknown>;
	/** The clip's text, or nothing after a report. */
	build: (plan: Plan, report: Report) => string | undefined;
}

/** Gives one track its clips in place of all that it held; when none can be written, it keeps the old ones. */
export function writeClipsToTrack<Plan>(
	xml: string,
	trackPath: string,
	planned: PlannedClips<Plan>,
): ClipWriteResult {
	const { type, plans, identify } = planned;
	const unchanged = { xml, written: 0, skipped: [], trackResolved: false, trackType: null };
	if (!xml) return { ...unchanged, skipped: [{ reason: "host_xml_invalid" }] };
	if (plans.length === 0) return { ...unchanged, trackResolved: true };

	const tracks = collectTopLevelTracks(xml);
	const track = findTrackByPath(tracks, trackPath, type) ?? findTrackByPath(tracks, trackPath);
	const skipAll = (record: SkipRecord) => plans.map((plan) => ({ ...record, ...identify(plan) }));
	if (!track) return { ...unchanged, skipped: skipAll({ reason: "track_missing", trackPath }) };
	const trackType = track.type;
	const found = { ...unchanged, trackResolved: true, trackType };
	if (trackType !== type) {
		return { ...found, skipped: skipAll({ reason: "track_type_invalid", trackPath, trackType }) };
	}

	const { clips, skipped } = buildClips(planned);
	if (clips.length === 0) return { ...found, skipped };
	const edits = replaceClips(track, clips);
	if (edits.length > 0) return { ...found, xml: applyEdits(xml, edits), written: clips.length, skipped };
	return { ...found, skipped: [...skipped, { reason: "events_container_missing", trackPath }] };
}

function buildClips<Plan>({ plans, identify, build }: PlannedClips<Plan>) {
	const clips: string[] = [];
	const skipped: SkipRecord[] = [];
	for (const plan of plans) {
		const report: Report = (reason, details) => void skipped.push({ reason, ...details, ...identify(plan) });
		try {
			const clip = build(plan, report);
			if (clip) clips.push(clip);
		} catch (error) {
			report("build_failed", { error: errorMessage(error) });
		}
	}
	return { clips, skipped };
}
