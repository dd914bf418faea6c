import { makeId } from "../ids.ts";
import { fillRecord, type RecordInput } from "../records.ts";
import type { ChangingClick } from "../sections/bandCount.ts";
import type { SectionRecord } from "../sections/sectionEditing.ts";
import type { SectionFlagMap } from "../sections/sectionFlags.ts";
import { normalizeText } from "../text.ts";
import type { AutomationIntent, MarkerModel, TempoModel } from "./planningRecords.ts";
import type { ConfidenceLevel } from "./projectModel.ts";

/** What a song plays at whose tempo nobody knows. */
export const FALLBACK_BPM = 120;

/** One song of the setlist as planning and the build see it. */
export interface SongModel {
	id: string;
	name: string;
	normalizedName: string;
	artist: string;
	bpm: number | null;
	bpmSource: string;
	key: string;
	keySource: string;
	timeSignature: string;
	/** Quarter-note beats; does not follow from tempo and duration. */
	lengthBeats: number;
	/** Seconds; the older name of `durationSeconds`. */
	lengthTime: number;
	durationSeconds: number;
	absoluteStartBeat: number;
	/** The last beat of the song, not the one after it. */
	absoluteEndBeat: number;
	sections: SongSection[];
	/** Only "four_bars" is stored; a section without an entry is announced in the last bar. */
	sectionCueLeads: SectionFlagMap<string>;
	markers: MarkerModel[];
	tempoEvents: TempoModel[];
	stemAssignments: StemAssignment[];
	automationIntents: AutomationIntent[];
	clickStatus: string;
	slotAssignment: unknown;
	routingInfo: Record<string, unknown>;
	sourceConfidence: ConfidenceLevel;
	importSources: unknown[];
	reviewStatus: string;
	userOverrides: { bpm?: number | null };
	syncStatus: string;

	// The page sets these on every song that it exports.

	/** "audio" once the engine has heard the song. The set then gets what the page shows of it. */
	analysisSource?: "audio" | "hint";
	/** Of all its stems together. */
	integratedLufs?: number;
	/** 0 to 1, for a measured key. */
	keyConfidence?: number;
	/** What the file names say. */
	bpmHint?: number | null;
	heardClick?: HeardClick;
	/** Null where the band counts as the set does. */
	changingClick?: ChangingClick | null;
	/** Who chose `timeSignature`; one that the analysis found may still change. */
	timeSignatureSource?: "user" | "audio";
	/** Gap before this song; null takes the project's. */
	placementGapBars?: number | null;
	click?: ClickOptions;
	sectionCues?: SectionFlagMap<string>;
	sectionLoops?: SectionFlagMap<number>;
	sectionPause?: SectionFlagMap<boolean>;
	sectionQuickJump?: SectionFlagMap<boolean>;
	sectionLoopFull?: SectionFlagMap<boolean>;
	introCue?: boolean;
	ableSet?: AbleSetOptions;
	/** By MIDI device id, the scene at each section. */
	midiScenes?: Record<string, SectionFlagMap<number>>;
}

/** A section may also say where it lies in beats from the song's start, which then wins over its seconds. */
export interface SongSection extends SectionRecord {
	id?: string;
	localStartBeat?: number;
	localEndBeat?: number;
}

/** What the analysis knows of a song's click beside its music. */
export interface HeardClick {
	/** How far the beats of the band's click lie after the song's; null where none was heard. */
	offsetSeconds: number | null;
	opening: SongOpening;
	/** The tempo of the music, where the song's click drifts away from it; else null. */
	missedBpm: number | null;
	/** "7/8", where the music has such bars and the song's click does not stay with them; else null. */
	missedMeter: string | null;
	/** Whether the music leaves a click of any one tempo. */
	isLost: boolean;
	/** A click file that came with the song and counts for other music; else null. */
	strayFile: string | null;
}

/** What begins when in a song's files; 0 where that is not known. */
export interface SongOpening {
	/** The click that the band brings, or the music if that is alone at first. Up to there, the set's leads to it. */
	clickSeconds: number;
	/** The bar into which the song is counted. */
	firstBarSeconds: number;
	/** Whether that bar is only guessed, as the music or the band's click begins elsewhere. */
	isGuess: boolean;
	/** From that bar on, where the files count in. Cues lead to the music behind it. */
	countedBars: number;
	musicSeconds: number;
}

export const NO_HEARD_CLICK: Readonly<HeardClick> = {
	offsetSeconds: null,
	opening: { clickSeconds: 0, firstBarSeconds: 0, isGuess: false, countedBars: 0, musicSeconds: 0 },
	missedBpm: null,
	missedMeter: null,
	isLost: false,
	strayFile: null,
};

export interface ClickOptions {
	enabled: boolean;
	/** "1/1" to "1/16". */
	noteValue: string;
	sound: string;
	/** Bars, as text. */
	countIn: string;
}

export interface AbleSetOptions {
	writeSectionLocators?: boolean;
	/** The entry does not count as a song. */
	nosong?: boolean;
	color?: string;
	tags?: string[];
	description?: string;
}

/** One stem of a song as the page hands it to planning and the build. */
export interface StemAssignment {
	id: string;
	originalFileName: string;
	filePath: string;
	assignedStemSlot: string | null;
	detectedRole: string;
	songName: string | null;
	readable: boolean;
	reviewStatus: string;
	stemCategory: "song" | "technical";
	/** Fader level; 0 is unity. */
	volumeDb: number;
	/** The automatic mix leaves a "manual" level alone. */
	volumeDbSource?: "auto" | "manual";
	/** Null until somebody sets it. */
	muted: boolean | null;
	/** Silent, since another version of it is here, or the stems that it mixes: nobody misses it. */
	isSpare?: boolean;
	/** What the page's analysis found in the file. */
	measured?: StemMeasurement & { integratedLufs?: number | null; peakDbfs?: number | null };

	// The page leaves these to planning's defaults.
	itemKind?: string;
	technicalRole?: string | null;
	format?: string;
	confidence?: ConfidenceLevel;
	fileHash?: string;
	bpmHint?: number | null;
	keyHint?: string | null;
	userOverrides?: { role?: string; status?: string };

	// The build adds where the plan puts the stem.
	targetGroupName?: string | null;
	targetTrackName?: string | null;
	targetFilePath?: string | null;
}

/** Moments that follow each other evenly: the first and the last, in seconds, and the number of steps between them. */
export type EvenRun = readonly [first: number, last: number, steps: number];

/** What the audio engine found in a stem, beside loudness and sections. Null means: not measured. */
export interface StemMeasurement {
	keyEstimate: string | null;
	keyMode: string | null;
	keyConfidence: number | null;
	/** The key together with its relative major or minor. */
	keyWithParallel: string | null;
	tempoBpm: number | null;
	tempoConfidence: number | null;
	tempoSource: string | null;
	timeSignatureNumerator: number | null;
	timeSignatureDenominator: number | null;
	timeSignatureConfidence: number | null;
	durationSeconds: number | null;
	firstSoundSeconds: number | null;
	lastSoundSeconds: number | null;
	clickOnOneSide: boolean | null;
	clickBeats: EvenRun[] | null;
	clickAccents: EvenRun[] | null;
	clickFits: boolean | null;
	/** Missing where an older version heard the stem. */
	clickLiesBeside?: boolean | null;
	percussiveRatio: number | null;
}

export function createStemMeasurement(input: RecordInput<StemMeasurement> = {}): StemMeasurement {
	return fillRecord<StemMeasurement>(
		{
			keyEstimate: null,
			keyMode: null,
			keyConfidence: null,
			keyWithParallel: null,
			tempoBpm: null,
			tempoConfidence: null,
			tempoSource: null,
			timeSignatureNumerator: null,
			timeSignatureDenominator: null,
			timeSignatureConfidence: null,
			durationSeconds: null,
			firstSoundSeconds: null,
			lastSoundSeconds: null,
			clickOnOneSide: null,
			clickBeats: null,
			clickAccents: null,
			clickFits: null,
			clickLiesBeside: null,
			percussiveRatio: null,
		},
		input,
	);
}

export function createSongModel(input: RecordInput<SongModel> = {}): SongModel {
	const name = input.name ?? "Untitled Song";
	return fillRecord<SongModel>(
		{
			id: input.id ?? makeId("song"),
			name,
			normalizedName: normalizeText(name),
			artist: "",
			bpm: null,
			bpmSource: "fallback",
			key: "unknown",
			keySource: "unknown",
			timeSignature: "4/4",
			lengthBeats: 128,
			lengthTime: 0,
			durationSeconds: input.lengthTime ?? 0,
			absoluteStartBeat: 1,
			absoluteEndBeat: 128,
			sections: [],
			sectionCueLeads: {},
			markers: [],
			tempoEvents: [],
			stemAssignments: [],
			automationIntents: [],
			clickStatus: "unknown",
			slotAssignment: null,
			routingInfo: {},
			sourceConfidence: "needs_review",
			importSources: [],
			reviewStatus: "needs_review",
			userOverrides: {},
			syncStatus: "unsynced",
		},
		input,
	);
}
