import { type IdSource, replaceIds } from "./ids.ts";

/** Their `Id` counts things inside one clip or path. */
const CLIP_INTERNAL_INDEX_TAGS = new Set(["RemoteableTimeSignature", "RelativePathElement", "KeyTrack"]);

const REMAP_VALUE_TAGS = new Set(["LomId", "PointeeId", "ListId"]);

/** A 0 in them points to nothing. */
const SENTINEL_VALUE_TAGS = new Set(["LomId", "PointeeId"]);

/** What a `PointeeId` can name. */
export const POINTEE_NAME = "(?:AutomationTarget|\\w*ModulationTarget|Pointee|ControllerTargets\\.\\d+)";
const POINTEE = new RegExp(`^${POINTEE_NAME}$`);

/**
 * Gives a donor's block fresh ids of the set that it goes into. Equal numbers stay equal only within one
 * kind of element: a clip and a warp marker may both have been number 3.
 */
export function remapIdsInBlock(block: string, allocate: IdSource): string {
	const pointees = new Map<number, string>();
	replaceIds(block, (id, element, attribute) => {
		if (attribute === "Id" && POINTEE.test(element)) pointees.set(id, element);
		return id;
	});

	const newIds = new Map<string, number>();
	const renew = (kind: string, id: number) => {
		const key = `${kind} ${id}`;
		const newId = newIds.get(key) ?? allocate();
		newIds.set(key, newId);
		return newId;
	};
	const remapped = replaceIds(block, (id, element, attribute) => {
		if (attribute === "NoteId") return id === 0 ? id : renew("NoteId", id);
		if (attribute === "Id") return CLIP_INTERNAL_INDEX_TAGS.has(element) ? id : renew(element, id);
		if (!REMAP_VALUE_TAGS.has(element) || (id === 0 && SENTINEL_VALUE_TAGS.has(element))) return id;
		const target = element === "PointeeId" ? pointees.get(id) : undefined;
		return renew(target ?? `${element} Value`, id);
	});
	return remapped.replace(/(?<=\S)\/>/g, " />");
}
