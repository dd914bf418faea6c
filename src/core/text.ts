/** What counts as an audio file everywhere, in the order in which file dialogs offer it. */
export const AUDIO_FILE_EXTENSIONS: readonly string[] = [
	..."wav wave aif aiff aifc flac mp3 mp2 mpa m4a m4b m4r aac alac ogg oga opus wma asf amr".split(" "),
	..."ac3 eac3 dts caf au snd weba webm ape tak tta ra rm mid midi".split(" "),
];

export const AUDIO_FILE_EXTENSIONS_WITH_DOT: ReadonlySet<string> = new Set(
	AUDIO_FILE_EXTENSIONS.map((extension) => `.${extension}`),
);

/** The formats that the set plays. */
export const SET_AUDIO_EXTENSIONS: readonly string[] = ["wav", "aif", "aiff"];

/** Those that the audio engine unpacks for the set; all others have to be exported anew. */
const PACKED_AUDIO_EXTENSIONS: readonly string[] = "mp3 mp2 flac ogg oga opus caf au snd aifc wave".split(
	" ",
);

export function isPackedAudio(extension: string): boolean {
	return PACKED_AUDIO_EXTENSIONS.includes(extension);
}

export function isPlayable(extension: string): boolean {
	return isPackedAudio(extension) || SET_AUDIO_EXTENSIONS.includes(extension);
}

/** Live plays nothing of a file with more than two channels. The set gets its front pair, as mixes do. */
export function isSurround({ channels }: { channels?: number | null }): boolean {
	return (channels ?? 0) > 2;
}

/** Letters that Unicode does not take apart, though people type them both ways. */
const PLAIN_LETTERS = new Map([
	["ß", "ss"],
	["ø", "o"],
	["æ", "ae"],
	["ł", "l"],
]);

/**
 * The form in which names are compared: lower-case letters and digits of every script, dots and single
 * blanks. Only Latin letters lose their marks; in other scripts a mark makes another letter (й, が).
 */
export function normalizeText(value: string | number | null | undefined): string {
	return String(value ?? "")
		.normalize("NFKD")
		.toLowerCase()
		.replace(/[ßøæł]/g, (letter) => PLAIN_LETTERS.get(letter) ?? letter)
		.replace(/(?<=^|\p{Script=Latin}|[^\p{L}\p{M}])\p{M}+/gu, "")
		.replace(/[^\p{L}\p{M}\p{N}_\s.-]/gu, "")
		.replace(/[_\s-]+/g, " ")
		.trim()
		.normalize("NFC");
}

/** `normalizeText` of a file name without its audio extension. */
export function normalizeFileName(fileName: string | null | undefined): string {
	const name = normalizeText(fileName);
	return isAudioFile(name) ? name.slice(0, name.lastIndexOf(".")).trim() : name;
}

/** What follows the last dot of a path, in lower case. */
export function extOf(path: string): string {
	const dot = path.lastIndexOf(".");
	return dot < 0 ? "" : path.slice(dot + 1).toLowerCase();
}

export function isAudioFile(path: string): boolean {
	return AUDIO_FILE_EXTENSIONS_WITH_DOT.has(`.${extOf(path)}`);
}

/** Live keeps what it knows of "Drums.wav" in "Drums.wav.asd" beside it. */
export function isAnalysisFile(path: string): boolean {
	return extOf(path) === "asd";
}

/** "07"; a longer number stays as it is. */
export function twoDigits(number: number): string {
	return String(number).padStart(2, "0");
}

export type TextValues = Readonly<Record<string, string | number>>;

/** Puts the values into a text's {placeholders}. */
export function fillText(text: string, values: TextValues): string {
	return text.replace(/\{(\w+)\}/g, (placeholder, name) =>
		Object.hasOwn(values, name) ? String(values[name]) : placeholder,
	);
}

/** 32-bit FNV-1a over the UTF-16 code units, as eight hex digits. */
export function hashString(text: string | number): string {
	const units = String(text);
	let hash = 0x811c9dc5;
	for (let index = 0; index < units.length; index += 1) {
		hash = Math.imul(hash ^ units.charCodeAt(index), 0x01000193);
	}
	return (hash >>> 0).toString(16).padStart(8, "0");
}
