/** What a session holds beside the stems. */
export interface SessionOptions {
	projectPath: string;
	/** The set to fill. It is only read. */
	defaultAlsPath: string;
	/** Less sure sections are left out. */
	minSectionConfidence: number;
	/** Less sure keys are not named on the ruler. */
	minKeyConfidence: number;
	/** Either of these two makes the click, for the songs that bring none. */
	writeMidiClick: boolean;
	writeMidiClickOnAudioMissing: boolean;
	writeLoopMarkers: boolean;
	writeAutoTuneClips: boolean;
	writeAbleSetClips: boolean;
	/** For the devices of the project. */
	writeMidiDevices: boolean;
	writeTempoAutomation: boolean;
	/** Levels, and closed faders between the songs. Mutes are always written. */
	writeVolumeAutomation: boolean;
	writeMeterAutomation: boolean;
	writeKeyAnnotations: boolean;
	writeLtcTimecode: boolean;
	/** In dB, on top of the levels of the stems. */
	loudnessGainsBySongId: Readonly<Record<string, number>> | null;
}

/** Why the project's set was left as it is. */
export interface SessionFailure {
	ok: false;
	failureCode: string;
	blockers: string[];
}

export interface SessionBuildReport {
	ok: true;
	strategy: "default_session_clip_writer";
	finalAlsPath: string;
	finalAlsSha256: string;
	defaultAlsPath: string;
	defaultAlsSha256: string;
	/** The stems by their lanes: "DRUMS/Drums 1". */
	perTrack: Record<string, TrackClipCount>;
	totalPlanned: number;
	totalWritten: number;
	locatorsWritten: number;
	songStartLocatorCount: number;
	stopLocatorCount: number;
	sectionLocatorCount: number;
	songsWithoutReliableSectionsCount: number;
	/** Their ids. */
	songsWithoutReliableSections: string[];
	minSectionConfidenceUsed: number;
	midi: ControlClipReport;
	automation: SessionAutomationReport;
	ltc: SessionTimecodeReport;
	laneOverflowCount: number;
	laneOverflows: StemWithoutLane[];
	upstreamReviewRequired: { count: number; sample: StemWithoutLane[] };
	skippedCount: number;
	skipped: { trackPath: string; stemId: string; reason: string }[];
	/** What the set lacks, in the user's language. */
	warnings: string[];
	timestamp: string;
}

/** A stem that planning left out. */
export interface StemWithoutLane {
	stemId: string;
	songId: string;
	role: string;
	reason: string;
}

export interface TrackClipCount {
	planned: number;
	written: number;
}

export interface ControlClipReport {
	clickClipsWritten: number;
	sectionsCcClipsWritten: number;
	loopMarkerClipsWritten: number;
	autoTuneClipsWritten: number;
	ableSetClipsWritten: number;
	midiDeviceClipsWritten: number;
	perTrack: Record<string, TrackClipCount>;
	sectionsCcSongsWithRealSections: number;
	sectionsCcSongsWithFallback: number;
}

export interface SessionAutomationReport {
	tempoEnvelopeWritten: boolean;
	tempoStepsWritten: number;
	meterEnvelopeWritten: boolean;
	meterStepsWritten: number;
	volumeEnvelopesWritten: number;
	volumeTrackSkipped: { trackPath: string; reason: "no_volume_automation_target" }[];
	loudnessGainsBySongId: Readonly<Record<string, number>> | null;
	/** The ids of the songs that it could not make as loud as the others. */
	quietSongs: string[];
	keyAnnotatedLocators: number;
}

export interface SessionTimecodeReport {
	written: boolean;
	perSongCount: number;
	songs: (StripedSong | SongWithoutTimecode)[];
	skippedReason?: "ltc_donor_track_not_found" | "ltc_no_writable_songs" | "ltc_generation_threw";
	error?: string;
	fps?: number;
	sampleRate?: number;
	startTimecode?: string;
}

interface SongOfReport {
	songId: string;
	title: string;
	/** In the setlist, from 1. */
	orderIndex: number;
}

/** A song with its file of timecode. */
export interface StripedSong extends SongOfReport {
	/** From the project folder. */
	relativePath: string;
	startBeat: number;
	durationBeats: number;
	durationSeconds: number;
}

export interface SongWithoutTimecode extends SongOfReport {
	skippedReason: "ltc_own_timecode" | "ltc_song_invalid_length";
}
