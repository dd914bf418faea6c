import type { StemLevel } from "../../analysis/mix/stemLevels.ts";
import { lengthOfSong } from "../../analysis/songs/songLength.ts";
import { makeId } from "../../core/ids.ts";
import type { ProjectSettings } from "../../core/project/projectModel.ts";
import type { ClickOptions, SongModel, StemMeasurement } from "../../core/project/songModel.ts";
import type { StemModel } from "../../core/project/stemModel.ts";
import { fillRecord, type RecordInput } from "../../core/records.ts";
import type { SectionRecord } from "../../core/sections/sectionEditing.ts";
import type { GroupHint } from "../../import/songs/songGrouping.ts";
import type { HeardTempo } from "./heardTempo.ts";
import type { SetForStems, StemsThen } from "./setByHand.ts";
import { mixesWithoutEnd } from "./songMix.ts";

/** One song of the setlist as the page edits and saves it. */
export interface SetlistSong extends SongOptions {
	id: string;
	name: string;
	/** 0 when it is not known. */
	durationSeconds: number;
	stems: SetlistStem[];
	/** Added without stems: a place in the show. */
	isEmptySlot?: boolean;
	editedByUser: boolean;

	bpm: number | null;
	bpmSource?: ValueSource | null;
	/** 0 to 1. */
	bpmConfidence?: number | null;
	/** The rule that chose the tempo. */
	bpmDecisionSource?: string | null;
	heard?: HeardTempo;
	/** Other readings of the heard beat for the user to choose from. */
	tempoAlternatives?: number[];
	/** "A Min", or "unknown". */
	key: string;
	/** "C" to "B", with sharps. */
	keyNote?: string;
	keyMode?: "Major" | "Minor";
	keySource?: ValueSource | null;
	/** 0 to 1. */
	keyConfidence?: number;
	/** "6/8" */
	timeSignature: string;
	sections?: SectionRecord[];
	/** What the sections editor's reset goes back to. */
	detectedSections?: SectionRecord[];
	/** Edited sections outlive every analysis. */
	sectionsUserEdited?: boolean;

	/** The band's own click, as long as the generated one plays the same. The engine hears the tempo in it. */
	ownClick?: SetlistStem | null;
	/** How far the beats of the band's click lie after the song's, which begin with the files. */
	clickOffsetSeconds?: number;
	/** Whether its files begin with a bar or two of count, as those of bought stems do. Once they did not, it stays so. */
	filesCountIn?: boolean;
	/** What the file names say; counts when nothing could be measured. */
	bpmHint: number | null;
	keyHint: string | null;
	/** "yellow" when the import was not sure that all stems belong together. */
	groupConfidence: "green" | "yellow";
	groupHints: GroupHint[];

	analysisSource?: "audio" | "hint";
	/** Stems changed since the song was analysed. */
	analysisStale?: boolean;
	/** The stems for which these were set, or found to fit again. */
	madeFor?: { [What in SetForStems]?: StemsThen };
	/** The one that stood before when this one's gap was last set. Its end may allow an overlap. */
	gapSetAfter?: string;
	/** Of the whole song, in LUFS. */
	integratedLufs?: number;

	/** What the user chose; `clickInShow` completes it. */
	click?: Partial<ClickOptions>;
}

/** What the user sets for a song and its sections. The build reads it as it stands here. */
export type SongOptions = Partial<
	Pick<
		SongModel,
		| "timeSignatureSource"
		| "placementGapBars"
		| "introCue"
		| "sectionCues"
		| "sectionCueLeads"
		| "sectionLoops"
		| "sectionPause"
		| "sectionQuickJump"
		| "sectionLoopFull"
		| "ableSet"
		| "midiScenes"
	>
>;

/** Where a tempo or key comes from: measured, read in a file name, or chosen by the user. */
export type ValueSource = "audio" | "hint" | "user";

/** An audio file as it lies on its disk. */
export interface StemFile {
	fileSizeBytes: number;
	fileModifiedMs: number;
}

/** One audio file of a song, and how the file was when it was last looked at. */
export interface SetlistStem extends Partial<StemFile> {
	id: string;
	fileName: string;
	/** Absolute; the export copies the file from here. Empty when a project file names none. */
	path: string;
	/** A stem slot: "Drums", "Main Vocals". */
	role: string;
	/** Neither the name nor the user tells the role, so the engine may know better. */
	isRoleGuessed?: boolean;
	sampleRate?: number | null;
	bitDepth?: number | null;
	channels?: number | null;
	/** 0 where the file holds no sound that can be read. */
	durationSeconds?: number;

	/** Fader level; 0, like none, is unity. */
	volumeDb?: number;
	/** What the automatic mix last proposed. */
	volumeDbAuto?: number;
	/** The automatic mix leaves a "manual" level alone. */
	volumeDbSource?: "auto" | "manual";
	volumeDbWarning?: StemLevel["warning"];
	muted?: boolean;

	loudnessLufs?: number;
	peakDbfs?: number | null;
	audioAnalysis?: StemMeasurement;
	/** It came with the song, and the generated click takes its place where that plays the same. */
	isOwnClick?: boolean;
	/** It came later than the song's first stems, and what came with those may tell nothing of it. */
	isAdded?: boolean;
	/** The user has said that it is no version of another stem. */
	isOwnPart?: boolean;
}

/** How far a setlist has come: "imported" songs wait for the choice between analysis and manual work. */
export type SetlistPhase = "empty" | "imported" | "analyzing" | "ready";

/** Null until the user has chosen. */
export type AnalysisMode = "auto" | "manual" | null;

export const DEFAULT_CLICK: Readonly<ClickOptions> = {
	enabled: true,
	noteValue: "1/4",
	sound: "Sidestick",
	countIn: "1",
};

/**
 * What is played of the click. A song that joins or overlaps the one before has no room for a count, unless the
 * user gave it one; the first song has no gap before it. A song whose files count in needs no other count.
 */
export function clickInShow(
	{ click, placementGapBars, filesCountIn }: Pick<SetlistSong, "click" | "placementGapBars" | "filesCountIn">,
	{ hasPrevious, songGapBars }: { hasPrevious: boolean; songGapBars: number },
): ClickOptions {
	const hasRoom = !hasPrevious || (placementGapBars ?? songGapBars) > 0;
	return { ...DEFAULT_CLICK, ...((!hasRoom || filesCountIn) && { countIn: "0" }), ...click };
}

/** After "Intro", everybody comes in with the next bar. Where the files count in, the music begins later. */
export function hasIntroCue({ introCue, filesCountIn }: Pick<SetlistSong, "introCue" | "filesCountIn">) {
	return introCue ?? !filesCountIn;
}

export function createSetlistSong(input: Partial<SetlistSong> = {}): SetlistSong {
	return {
		id: makeId("song"),
		name: "Song",
		durationSeconds: 0,
		bpm: null,
		key: "unknown",
		timeSignature: "4/4",
		// The click counts what the page shows, also before anything was heard.
		timeSignatureSource: "audio",
		bpmHint: null,
		keyHint: null,
		groupConfidence: "green",
		groupHints: [],
		stems: [],
		editedByUser: false,
		...input,
	};
}

/** Also the click that the set does not play. */
export function filesOfSong({ stems, ownClick }: Pick<SetlistSong, "stems" | "ownClick">): SetlistStem[] {
	return ownClick ? [...stems, ownClick] : stems;
}

/** Undefined for compressed files, whose length only the engine can tell. */
export function secondsInFile(
	file: Pick<StemModel, "readable" | "analysisStatus"> & { durationSeconds: number | null },
): number | undefined {
	return file.readable || file.analysisStatus === "failed" ? (file.durationSeconds ?? 0) : undefined;
}

/** 0 when it is not known. */
export function stemSeconds({ durationSeconds, audioAnalysis }: SetlistStem): number {
	return durationSeconds ?? audioAnalysis?.durationSeconds ?? 0;
}

/** Of the music, where there is any. */
export function longestStemSeconds(song: SetlistSong): number {
	const passedOver = mixesWithoutEnd(song);
	const stems = song.stems.filter((stem) => !passedOver.has(stem));
	return lengthOfSong(stems.map((stem) => ({ role: stem.role, durationSeconds: stemSeconds(stem) })));
}

/** A song is as long as its stems, unless somebody has given it more. The length of an empty slot is a guess. */
export function changeStems(song: SetlistSong, change: () => void): void {
	const { stems, durationSeconds } = song;
	// Older versions also counted silent mixes. Few of these last whole seconds, as an entry does.
	const isMeasured =
		!Number.isInteger(durationSeconds) && stems.some((stem) => stemSeconds(stem) === durationSeconds);
	const hasMore = stems.length > 0 && !isMeasured && durationSeconds > longestStemSeconds(song);
	change();
	const seconds = longestStemSeconds(song);
	song.durationSeconds = hasMore ? Math.max(song.durationSeconds, seconds) : seconds || song.durationSeconds;
}

export function setSongKey(
	song: SetlistSong,
	note: string,
	mode: "Major" | "Minor",
	source: "audio" | "user",
	confidence: number,
): void {
	song.keyNote = note;
	song.keyMode = mode;
	song.key = `${note} ${mode === "Minor" ? "Min" : "Maj"}`;
	song.keySource = source;
	song.keyConfidence = confidence;
}

/** Also completes the settings of a project file that an older version wrote. */
export function createProjectSettings(input: RecordInput<ProjectSettings> = {}): ProjectSettings {
	return fillRecord<ProjectSettings>(
		{
			abletonVersion: "Live 12",
			sampleRate: "48000",
			bitDepth: "24",
			songGapBars: 16,
			warp: false,
			ableSet: false,
			deepSections: false,
			autoMixStems: true,
			midiEnabled: false,
			midiDevices: [],
		},
		input,
	);
}
