import { groupBy } from "./groupBy.ts";
import { isRecord } from "./isRecord.ts";
import type { Issue } from "./issues.ts";
import type { Language } from "./language.ts";
import { MESSAGE_TEXTS, type MessageCode } from "./messageTexts.ts";
import { fillText, type TextValues } from "./text.ts";

/**
 * What a module has to tell the user. Modules name the code with its values, and only what shows the message
 * words it. Records on the disk hold it in German.
 */
export interface Message {
	code: MessageCode;
	/** One called `song` says which song it is about: many have a "Drums.wav". */
	values: TextValues;
}

type Placeholders<Text extends string> = Text extends `${string}{${infer Name}}${infer Rest}`
	? Name | Placeholders<Rest>
	: never;

/** The placeholders of both languages, so that neither lacks one. */
type ValuesOf<Code extends MessageCode> = Record<
	Placeholders<(typeof MESSAGE_TEXTS)[Code][Language]>,
	string | number
> & { song?: string };

/** A text without placeholders needs no values. */
type ValuesIfAny<Code extends MessageCode> =
	Record<never, never> extends ValuesOf<Code> ? [values?: ValuesOf<Code>] : [values: ValuesOf<Code>];

/** Codes of stems that should be in the set and are not. */
const MISSING_STEMS: readonly MessageCode[] = [
	"source_missing",
	"source_unreadable",
	"source_not_unpacked",
	"stem_format_unsupported",
	"stem_role_unknown",
	"stem_without_lane",
	"stem_without_track",
	"stem_vanished",
	"stem_without_audio",
	"stem_to_place",
	"stem_not_planned",
];

export function tellsOfMissingStem({ code }: Message): boolean {
	return MISSING_STEMS.includes(code);
}

export function tell<Code extends MessageCode>(code: Code, ...[values]: ValuesIfAny<Code>): Message {
	return { code, values: values ?? {} };
}

export function wordMessage({ code, values }: Message, language: Language): string {
	const text = fillText(MESSAGE_TEXTS[code][language], values);
	if (values.song === undefined) return text;
	return language === "de" ? `Song „${values.song}“: ${text}` : `Song “${values.song}”: ${text}`;
}

/** Of more songs that lack something like it, one line tells. */
const MOST_LINES = 3;

/**
 * For somebody who reads the first lines before a show: what the whole show lacks, then what songs lack, then
 * single stems. Songs of which the same is to be said share a line, and so do the stems of a song, or of many.
 */
export function wordNotes(messages: readonly Message[], language: Language): string[] {
	const sorted = messages.toSorted((a, b) => noteRank(a) - noteRank(b));
	const kindOf = ({ code, values }: Message) => JSON.stringify({ code, ...values, song: null, file: null });
	const songOf = ({ values }: Message) => (values.file === undefined ? null : values.song);
	return [...groupBy(sorted, kindOf).values()].flatMap((alike) => {
		const ofSongs = [...groupBy(alike, songOf).values()];
		return (ofSongs.length > MOST_LINES ? [alike] : ofSongs).map((line) => wordLine(line, language));
	});
}

function wordLine(alike: readonly Message[], language: Language): string {
	const [first, ...others] = alike;
	if (!first) return "";
	const text = wordMessage(first, language);
	const nameOf = ({ values: { song, file } }: Message) => {
		if (file === undefined) return `${song}`;
		return song === first.values.song || `${file}`.includes(`${song}`) ? `${file}` : `${song}: ${file}`;
	};
	const names = new Set(others.map(nameOf));
	names.delete(nameOf(first));
	if (names.size === 0) return text;
	return `${text} ${wordMessage(tell("same_for_others", { names: [...names].join(", ") }), language)}`;
}

function noteRank(message: Message): number {
	const { file, song } = message.values;
	if (!file) return song === undefined ? 0 : 1;
	return tellsOfMissingStem(message) ? 2 : 3;
}

/** What an issue tells the user. Those that no user is meant to meet have only their own text. */
export function messageOfIssue({ code, entityName, message, suggestion, details }: Issue): Message {
	if (!isMessageCode(code)) return tell("as_it_is", { text: `${message} ${suggestion}`.trim() });
	const { song } = details ?? {};
	return {
		code,
		values: { file: entityName ?? "", text: message, ...(typeof song === "string" && { song }) },
	};
}

const DISK_ERRORS = new Map<string, MessageCode & `disk_${string}`>([
	["ENOSPC", "disk_full"],
	["EDQUOT", "disk_full"],
	["EACCES", "disk_refused"],
	["EPERM", "disk_refused"],
	["EROFS", "disk_refused"],
	["ENOENT", "disk_no_place"],
	["ENOTDIR", "disk_no_place"],
	["ELOOP", "disk_linked"],
	["EBUSY", "disk_held"],
]);

/** As the system begins its errors, also behind other words: "ENOSPC: no space left on device, write". */
const DISK_ERROR = new RegExp(`\\b(${[...DISK_ERRORS.keys()].join("|")}): .*`, "s");

/** What to say of errors that are not the system's. */
export type OtherError = "as_it_is" | "desk_failed" | "archive_damaged";

/** What an error tells the user. */
export function messageOfError(error: string, otherwise: OtherError = "as_it_is"): Message {
	const [reason = "", systemCode = ""] = DISK_ERROR.exec(error) ?? [];
	const code = DISK_ERRORS.get(systemCode);
	if (!code) return tell(otherwise, { text: error });
	// The last path in it is the one that the work was for.
	const [, file = reason] = /([^/\\]+)'[^']*$/.exec(reason) ?? [];
	return tell(code, { error: reason, file });
}

export function isMessage(value: unknown): value is Message {
	return isRecord(value) && isMessageCode(value.code) && isRecord(value.values);
}

function isMessageCode(code: unknown): code is MessageCode {
	return typeof code === "string" && Object.hasOwn(MESSAGE_TEXTS, code);
}
