import { findTagBlock, readAttrInt } from "../../live-set/tagBlocks.ts";
import { collectTopLevelTracks, type TrackEntry } from "../../live-set/tracks.ts";
import { speakerTargetId, volumeTargetId } from "../../writers/automationEnvelopes.ts";
import { findTrackByPath } from "../../writers/trackPaths.ts";

export function getMainTrackTempoAutomationTargetId(xml: string): number | null {
	return mainTrackTargetId(xml, "Tempo");
}

export function getMainTrackTimeSignatureAutomationTargetId(xml: string): number | null {
	return mainTrackTargetId(xml, "TimeSignature");
}

function mainTrackTargetId(xml: string, parameter: string): number | null {
	const mainTrack = findTagBlock(xml, "MainTrack")?.content ?? "";
	return readAttrInt(findTagBlock(mainTrack, parameter)?.content ?? "", "AutomationTarget", "Id") ?? null;
}

export function getTrackVolumeAutomationTargetId(xml: string, trackPath: string): number | null {
	return volumeTargetId(resolveTrackBlock(xml, trackPath)?.xml ?? "");
}

export function getTrackSpeakerOnAutomationTargetId(xml: string, trackPath: string): number | null {
	return speakerTargetId(resolveTrackBlock(xml, trackPath)?.xml ?? "");
}

export function resolveTrackBlock(xml: string, trackPath: string): TrackEntry | undefined {
	return findTrackByPath(collectTopLevelTracks(xml), trackPath);
}
