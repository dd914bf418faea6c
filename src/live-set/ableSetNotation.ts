/** AbleSet reads the clips of this MIDI track as sections; "+CC" colours them by their clips. */
export const ABLESET_SECTIONS_TRACK_NAME = "SECTIONS +CC";

/** AbleSet's colours in its order, each with the hex colour that stands for it when the nearest is sought. */
export const ABLESET_COLORS = {
	gray: "#6b7280",
	red: "#ef4444",
	orange: "#f97316",
	amber: "#f59e0b",
	yellow: "#eab308",
	lime: "#84cc16",
	green: "#22c55e",
	emerald: "#10b981",
	teal: "#14b8a6",
	cyan: "#06b6d4",
	sky: "#0ea5e9",
	blue: "#3b82f6",
	indigo: "#6366f1",
	violet: "#8b5cf6",
	purple: "#a855f7",
	fuchsia: "#d946ef",
	pink: "#ec4899",
	rose: "#f43f5e",
};

export const ABLESET_COLOR_NAMES: readonly string[] = Object.keys(ABLESET_COLORS);

/** Live's clip colours, a palette of its own. */
const LIVE_COLOR_COUNT = 70;

/** A name of AbleSet's palette, a hex colour or an index into Live's clip colours. */
export type AbleSetColor = string | number | null;

export interface AbleSetSongOptions {
	color?: AbleSetColor;
	/** The length that AbleSet shows in place of the measured one: seconds or "m:ss". */
	durationOverride?: number | string | null;
	nosong?: boolean;
	description?: string | null;
	tags?: readonly string[] | string | null;
}

/** What AbleSet does when it reaches a locator. */
export interface AbleSetFlags {
	/** Playback waits before the section. */
	pause?: boolean;
	/** How often the section plays in all. */
	loopCount?: number | null;
	/** Loops until it is skipped, always to the end of a pass. */
	loopFull?: boolean;
}

export interface AbleSetSection extends AbleSetFlags {
	name?: string | null;
	/** AbleSet shows a button for it and jumps there at once. */
	quickJump?: boolean;
	color?: AbleSetColor;
	description?: string | null;
	transitionTo?: string | null;
}

export interface AbleSetStop {
	kind?: "songEnd" | "stop";
	title?: string | null;
	/** Anything else leaves it to AbleSet whether it jumps on. */
	jumpBehavior?: string | null;
}

/** The flags are those of a section that begins on the song's own beat. */
export function formatSongLocator(song: {
	title?: string | null;
	aset?: AbleSetSongOptions | null;
	flags?: AbleSetFlags | null;
}): string {
	const options = song.aset ?? {};
	return joinTokens([
		asTitle(song.title?.trim() || "Song"),
		inBrackets(mapColorToAbleSet(options.color)),
		inBrackets(formatDurationMSS(options.durationOverride)),
		options.nosong && "[nosong]",
		inBraces(options.description),
		formatTags(options.tags),
		...flagTokens(song.flags ?? {}),
	]);
}

/** What AbleSet reads as something else than a song: "STOP" would stop the show, and "* Encore" is a remark. */
const NO_TITLE = /^(?:auto)?stop\b|^song end\b|^[*>[]|^\.\s/i;

function asTitle(title: string): string {
	return NO_TITLE.test(title) ? `“${title}”` : title;
}

export function formatSectionLocator(section: AbleSetSection): string {
	return joinTokens([
		section.quickJump ? ">>" : ">",
		titleCaseSectionName(section.name),
		inBrackets(mapColorToAbleSet(section.color)),
		inBraces(section.description),
		...flagTokens(section),
		section.transitionTo?.trim() && `>>> ${titleCaseSectionName(section.transitionTo)}`,
	]);
}

function flagTokens({ pause, loopCount, loopFull }: AbleSetFlags) {
	const loops = Number(loopCount);
	return [
		pause && "+PAUSE",
		loopFull ? "+LOOPFULL" : loops > 0 && Number.isFinite(loops) && `+LOOP:${loops}`,
	];
}

const JUMP_FLAGS = new Map([
	["jump", "+JUMP"],
	["nojump", "+STAY"],
]);

/** "SONG END" goes on with the next song. Where AbleSet has to stay or to jump, it needs a stop. */
export function formatStopLocator({ kind, title, jumpBehavior }: AbleSetStop = {}): string {
	const name = title?.trim();
	const flag = JUMP_FLAGS.get(jumpBehavior ?? "");
	return joinTokens([
		kind === "stop" || flag ? "STOP" : "SONG END",
		kind === "stop" && name && `- ${name}`,
		flag,
	]);
}

function joinTokens(tokens: readonly (string | false | null | undefined)[]): string {
	return tokens.filter(Boolean).join(" ");
}

function inBrackets(text: string | null): string | null {
	return text && `[${text}]`;
}

/** A brace within it would end it early. */
function inBraces(description: string | null | undefined): string | undefined {
	const text = description?.trim().replaceAll("{", "(").replaceAll("}", ")");
	return text && `{${text}}`;
}

export function mapColorToAbleSet(color: AbleSetColor | undefined): string | null {
	if (typeof color === "string") {
		const name = color.trim().toLowerCase();
		return ABLESET_COLOR_NAMES.includes(name) ? name : nearestAbleSetColorFromHex(name);
	}
	const index = Math.round(color ?? Number.NaN);
	if (!(index >= 0 && index < LIVE_COLOR_COUNT)) return null;
	return ABLESET_COLOR_NAMES[index % ABLESET_COLOR_NAMES.length] ?? null;
}

/** "#f43f5e" or "#f45"; of two equally near colours the first of the palette. */
function nearestAbleSetColorFromHex(hex: string): string | null {
	if (!/^#(?:[\da-f]{3}|[\da-f]{6})$/.test(hex)) return null;
	const digits = hex.length === 4 ? hex.replace(/[\da-f]/g, "$&$&") : hex;
	const wanted = channels(digits);
	const distances = Object.values(ABLESET_COLORS).map((reference) =>
		channels(reference).reduce((sum, value, index) => sum + (value - (wanted[index] ?? 0)) ** 2, 0),
	);
	return ABLESET_COLOR_NAMES[distances.indexOf(Math.min(...distances))] ?? null;
}

function channels(hex: string): number[] {
	return [1, 3, 5].map((start) => Number.parseInt(hex.slice(start, start + 2), 16));
}

/** Seconds as "m:ss"; a text of that form stays as the user wrote it. */
export function formatDurationMSS(duration: number | string | null | undefined): string | null {
	if (typeof duration === "string") return /^\d+:\d\d$/.exec(duration.trim())?.[0] ?? null;
	if (!Number.isFinite(duration ?? Number.NaN)) return null;
	const seconds = Math.max(Math.round(duration ?? 0), 0);
	return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}

export function formatTags(tags: readonly string[] | string | null | undefined): string {
	const entries = typeof tags === "string" ? tags.split(/\s+/) : (tags ?? []);
	return entries
		.map((tag) =>
			tag
				.trim()
				.replace(/^#/, "")
				.replace(/\s+/g, "-")
				.replace(/[^\w-]/g, "")
				.toLowerCase(),
		)
		.filter(Boolean)
		.map((tag) => `#${tag}`)
		.join(" ");
}

/** One form for a section's locator and its clip, in every alphabet: "VERSE 1" is "Verse 1". */
export function titleCaseSectionName(name: string | null | undefined): string {
	const words = name?.trim().toLowerCase() || "section";
	return words.replace(/(?<![\p{L}\p{M}\p{N}_'’])\p{L}/gu, (letter) => letter.toUpperCase());
}
