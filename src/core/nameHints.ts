export interface BpmHint {
	bpm: number;
	source: "filename";
	confidence: "high" | "medium";
}

export interface KeyHint {
	/** "Am", "F# major", "Eb minor" or the pitch alone. */
	key: string;
	source: "filename";
	confidence: "high" | "medium";
}

export const PLAUSIBLE_BPM_RANGE = { min: 40, max: 260 };
export const COMFORT_BPM_RANGE = { min: 60, max: 200 };

/** In the order in which they are tried; of each only its first match counts. */
const BPM_PATTERNS = [
	/(?:^|[\s_([-])(\d{2,3}(?:[.,]\d+)?)[\s_-]*bpm(?=$|[\s_.)\]-])/i,
	/(?:^|[\s_-])bpm[\s_:=-]*(\d{2,3}(?:[.,]\d+)?)(?=$|[\s_.-])/i,
	/(?:^|[\s_-])(?:tempo|t)\s*[:=]?\s*(\d{2,3}(?:[.,]\d+)?)(?!\w)/i,
	/(?:^|[\s_-])@\s*(\d{2,3}(?:[.,]\d+)?)(?!\w)/,
	/[[(](\d{2,3}(?:[.,]\d+)?)[\])]/,
	/(?:^|[\s_-])(\d{2,3})\s*(?:-|to)\s*\d{2,3}(?!\w)/i,
];

/** The codes of the Camelot wheel. */
const CAMELOT_MAP = new Map([
	["1a", "Abm"],
	["2a", "Ebm"],
	["3a", "Bbm"],
	["4a", "Fm"],
	["5a", "Cm"],
	["6a", "Gm"],
	["7a", "Dm"],
	["8a", "Am"],
	["9a", "Em"],
	["10a", "Bm"],
	["11a", "F#m"],
	["12a", "C#m"],
	["1b", "B major"],
	["2b", "F# major"],
	["3b", "Db major"],
	["4b", "Ab major"],
	["5b", "Eb major"],
	["6b", "Bb major"],
	["7b", "F major"],
	["8b", "C major"],
	["9b", "G major"],
	["10b", "D major"],
	["11b", "A major"],
	["12b", "E major"],
]);

/** Only beside a tempo: "Amp 1A" is a microphone. */
const CAMELOT_PATTERNS = [
	/(?:^|[\s_([-])(\d{1,2}[ab])[)\]]?[\s_-]+[([]?(?:[6-9]\d|1\d\d)(?!\d)/i,
	/(?<!\d)(?:[6-9]\d|1\d\d)(?:[.,]\d+)?(?:\s*bpm)?[)\]]?[\s_-]+[([]?(\d{1,2}[ab])(?=$|[\s_.)\]-])/i,
];

/** German pitch names in the order in which they are tried. */
const GERMAN_PITCH_MAP = new Map([
	["cis", "C#"],
	["des", "Db"],
	["dis", "D#"],
	["es", "Eb"],
	["fis", "F#"],
	["ges", "Gb"],
	["gis", "G#"],
	["as", "Ab"],
	["ais", "A#"],
	["h", "B"],
	["b", "Bb"],
]);

const GERMAN_PATTERNS = [...GERMAN_PITCH_MAP].map(([name, pitch]) => {
	const withMode = "[\\s_-]*(dur|moll)(?=$|[\\s_.-])";
	const pattern = new RegExp(`(?:^|[\\s_-])${name}(?:${withMode}|${withoutMode(name)})`, "i");
	return { pitch, pattern };
});

/** What must follow a pitch that stands without "dur" or "moll". */
function withoutMode(name: string): string {
	if (name.length === 1) return "(?!)";
	// These are also words of titles ("Lied des Jahres").
	if (["des", "es", "as"].includes(name)) return "(?=(?:\\.[a-z0-9]+)?$)";
	return "(?=$|[\\s_.-])";
}

const MINOR_WORDS = new Set(["minor", "min", "moll"]);

/** The tempo that a file name or path speaks of. */
export function detectBpmFromText(text: string | null | undefined): BpmHint | null {
	for (const pattern of BPM_PATTERNS) {
		const bpm = Number(pattern.exec(text ?? "")?.[1]?.replace(",", "."));
		if (isWithin(bpm, PLAUSIBLE_BPM_RANGE)) {
			const confidence = isWithin(bpm, COMFORT_BPM_RANGE) ? "high" : "medium";
			return { bpm, source: "filename", confidence };
		}
	}
	return null;
}

/** The key that a file name or path speaks of. */
export function detectKeyFromText(text: string | null | undefined): KeyHint | null {
	const name = text ?? "";
	return camelotKey(name) ?? germanKey(name) ?? englishKey(name);
}

function camelotKey(text: string): KeyHint | null {
	const code = CAMELOT_PATTERNS.map((pattern) => pattern.exec(text)?.[1]).find(Boolean);
	const key = CAMELOT_MAP.get(code?.toLowerCase() ?? "");
	return key ? keyHint(key) : null;
}

function germanKey(text: string): KeyHint | null {
	for (const { pitch, pattern } of GERMAN_PATTERNS) {
		const match = pattern.exec(text);
		if (match) return match[1] ? keyHint(withMode(pitch, match[1])) : keyHint(pitch, "medium");
	}
	return null;
}

function englishKey(text: string): KeyHint | null {
	const minor = /(?:^|[\s_([-])([A-G][#♯b♭]?)m(?=$|[\s_.)\]-])/.exec(text)?.[1];
	if (minor) return keyHint(`${pitchForm(minor)}m`);
	const [, pitch, mode] =
		/(?:^|[\s_([-])([A-G][#♯b♭]?)\s*(major|minor|maj|min|dur|moll)(?=$|[\s_.)\]-])/i.exec(text) ?? [];
	if (pitch && mode) return keyHint(withMode(pitchForm(pitch), mode));
	const named = /(?<!\w)(?:key|tonart)\s*[:=]?\s*([A-G][#♯b♭]?)(?=$|[\s_.-])/i.exec(text)?.[1];
	if (named) return keyHint(pitchForm(named));
	const trailing = /[\s_-]([A-G][#♯b♭])(?:\.[a-z0-9]+)?$/.exec(text)?.[1];
	return trailing ? keyHint(pitchForm(trailing), "medium") : null;
}

function keyHint(key: string, confidence: KeyHint["confidence"] = "high"): KeyHint {
	return { key, source: "filename", confidence };
}

function withMode(pitch: string, modeWord: string): string {
	return `${pitch} ${MINOR_WORDS.has(modeWord.toLowerCase()) ? "minor" : "major"}`;
}

/** "f♯" is written "F#". */
function pitchForm(pitch: string): string {
	const accidental = pitch.slice(1).toLowerCase().replace("♯", "#").replace("♭", "b");
	return pitch.charAt(0).toUpperCase() + accidental;
}

function isWithin(value: number, { min, max }: { min: number; max: number }): boolean {
	return value >= min && value <= max;
}
