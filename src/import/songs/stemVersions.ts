import { groupBy } from "../../core/groupBy.ts";
import { wordKind } from "../roles/stemVocabulary.ts";
import { withoutExtension } from "./songFolders.ts";

/** "Drums v2", "Home_v2_Drums", "Stems v2/Drums", "Drums (FINAL)" and "Drums (1)", but "New Piano" is a sound. */
const VERSION =
	/[\s_/\\(-]+(?:v\d+(?:\.\d+)?(?![\p{L}\p{N}])|(?:old|neu|new|final)\d*(?=[\s_().v\d-]*(?:$|[/\\]))|(?<=\()\d+(?=\)$))\)?/giu;
/** Two versions of a part differ less, two parts usually more. */
const SAME_LENGTH_SHARE = 0.97;
const { compare } = new Intl.Collator("en", { numeric: true });

interface StemFile {
	path: string;
	/** 0 where the file holds no sound that can be read; of compressed files, only the size is known. */
	durationSeconds?: number;
	fileSizeBytes?: number;
}

/** "Drums" beside "Drums v2" and "Bass" beside "Bass (1)", which would sound twice. */
export function findOldVersions<Stem extends StemFile>(stems: readonly Stem[]): Set<Stem> {
	const old = groupVersions(stems).flatMap((versions) => {
		const sorted = sortByAge(versions);
		return sorted.filter((stem, index) => sorted.slice(index + 1).some((newer) => areAsLong(stem, newer)));
	});
	return new Set(old);
}

/** The muted ones beside another that plays, and may have another tempo. */
export function findSilentVersions<Stem extends StemFile & { muted?: boolean }>(
	stems: readonly Stem[],
): Set<Stem> {
	const silent = groupVersions(stems).flatMap((versions) => {
		const played = versions.filter(({ muted }) => !muted);
		return versions.filter((stem) => stem.muted && played.some((other) => areAsLong(stem, other)));
	});
	return new Set(silent);
}

function groupVersions<Stem extends StemFile>(stems: readonly Stem[]): Stem[][] {
	const whole = stems.filter(({ durationSeconds }) => durationSeconds !== 0);
	const names = new Set(whole.map(nameOf));
	const partOf = (stem: Stem) => {
		const name = nameOf(stem);
		const part = name.replace(VERSION, "");
		// Browsers count copies from 1. "Gtr (2)" beside "Gtr" is the second guitar, and "Vox V2" the second verse.
		const [, word = ""] = /.*(?<!\p{L})(\p{L}+)[\s_-]+V\d/u.exec(name) ?? [];
		const isCounted = /(?:\(\d+\)|V\d+)$/.test(name) || wordKind(word.toLowerCase()) === "role";
		const isCopy = names.has(part) && names.has(name.replace(/\(\d+\)$/, "(1)"));
		return (isCounted && !isCopy ? name : part).toLowerCase();
	};
	return [...groupBy(whole, partOf).values()];
}

function nameOf({ path }: StemFile): string {
	return withoutExtension(path);
}

/** The newest last. What all have in common tells nothing, such as the folder "Show FINAL". */
function sortByAge<Stem extends StemFile>(versions: readonly Stem[]): Stem[] {
	const marksOf = (stem: Stem): string[] => nameOf(stem).toLowerCase().match(VERSION) ?? [];
	const [first = [], ...others] = versions.map(marksOf);
	const difference = first.findIndex((mark, index) => others.some((marks) => marks[index] !== mark));
	const ageOf = (stem: Stem) => {
		const marks = marksOf(stem).slice(difference < 0 ? first.length : difference);
		const version = marks.join(" ").replace(/[^a-z\d.]+/g, " ");
		const rank = version.includes("old") ? 0 : version.includes("final") ? 2 : 1;
		return `${rank}${version}`;
	};
	return versions.toSorted((a, b) => compare(ageOf(a), ageOf(b)));
}

function areAsLong(a: StemFile, b: StemFile): boolean {
	if (Boolean(a.durationSeconds) !== Boolean(b.durationSeconds)) return true;
	const lengths = [a, b].map((stem) => stem.durationSeconds || stem.fileSizeBytes || 0);
	return Math.min(...lengths) >= SAME_LENGTH_SHARE * Math.max(...lengths);
}
