import type { SlotPlan, SlotTimecode } from "../../writers/timecode/slotPlanner.ts";
import type { LightshowManifest } from "../lightshow/lightshowRecords.ts";

/** They stand in the manifest under these names. */
export interface CuePointsOptions {
	/** Where the first song's slot begins. */
	startTcHms: string;
	frameRate: number;
	/** Null: the number of songs decides. */
	slotMinutesOverride: number | null;
	/** These two are the format of the songs' audio. */
	sampleRate: number;
	bitDepth: number;
	ltcChannel: "left" | "right";
	cueType: string;
	fade: string;
	format: "csv" | "tab";
	/** Puts the timecode on one channel of the audio, for players that make none. */
	stripeLtc: boolean;
}

/** A song with the file that holds its mix; null when there is none. */
export interface CuePointsSong {
	id: string;
	name: string;
	/** 0 when it is not known. */
	durationSeconds: number;
	sections: { name: string; startSeconds: number }[];
	programWavPath: string | null;
	hasOwnTimecode: boolean;
}

export interface CuePointsProject {
	songs: readonly CuePointsSong[];
}

export interface CuePointsSongResult {
	slotIndex: number;
	songName: string;
	tcStart: SlotTimecode;
	/** These two lie below the folder that the user chose. */
	cueFile: string | null;
	cueCount: number;
	songWav: string | null;
	/** To be set on the song's track. */
	trackOffsetTc: string;
	frameRate: number;
	ok: boolean;
	warnings: string[];
	error: string | null;
	/** The striper's reply. */
	stripeMeta?: object;
}

export interface CuePointsManifest {
	bundleVersion: number;
	createdAt: string;
	options: CuePointsOptions;
	/** At least one song is there. */
	ok: boolean;
	error: string | null;
	outputDir: string;
	songs: CuePointsSongResult[];
	/** Of the timecode; each song has its own. */
	warnings: string[];
	/** Besides those that the songs' mixes moved there. */
	backups: string[];
	slotPlan?: SlotPlan;
}

export interface CuePointsExportResult {
	ok: boolean;
	error: string | null;
	cuepoints: CuePointsManifest | null;
	/** Tells of every song's mix. The folder that it names is gone. */
	lightshow: LightshowManifest | null;
}
