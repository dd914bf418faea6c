import { twoDigits } from "../../core/text.ts";

/**
 * Gives every song of a show its own stretch of timecode, so that a lighting desk can keep one list of cues
 * for each. All timecode is non-drop; a position is the number of whole frames since 00:00:00:00.
 */
export interface SlotPlan {
	numSongs: number;
	/** Null in a plan with an error. */
	slotMinutes: SlotMinutes | null;
	slotStrategy: `${SlotMinutes}min` | "error";
	/** The size follows from the number of songs. */
	autoResolved: boolean;
	/** It had to be smaller than usual to fit the day. */
	escalated: boolean;
	startTc: SlotTimecode | null;
	frameRate: number;
	frameRateLabel: string;
	songSlots: SongSlot[];
	warnings: string[];
	error: string | null;
}

export interface SongSlot {
	slotIndex: number;
	songId: string;
	songName: string;
	sanitizedSongName: string;
	tcStart: SlotTimecode;
	tcStartFrames: number;
	/** Of the song's mixed audio. */
	filename: string;
}

/** Hours, minutes, seconds and frames. */
export interface SmpteParts {
	hh: number;
	mm: number;
	ss: number;
	ff: number;
}

export interface SlotTimecode extends SmpteParts {
	hms: string;
	filename: string;
	frames: number;
}

export interface SlotPlanOptions {
	startTcHms?: string;
	frameRate?: number;
	/** Without it, the number of songs decides. */
	slotMinutesOverride?: number | null;
	songs?: readonly { readonly id?: string | null; readonly name?: string | null }[];
}

/** Where every timecode that leaves the program begins, so that one list of cues fits them all. */
export const CANONICAL_START_TC_HMS = "01:00:00:00";
export const CANONICAL_FRAME_RATE = 30;

const FRAME_RATE_INFO: ReadonlyMap<number, { framesPerSecond: number; label: string }> = new Map([
	[24, { framesPerSecond: 24, label: "24 fps (Film)" }],
	[25, { framesPerSecond: 25, label: "25 fps (EBU)" }],
	[29.97, { framesPerSecond: 30, label: "29.97 fps NDF" }],
	[30, { framesPerSecond: 30, label: "30 fps NDF" }],
]);

export const SUPPORTED_FRAME_RATES: readonly number[] = [...FRAME_RATE_INFO.keys()];
/** In the order in which they are tried. */
export const SLOT_MINUTES_AUTO = [60, 30, 15] as const;
export const SONG_NAME_MAX_LENGTH = 64;

type SlotMinutes = (typeof SLOT_MINUTES_AUTO)[number];

const DAY_MINUTES = 24 * 60;

/** Never throws: a plan that cannot be made says why in `error`. */
export function resolveLightshowSlotPlan(numSongs: number, options: SlotPlanOptions = {}): SlotPlan {
	const {
		startTcHms = CANONICAL_START_TC_HMS,
		frameRate = CANONICAL_FRAME_RATE,
		slotMinutesOverride = null,
		songs,
	} = options;
	const fail = (error: string) => emptyPlanWithError(frameRate, error);

	if (!Number.isInteger(numSongs) || numSongs <= 0) {
		return fail(`numSongs must be a positive integer, got ${JSON.stringify(numSongs)}`);
	}
	const framesPerSecond = framesPerSecondForRate(frameRate);
	if (framesPerSecond === null) {
		return fail(`frameRate must be one of ${SUPPORTED_FRAME_RATES.join(", ")}; got ${frameRate}`);
	}
	const startFrames = parseSmpteHmsToFrames(startTcHms, frameRate);
	if (startFrames === null) {
		const start = JSON.stringify(startTcHms);
		return fail(`startTcHms must match HH:MM:SS:FF in range with frameRate=${frameRate}; got ${start}`);
	}
	if (songs && songs.length !== numSongs) {
		return fail(`options.songs.length (${songs.length}) must equal numSongs (${numSongs})`);
	}
	const size = chooseSlotSize(numSongs, slotMinutesOverride, startTcHms, startFrames / framesPerSecond);
	if (typeof size === "string") return fail(size);

	const { slotMinutes, warnings } = size;
	const songSlots = Array.from({ length: numSongs }, (_, slotIndex): SongSlot => {
		const { id, name } = songs?.[slotIndex] ?? {};
		const songName = name ?? `Song ${slotIndex + 1}`;
		const sanitizedSongName = sanitizeSongName(songName);
		const tcStartFrames = startFrames + slotIndex * slotMinutes * 60 * framesPerSecond;
		const tcStart = slotTimecode(tcStartFrames, framesPerSecond);
		return {
			slotIndex,
			songId: id ?? `song-${slotIndex + 1}`,
			songName,
			sanitizedSongName,
			tcStart,
			tcStartFrames,
			filename: buildSongFilename(sanitizedSongName, tcStart.filename),
		};
	});
	const renamed = songSlots.filter(({ songName, sanitizedSongName }) => songName !== sanitizedSongName);
	return {
		numSongs,
		slotMinutes,
		slotStrategy: `${slotMinutes}min`,
		autoResolved: slotMinutesOverride === null,
		escalated: warnings.length > 0,
		startTc: slotTimecode(startFrames, framesPerSecond),
		frameRate,
		frameRateLabel: labelForFrameRate(frameRate),
		songSlots,
		warnings: [
			...warnings,
			...renamed.map(
				({ slotIndex, songName, sanitizedSongName }) =>
					`Song ${slotIndex + 1} name sanitized for filename: "${songName}" → "${sanitizedSongName}".`,
			),
		],
		error: null,
	};
}

function emptyPlanWithError(frameRate: number, error: string): SlotPlan {
	return {
		numSongs: 0,
		slotMinutes: null,
		slotStrategy: "error",
		autoResolved: false,
		escalated: false,
		startTc: null,
		frameRate,
		frameRateLabel: labelForFrameRate(frameRate),
		songSlots: [],
		warnings: [],
		error,
	};
}

/** The size of the slots with a warning for every size that was too large; or what is wrong. */
function chooseSlotSize(
	numSongs: number,
	override: number | null,
	start: string,
	startSeconds: number,
): { slotMinutes: SlotMinutes; warnings: string[] } | string {
	const fitsInsideDayRange = (minutes: number) => startSeconds / 60 + (numSongs - 1) * minutes < DAY_MINUTES;

	if (override !== null) {
		const slotMinutes = SLOT_MINUTES_AUTO.find((minutes) => minutes === override);
		if (!slotMinutes) {
			return `slotMinutesOverride must be one of ${SLOT_MINUTES_AUTO.join(", ")}; got ${override}`;
		}
		if (fitsInsideDayRange(slotMinutes)) return { slotMinutes, warnings: [] };
		return `Setlist of ${numSongs} songs at ${slotMinutes} min slots from ${start} would overflow the 24 h LTC range. Reduce numSongs, pick a smaller slot-size, or start earlier.`;
	}

	const usual = resolveAutoSlotMinutes(numSongs);
	if (usual === null) {
		return `Setlist of ${numSongs} songs cannot fit inside a 24 h LTC range even with 15-minute slots. Split into sub-setlists.`;
	}
	const sizes = SLOT_MINUTES_AUTO.filter((minutes) => minutes <= usual);
	const tooLarge = sizes.filter((minutes) => !fitsInsideDayRange(minutes));
	const slotMinutes = sizes[tooLarge.length];
	if (!slotMinutes) {
		return `Setlist of ${numSongs} songs from start TC ${start} would overflow the 24 h LTC range at every supported slot size. Start earlier (e.g. 00:00:00:00) or split into sub-setlists.`;
	}
	const warnings = tooLarge.map(
		(minutes, index) =>
			`Auto-resolved slot size escalated from ${minutes} min to ${sizes[index + 1]} min because start TC ${start} + ${numSongs} songs would overflow 24 h.`,
	);
	return { slotMinutes, warnings };
}

/** The largest slots that leave the first one of the day free; null for too many songs. */
export function resolveAutoSlotMinutes(numSongs: number): SlotMinutes | null {
	return SLOT_MINUTES_AUTO.find((minutes) => numSongs < DAY_MINUTES / minutes) ?? null;
}

export function framesPerSecondForRate(frameRate: number): number | null {
	return FRAME_RATE_INFO.get(frameRate)?.framesPerSecond ?? null;
}

export function labelForFrameRate(frameRate: number): string {
	return FRAME_RATE_INFO.get(frameRate)?.label ?? String(frameRate);
}

/** Null for what is no timecode of this frame rate. */
export function parseSmpteHmsToFrames(text: string, frameRate: number): number | null {
	const framesPerSecond = framesPerSecondForRate(frameRate);
	if (framesPerSecond === null || !/^\d{1,2}(:\d{1,2}){3}$/.test(text)) return null;
	const [hh = 0, mm = 0, ss = 0, ff = 0] = text.split(":").map(Number);
	if (hh > 23 || mm > 59 || ss > 59 || ff >= framesPerSecond) return null;
	return ((hh * 60 + mm) * 60 + ss) * framesPerSecond + ff;
}

/** The hours go on after 23. */
export function splitFrames(frames: number, framesPerSecond: number): SmpteParts {
	const seconds = Math.floor(frames / framesPerSecond);
	return {
		hh: Math.floor(seconds / 3600),
		mm: Math.floor(seconds / 60) % 60,
		ss: seconds % 60,
		ff: frames % framesPerSecond,
	};
}

export const partsToHmsString = (parts: SmpteParts) => joinParts(parts, ":");
export const partsToFilenameString = (parts: SmpteParts) => joinParts(parts, "-");

function joinParts({ hh, mm, ss, ff }: SmpteParts, separator: string): string {
	return [hh, mm, ss, ff].map(twoDigits).join(separator);
}

function slotTimecode(frames: number, framesPerSecond: number): SlotTimecode {
	const parts = splitFrames(frames, framesPerSecond);
	return { ...parts, hms: partsToHmsString(parts), filename: partsToFilenameString(parts), frames };
}

/** The name as the beginning of a file name; never empty. */
export function sanitizeSongName(name: string | null | undefined): string {
	const allowed = (name ?? "").replace(/\p{Cc}/gu, "").replace(/[/\\:*?"<>|]/g, "_");
	// A cut through a character of two units would leave half of it.
	const short = trimName(allowed)
		.slice(0, SONG_NAME_MAX_LENGTH)
		.replace(/[\uD800-\uDBFF]$/, "");
	return trimName(short) || "song";
}

function trimName(name: string): string {
	return name.trimStart().replace(/[\s.]+$/, "");
}

export function buildSongFilename(sanitizedName: string, timecode: string): string {
	return `${sanitizedName}_${timecode}.wav`;
}
