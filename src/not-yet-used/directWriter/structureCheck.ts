import { type SanitizerOptions, sanitizeExternalDevices } from "../../live-set/alsExternalDeviceSanitizer.ts";
import { POINTEE_NAME } from "../../live-set/alsIdRemap.ts";
import { setText } from "../../live-set/openSets.ts";
import { isGzip, packAlsXml, unpackAlsXml } from "../../live-set/setFile.ts";
import { collectTagValueInts, readAttrInt } from "../../live-set/tagBlocks.ts";
import { parseTrackId, plainName, readTrackGroupId } from "../../live-set/tracks.ts";
import { readAudioClips } from "../../writers/clips/trackClips.ts";
import { inspectAlsFile } from "./setInspection.ts";

interface RepeatedId {
	id: number;
	count: number;
}

/** Everything for which Live would refuse a set; `ok` when there is nothing. */
export type AlsStructureValidation = ReturnType<typeof validateAlsXmlStructure>;

export function validateAlsXmlStructure(xml: string) {
	const tracks = setText(xml).tracks.map(({ type, xml, ...track }) => ({
		type,
		xml,
		name: plainName(track),
		id: parseTrackId(xml, type) ?? -1,
		groupId: readTrackGroupId(xml) ?? -1,
	}));
	const groupIds = new Set(tracks.filter(({ type }) => type === "GroupTrack").map(({ id }) => id));
	const firstReturn = tracks.findIndex(({ type }) => type === "ReturnTrack");
	const duplicateListIds = findRepeated(collectTagValueInts(xml, "ListId"));
	const duplicatePointeeIds = findRepeated(collectPointeeIds(xml));
	const duplicateTopLevelTrackIds = findRepeated(tracks.map(({ id }) => id));
	// Each track counts its clips on its own, as Live does.
	const duplicateClipIds = tracks.flatMap((track) => {
		const clips = readAudioClips(track).map((clip) => readAttrInt(clip.xml, "AudioClip", "Id") ?? -1);
		return findRepeated(clips).map((repeated) => ({ ...repeated, trackName: track.name }));
	});
	const invalidTrackOrder = tracks
		.filter(({ type }, index) => type !== "ReturnTrack" && firstReturn !== -1 && index > firstReturn)
		.map(({ name, type }) => {
			return { trackName: name, trackType: type, reason: "normal_track_after_return_track" };
		});
	const invalidGroupParents = tracks
		.filter(({ groupId }) => groupId >= 0 && !groupIds.has(groupId))
		.map(({ type, name, groupId }) => ({ trackType: type, trackName: name, trackGroupId: groupId }));
	const faults = [
		duplicateListIds,
		duplicatePointeeIds,
		duplicateTopLevelTrackIds,
		duplicateClipIds,
		invalidTrackOrder,
		invalidGroupParents,
	];
	return {
		ok: faults.every((list) => list.length === 0),
		duplicateListIds,
		duplicatePointeeIds,
		duplicateClipIds,
		topLevelTrackIds: tracks.map(({ type, id, name }) => ({ type, id, name })),
		duplicateTopLevelTrackIds,
		trackOrderValidationStatus: invalidTrackOrder.length > 0 ? "failed" : "ok",
		invalidTrackOrder,
		trackOrder: tracks.map(({ type, name }) => `${type}: ${name || "-"}`),
		groupParentValidationStatus: invalidGroupParents.length > 0 ? "failed" : "ok",
		invalidGroupParents,
	};
}

/** The ids of all that a `PointeeId` can name. Live refuses a set in which two are the same. */
function collectPointeeIds(xml: string): number[] {
	const pointees = xml.matchAll(new RegExp(`<${POINTEE_NAME} Id="(\\d+)"`, "g"));
	return Array.from(pointees, ([, id]) => Number(id));
}

/** Numbers that occur more than once, each kind of id on its own. */
export function findDuplicateIds(xml: string): { kind: string; value: number; count: number }[] {
	const idAttributes = Array.from(xml.matchAll(/\bId="(-?\d+)"/g), ([, id]) => Number(id));
	const elements = ["LomId", "PointeeId", "ListId"].map((kind) => ({
		kind,
		ids: collectTagValueInts(xml, kind),
	}));
	return [{ kind: "Id", ids: idAttributes }, ...elements].flatMap(({ kind, ids }) =>
		findRepeated(ids).map(({ id: value, count }) => ({ kind, value, count })),
	);
}

function findRepeated(ids: readonly number[]): RepeatedId[] {
	const counts = new Map<number, number>();
	for (const id of ids) counts.set(id, (counts.get(id) ?? 0) + 1);
	return Array.from(counts, ([id, count]) => ({ id, count })).filter(({ count }) => count > 1);
}

/** Whether the file that was written can be read again. */
export function validateWrittenAls(path: string): { ok: boolean; reason: string } {
	try {
		const ok = inspectAlsFile(path).status === "ok";
		return { ok, reason: ok ? "ok" : "inspect_failed" };
	} catch {
		return { ok: false, reason: "validation_exception" };
	}
}

/** Removes foreign devices from the bytes of a set file, which stay packed or plain. */
export function sanitizeAlsBytes(data: Uint8Array, options?: SanitizerOptions) {
	const { xml, removedDevices, stats } = sanitizeExternalDevices(unpackAlsXml(data), options);
	return { bytes: isGzip(data) ? packAlsXml(xml) : new TextEncoder().encode(xml), removedDevices, stats };
}
