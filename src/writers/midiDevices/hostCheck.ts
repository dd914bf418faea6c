import { findMaxIdInUse, readNextPointeeId } from "../../live-set/ids.ts";
import { collectTagValueInts } from "../../live-set/tagBlocks.ts";
import { isWellFormed } from "../../live-set/wellFormed.ts";

/** Why Live would refuse a set that got tracks. `baselineDangling` is the number of such references before. */
export function validateDeviceTrackHost(
	xml: string,
	baselineDangling = 0,
): { ok: boolean; problems: string[] } {
	const dangling = countDanglingPointeeRefs(xml) - baselineDangling;
	const highestId = findMaxIdInUse(xml);
	const nextId = readNextPointeeId(xml) ?? null;
	const groupIds = new Set(collectTagValueInts(xml, "GroupTrack", "Id"));
	const orphans = collectTagValueInts(xml, "TrackGroupId").filter((id) => id !== -1 && !groupIds.has(id));
	const problems = isWellFormed(xml) ? [] : ["xml_not_well_formed"];
	if (dangling > 0) problems.push(`dangling_pointee_refs:+${dangling}`);
	if (nextId === null || nextId <= highestId) problems.push(`next_pointee_too_low:${nextId}<=${highestId}`);
	if (orphans.length > 0) problems.push(`orphan_track_group_refs:${orphans.length}`);
	return { ok: problems.length === 0, problems };
}

/** References to ids that no element has. */
export function countDanglingPointeeRefs(xml: string): number {
	const ids = new Set(Array.from(xml.matchAll(/\sId="(\d+)"/g), ([, id]) => Number(id)));
	const references = ["PointeeId", "LomId"].flatMap((element) => collectTagValueInts(xml, element));
	return references.filter((id) => id !== 0 && !ids.has(id)).length;
}
