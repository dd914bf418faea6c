import { TIMECODE_GROUP } from "../analysis/stems/stemRoles.ts";
import type { ClipFileRef } from "../compiler/report/audioClipReport.ts";
import { errorMessage } from "../core/errorMessage.ts";
import { twoDigits } from "../core/text.ts";
import type { IdSource } from "../live-set/ids.ts";
import type { TextEdit } from "../live-set/textEdits.ts";
import type { TrackEntry } from "../live-set/tracks.ts";
import type { TimelineSong } from "../planning/setlistTimeline.ts";
import { secondsBetween } from "../planning/tempoMap.ts";
import { type Stripe, writeStripe } from "../writers/timecode/ltcStage.ts";
import { CANONICAL_START_TC_HMS } from "../writers/timecode/slotPlanner.ts";
import type { SessionTimecodeReport, StripedSong } from "./sessionRecords.ts";
import { timecodeTrackEdits } from "./timecodeTrack.ts";

type StemOnLane = Pick<ClipFileRef, "songId" | "targetParentGroupName" | "startBeat" | "durationBeats">;

interface TimecodeContext {
	projectPath: string;
	songs: readonly TimelineSong[];
	tracks: readonly TrackEntry[];
	allocId: IdSource;
	/** The stems that the set plays; some songs bring their own timecode. */
	stems: readonly StemOnLane[];
}

const FPS = 25;
const SAMPLE_RATE = 48_000;

export const NO_TIMECODE: SessionTimecodeReport = { written: false, perSongCount: 0, songs: [] };

/** Gives every song timecode from 01:00:00:00 on. The show plays without it, so its failure is only reported. */
export function addTimecode(context: TimecodeContext): { edits: TextEdit[]; ltc: SessionTimecodeReport } {
	const { projectPath, tracks, allocId } = context;
	const refuse = (reason: Partial<SessionTimecodeReport>) => ({
		edits: [],
		ltc: { ...NO_TIMECODE, ...reason },
	});
	try {
		const songs = planTimecode(context);
		const stripes = songs.flatMap((song) => ("relativePath" in song ? [stripeOfSong(song)] : []));
		if (stripes.length === 0) return refuse({ skippedReason: "ltc_no_writable_songs", songs });
		const clips = stripes.map((stripe) => writeStripe(stripe, projectPath, FPS, allocId).xml);
		const edits = timecodeTrackEdits(tracks, clips, allocId);
		if (edits.length === 0) return refuse({ skippedReason: "ltc_donor_track_not_found", songs });
		const format = { fps: FPS, sampleRate: SAMPLE_RATE, startTimecode: CANONICAL_START_TC_HMS };
		return { edits, ltc: { written: true, perSongCount: clips.length, songs, ...format } };
	} catch (error) {
		return refuse({ skippedReason: "ltc_generation_threw", error: errorMessage(error) });
	}
}

/** From each song's marker to its end. A desk follows one timecode, so it never overlaps another song's. */
function planTimecode({ songs, stems }: TimecodeContext): SessionTimecodeReport["songs"] {
	const ownTimecode = stems.filter(({ targetParentGroupName }) => targetParentGroupName === TIMECODE_GROUP);
	const ownStems = new Map(ownTimecode.map((stem) => [stem.songId, stem]));
	return songs.map((song, index) => {
		const { songId, title, orderIndex } = song;
		const row = { songId, title, orderIndex };
		if (ownStems.has(songId)) return { ...row, skippedReason: "ltc_own_timecode" };
		const previousStem = ownStems.get(songs[index - 1]?.songId ?? "");
		const next = songs[index + 1];
		const nextStart = next && (ownStems.get(next.songId) ?? next).startBeat;
		const startBeat = Math.max(
			song.startBeat,
			previousStem ? previousStem.startBeat + previousStem.durationBeats : 0,
		);
		const endBeat = Math.min(song.stopBeat, nextStart ?? song.stopBeat);
		if (endBeat <= startBeat) return { ...row, skippedReason: "ltc_song_invalid_length" };
		return {
			...row,
			relativePath: `Samples/Generated/LTC_${twoDigits(orderIndex)}_${safeTitle(title) || `song${orderIndex}`}.wav`,
			startBeat,
			durationBeats: endBeat - startBeat,
			// Through all tempos that the clip plays in.
			durationSeconds: secondsBetween(songs, startBeat, endBeat),
		};
	});
}

function stripeOfSong({ orderIndex, title, durationBeats, ...song }: StripedSong): Stripe {
	const name = `LTC ${twoDigits(orderIndex)} ${title}`.trim();
	return { ...song, name, endBeat: song.startBeat + durationBeats };
}

/** For file names that every system and program takes. */
function safeTitle(title: string): string {
	return title
		.replace(/[^\w-]+/g, "_")
		.replace(/^_+|_+$/g, "")
		.slice(0, 60);
}
