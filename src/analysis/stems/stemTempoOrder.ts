import { ROLE_LANES } from "./stemRoles.ts";

/** Stems that lead the band and say nothing about the music. */
export const REFERENCE_ROLES: readonly string[] = Array.from(ROLE_LANES).flatMap(([role, { holds }]) =>
	holds === "references" ? [role] : [],
);

const REFERENCE_PRIORITY = 9;
const OTHER_PRIORITY = 3;

/** Which stem carries the tempo best: the one with the lowest number. */
const PRIORITY_BY_WORD: readonly (readonly [string, number])[] = [
	...REFERENCE_ROLES.map((word) => [word, REFERENCE_PRIORITY] as const),
	["drum", 0],
	["master", 1],
	["full_mix", 1],
	["instrumental", 1],
	["bass", 2],
];

export function tempoStemPriority(role: string | null | undefined): number {
	const text = (role ?? "").toLowerCase();
	return PRIORITY_BY_WORD.find(([word]) => text.includes(word))?.[1] ?? OTHER_PRIORITY;
}

export function isReferenceRole(role: string | null | undefined): boolean {
	return tempoStemPriority(role) === REFERENCE_PRIORITY;
}

/** The stem that the engine should hear first comes first. */
export function orderStemsByTempoRelevance<Stem extends { role?: string | null }>(
	stems: readonly Stem[],
): Stem[] {
	return stems.toSorted((a, b) => tempoStemPriority(a.role) - tempoStemPriority(b.role));
}
