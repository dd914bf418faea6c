import type { TextEdit } from "./textEdits.ts";

/** Gives a new id on every call. */
export type IdSource = () => number;

/** One allocator serves all writers of a pass over a set, so that no two new elements share an id. */
export interface IdAllocator extends IdSource {
	/** The next id, without taking it. */
	peekNext(): number;
	/** The last id given; before the first call the highest of the set. */
	peekMax(): number;
}

/** Attributes and elements that hold ids, in the order in which a copied block gets its new ones. */
const ID_KINDS = ["Id", "LomId", "PointeeId", "ListId", "NoteId"];

export type IdAttribute = "Id" | "Value" | "NoteId";

/** An attribute with an id; looking back over the attributes before it gives the element's name. */
const ID_IN_TAG =
	/\b(Id|NoteId|(?<=<(?:Lom|Pointee|List)?Id )Value)="(-?\d+)"(?<=<([\w.:-]+)(?:\s+[\w.:-]+=(?:"[^"]*"|'[^']*'))*)/g;

/** Their `Id` is no identity: it says which return track or which scene they belong to. */
const NUMBERED_BY_PLACE = new Set(["TrackSendHolder", "ClipSlot", "GroupTrackSlot"]);

/** `lowest` is for sets whose `NextPointeeId` is well above their ids. */
export function createIdAllocator(xml: string, lowest = 1): IdAllocator {
	let next = Math.max(findMaxIdInUse(xml) + 1, lowest);
	const allocate = () => {
		next += 1;
		return next - 1;
	};
	return Object.assign(allocate, { peekNext: () => next, peekMax: () => next - 1 });
}

/** The highest id of the set, 0 without any; the ids of notes count only within their clip. */
export function findMaxIdInUse(xml: string): number {
	let highest = 0;
	const idInUse = /Id(?:(?<=\bId)|(?<=<(?:Lom|Pointee|List)?Id) Value)="(\d+)"/g;
	for (let match = idInUse.exec(xml); match; match = idInUse.exec(xml)) {
		highest = Math.max(highest, Number(match[1]));
	}
	return highest;
}

const NEXT_POINTEE_ID = /<NextPointeeId\s+Value="(-?\d+)"\s*(\/?)>/;

export function readNextPointeeId(xml: string): number | undefined {
	const value = NEXT_POINTEE_ID.exec(xml)?.[1];
	return value === undefined ? undefined : Number(value);
}

/** Live refuses a set whose `NextPointeeId` is not above all its ids. */
export function nextPointeeIdEdits(xml: string, value: number): TextEdit[] {
	const old = NEXT_POINTEE_ID.exec(xml);
	if (!old) return [];
	const text = `<NextPointeeId Value="${Math.max(value || 1, 1)}"${old[2] && " /"}>`;
	return [{ start: old.index, end: old.index + old[0].length, text }];
}

/**
 * Replaces every number of a block that can be an id by what `renew` returns: the `Id` and `NoteId` of any
 * element, and the `Value` of those that hold one. Values that are no whole numbers stay.
 */
export function replaceIds(
	block: string,
	renew: (id: number, element: string, attribute: IdAttribute) => number,
): string {
	return block.replace(ID_IN_TAG, (same: string, attribute: IdAttribute, id: string, element: string) => {
		if (attribute === "Id" && NUMBERED_BY_PLACE.has(element)) return same;
		return `${attribute}="${renew(Number(id), element, attribute)}"`;
	});
}

/**
 * New ids for all ids of a block, in one map whatever they belong to, so that pointers follow their
 * targets. 0 points to nothing and stays.
 */
export function collectIdRemapForBlock(block: string, allocate: IdSource): Map<number, number> {
	const found: { id: number; turn: number }[] = [];
	replaceIds(block, (id, element, attribute) => {
		found.push({ id, turn: ID_KINDS.indexOf(attribute === "Value" ? element : attribute) });
		return id;
	});
	const newIds = new Map<number, number>();
	for (const { id } of found.sort((a, b) => a.turn - b.turn)) {
		if (id !== 0 && !newIds.has(id)) newIds.set(id, allocate());
	}
	return newIds;
}

export function rewriteIdsWithMap(block: string, newIds: ReadonlyMap<number, number>): string {
	return replaceIds(block, (id) => (id === 0 ? id : (newIds.get(id) ?? id)));
}

/** A copied block with ids of its own. */
export function renewIds(block: string, allocate: IdSource): string {
	return rewriteIdsWithMap(block, collectIdRemapForBlock(block, allocate));
}
