import { existsSync, statSync } from "node:fs";
import { basename, join, posix } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { logger } from "../../core/logger.ts";
import type { Message } from "../../core/messages.ts";
import { resolveWritePath } from "../../core/project/projectLayout.ts";
import { twoDigits } from "../../core/text.ts";
import { createIdAllocator, type IdSource, nextPointeeIdEdits } from "../../live-set/ids.ts";
import type { OpenSets } from "../../live-set/openSets.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import { findTrackByName } from "../../live-set/tracks.ts";
import { findFreePath } from "../../services/freePath.ts";
import { writeFileSafely } from "../../services/safeFiles.ts";
import { readAudioClips, replaceClips } from "../clips/trackClips.ts";
import type { LtcTimecode } from "./canonicalSlotPlan.ts";
import { generateLtcWav, holdsLtc } from "./ltcAudio.ts";
import { buildLtcAudioClipXml } from "./ltcClipXml.ts";
import {
	buildLtcMapCsv,
	type LtcSegment,
	type LtcSegmentPlan,
	planLtcSegments,
	type SongToStripe,
} from "./ltcSegments.ts";

export interface LtcStageOptions {
	sets: OpenSets;
	projectPath: string;
	projectAlsPath: string;
	songs: readonly SongToStripe[];
	fps: number;
	/** These two count only for a set without songs. */
	totalLengthBeats: number;
	bpm: number;
	/** Takes the share of the songs that have their timecode. */
	onProgress?: (share: number) => void;
}

export type LtcStageResult =
	| {
			ok: true;
			mode: "per_song" | "continuous";
			hourOverflow: false;
			ltcWavPath: string | null;
			ltcWavPaths: string[];
			clipCount: number;
			songCount: number;
			durationSeconds: number;
			/** The list for the lighting operator. */
			mapPath: string | null;
			/** Songs whose timecode is missing or ends early. */
			warnings: Message[];
			fps: number;
			totalBeats: number;
			bpm: number;
	  }
	| { ok: false; reason: string; error?: string; songCount?: number };

/** One file of timecode and its clip. */
export interface Stripe {
	relativePath: string;
	name: string;
	startBeat: number;
	endBeat: number;
	durationSeconds: number;
	/** Without it, 01:00:00:00. */
	startTimecode?: LtcTimecode;
}

/** Both play into the desk, so a stem on the second one keeps the first one silent too. */
const TIMECODE_TRACK = "8 LTC TIMECODE";
const DROP_IN_TRACK = "LTC TIMECODE DROP IN";

/** Writes the timecode of the show: a file and a clip for each song, and a list of where each one starts. */
export function writeLtcToProjectAls(options: LtcStageOptions): LtcStageResult {
	const { sets, projectPath, projectAlsPath, songs, fps, totalLengthBeats, bpm, onProgress } = options;
	if (!projectPath || !projectAlsPath) return { ok: false, reason: "missing_paths" };
	if (!(totalLengthBeats > 0)) return { ok: false, reason: "invalid_total_length" };

	let reasonOfFailure = "als_read_failed";
	try {
		const { xml, tracks } = sets.read(projectAlsPath);
		const track = findTrackByName(tracks, TIMECODE_TRACK, "AudioTrack");
		if (!track) return { ok: false, reason: "ltc_audio_track_not_found" };
		const stems = readAudioClips(track);
		const dropIn = findTrackByName(tracks, DROP_IN_TRACK, "AudioTrack");
		const ownTimecode = dropIn ? [...stems, ...readAudioClips(dropIn)] : stems;
		const plan = planLtcSegments(songs, { fps, ownTimecode });
		const { segments, warnings, error } = plan;
		const hasSongs = songs.length > 0;
		if (hasSongs && error) return { ok: false, reason: "ltc_too_many_songs", error, songCount: songs.length };

		reasonOfFailure = "ltc_wav_generation_failed";
		const allocId = createIdAllocator(xml);
		const stripes = hasSongs ? segments.map(stripeOfSong) : [stripeOfSet(totalLengthBeats, bpm)];
		const written = stripes.map((stripe, index) => {
			onProgress?.(index / stripes.length);
			return writeStripe(stripe, projectPath, fps, allocId);
		});
		const inOrder = [...stems, ...written].sort((a, b) => a.startBeat - b.startBeat);
		const clips = inOrder.map((clip) => clip.xml);
		const edits = replaceClips(track, clips);
		if (edits.length === 0) return { ok: false, reason: "ltc_events_container_missing" };

		reasonOfFailure = "als_write_failed";
		const newIds = nextPointeeIdEdits(xml, allocId.peekNext());
		sets.write(projectAlsPath, applyEdits(xml, [...edits, ...newIds]));
		const ltcWavPaths = written.map(({ filePath }) => filePath);
		return {
			ok: true,
			mode: hasSongs ? "per_song" : "continuous",
			hourOverflow: false,
			ltcWavPath: ltcWavPaths[0] ?? null,
			ltcWavPaths,
			clipCount: written.length,
			songCount: songs.length,
			durationSeconds: stripes.reduce((sum, { durationSeconds }) => sum + durationSeconds, 0),
			mapPath: hasSongs ? writeSongMap(projectPath, plan, fps) : null,
			warnings,
			fps,
			totalBeats: totalLengthBeats,
			bpm,
		};
	} catch (error) {
		return { ok: false, reason: reasonOfFailure, error: errorMessage(error) };
	}
}

function stripeOfSong(segment: LtcSegment): Stripe {
	const number = twoDigits(segment.index + 1);
	const hour = `${twoDigits(segment.startHour)}h`;
	return {
		...segment,
		relativePath: `Samples/Generated/LTC/ltc_${number}_${hour}.wav`,
		name: `LTC ${hour} — ${segment.title}`,
	};
}

function stripeOfSet(totalLengthBeats: number, bpm: number): Stripe {
	return {
		relativePath: "Samples/Generated/ltc_timecode.wav",
		name: "LTC Timecode",
		startBeat: 0,
		endBeat: totalLengthBeats,
		durationSeconds: (totalLengthBeats * 60) / bpm,
	};
}

/** A file that is there stays: the sets of earlier exports play it. */
export function writeStripe(stripe: Stripe, projectPath: string, fps: number, allocId: IdSource) {
	const { name, startBeat, endBeat, durationSeconds, startTimecode } = stripe;
	const timecode = { durationSeconds, fps, startTimecode };
	const filePath = findFreePath(
		join(projectPath, stripe.relativePath),
		(path) => existsSync(path) && !holdsLtc({ ...timecode, filePath: path }),
	);
	if (!existsSync(filePath)) generateLtcWav({ ...timecode, filePath });
	const relativePath = posix.join(posix.dirname(stripe.relativePath), basename(filePath));
	const fileSize = statSync(filePath).size;
	const durationBeats = endBeat - startBeat;
	const clip = { filePath, relativePath, name, startBeat, durationBeats, durationSeconds, fileSize, allocId };
	return { filePath, startBeat, xml: buildLtcAudioClipXml(clip) };
}

function writeSongMap(projectPath: string, plan: LtcSegmentPlan, fps: number): string | null {
	const path = resolveWritePath(projectPath, "ltc-song-map.csv");
	try {
		writeFileSafely(path, buildLtcMapCsv(plan, fps));
		return path;
	} catch (error) {
		logger.warn("The list of timecodes could not be written.", errorMessage(error));
		return null;
	}
}
