import { wordKind } from "../roles/stemVocabulary.ts";
import { withoutExtension } from "./songFolders.ts";

const AGE = "(?:old|neu|new|final|kopie|copy)";
/**
 * "Drums v2", "Home_v2_Drums", "Stems v2/Drums", "Drums (FINAL)", "Drums FINAL 2", "Drums - Kopie" and "Drums (1)", but
 * "New Piano" is a sound.
 */
const MARKS = [
	"v\\d+(?:\\.\\d+)?(?![\\p{L}\\p{N}])",
	`${AGE}(?:[\\s_-]?\\d+)?(?=(?:[\\s_().v\\d-]|${AGE})*(?:$|[/\\\\]))`,
	"(?<=\\()\\d+(?=\\)$)",
];
const VERSION = new RegExp(`[\\s_/\\\\(-]+(?:${MARKS.join("|")})\\)?`, "giu");
const { compare } = new Intl.Collator("en", { numeric: true });

/** Where files lie and what they are called, without the marks of their versions. */
export function readParts(paths: readonly string[]): string[] {
	const names = paths.map(withoutExtension);
	return names.map((name) => {
		const part = name.replace(VERSION, "");
		// Browsers count copies from 1. "Gtr (2)" beside "Gtr" is the second guitar, and "Vox V2" the second verse.
		const [, word = ""] = /(?<=(?<!\p{L})(\p{L}+)[\s_-]+)V\d(?!.*V\d)/u.exec(name) ?? [];
		const isCounted = /(?:\(\d+\)|V\d+)$/.test(name) || wordKind(word.toLowerCase()) === "role";
		const isCopy = names.includes(part) && names.includes(name.replace(/\(\d+\)$/, "(1)"));
		return (isCounted && !isCopy ? name : part).toLowerCase();
	});
}

/** Below 0 if the first is older. What both have in common tells nothing, such as the folder "Show FINAL". */
export function compareAge(path: string, otherPath: string): number {
	const [marks = [], otherMarks = []] = [path, otherPath].map((file): string[] => {
		return withoutExtension(file).toLowerCase().match(VERSION) ?? [];
	});
	const difference = marks.findIndex((mark, index) => mark !== otherMarks[index]);
	const ageOf = (all: readonly string[]) => {
		const different = all.slice(difference < 0 ? marks.length : difference);
		const version = different.join(" ").replace(/[^a-z\d.]+/g, " ");
		const rank = version.includes("old") ? 0 : version.includes("final") ? 2 : 1;
		return `${rank}${version}`;
	};
	return compare(ageOf(marks), ageOf(otherMarks));
}
