import type { KnownSong } from "../../core/project/projectModel.ts";
import { normalizeText } from "../../core/text.ts";
import { wordList } from "../roles/stemTaxonomy.ts";

export interface KnownSongEntry extends Required<KnownSong> {
	normalizedTitle: string;
	normalizedAliases: string[];
}

export interface KnownSongMatch {
	song: KnownSongEntry;
	confidence: "exact" | "alias" | "fuzzy";
	aliasUsed: string;
	score: number;
}

/** Words at the end of a name that say which stem it is; the first that fits is cut. */
const ROLE_TAILS = wordList(
	`lead, lead vox, lead vocal, main vocal, main vox, vox, vocal main, backing, backings, bgv, bv, adlibs, ad lib,
	instrumental, inst, synth, keys, guitar, piano, pad, string, strings, drum, drums, kick, bass, 808, sub, fx,
	boomfx, explosion, vocal chops, riser, impact, click, cue, ltc, timecode, guide, loopguide, sections, cc`,
);

export function normalizeSongName(name: string): string {
	return normalizeText(name)
		.replace(/[._-]+/g, " ")
		.replace(/\b([uoa])e\b/g, "$1")
		.replace(/\s+/g, " ")
		.trim();
}

export function createKnownSongsIndex(knownSongs: readonly KnownSong[] = []): KnownSongEntry[] {
	return knownSongs
		.filter(({ title }) => title.trim() !== "")
		.map((song, index) => ({
			id: song.id ?? `known_${index + 1}`,
			title: song.title.trim(),
			aliases: song.aliases ?? [],
			order: song.order ?? null,
			artist: song.artist ?? null,
			notes: song.notes ?? null,
			normalizedTitle: normalizeSongName(song.title),
			normalizedAliases: (song.aliases ?? []).map(normalizeSongName).filter(Boolean),
		}));
}

/** The known song that a file name speaks of. */
export function matchKnownSong(
	filenameOrParsedName: string,
	knownSongsIndex: readonly KnownSongEntry[],
): KnownSongMatch | null {
	if (knownSongsIndex.length === 0) return null;
	const name = normalizeSongName(filenameOrParsedName);
	const names = [name, stripRoleTail(name)];
	return rankKnownSongMatches(knownSongsIndex.flatMap((song) => matchSong(names, song) ?? []))[0] ?? null;
}

function stripRoleTail(name: string): string {
	const tail = ROLE_TAILS.find((words) => name.endsWith(` ${words}`));
	return tail ? name.slice(0, -tail.length).trim() : name;
}

function matchSong(names: readonly string[], song: KnownSongEntry): KnownSongMatch | null {
	const { title, normalizedTitle, normalizedAliases } = song;
	const holds = (text: string) => names.some((name) => name.includes(text));
	if (!normalizedTitle) return null;
	if (names.includes(normalizedTitle)) return { song, confidence: "exact", aliasUsed: title, score: 300 };
	if (normalizedAliases.some((alias) => names.includes(alias))) {
		return { song, confidence: "alias", aliasUsed: names[0] ?? "", score: 280 };
	}
	if (holds(normalizedTitle)) {
		return { song, confidence: "fuzzy", aliasUsed: title, score: 220 + normalizedTitle.length };
	}
	const alias = normalizedAliases.find(holds);
	return alias ? { song, confidence: "fuzzy", aliasUsed: alias, score: 200 + alias.length } : null;
}

export function rankKnownSongMatches(candidates: readonly KnownSongMatch[]): KnownSongMatch[] {
	return [...candidates].sort((a, b) => b.score - a.score);
}
