import { countTag, findTagBlock } from "../../live-set/tagBlocks.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import { collectTopLevelTracks, findLiveSetMainTracksBlock, findTrackByName } from "../../live-set/tracks.ts";
import { envelopeEdits } from "../../writers/automationEnvelopes.ts";
import { findTrackByPath } from "../../writers/trackPaths.ts";
import { resolveTrackBlock } from "./automationTargets.ts";
import type { SkipRecord, XmlWriteResult } from "./writeResult.ts";

// Waits for a tool that changes one thing in a set: the export joins all its edits.

/** Gives the first element of this name its envelopes, in place of those of the same parameters. */
export function appendAutomationEnvelopes(
	xml: string,
	parent: string,
	envelopes: readonly string[],
): XmlWriteResult {
	if (!xml) return { xml, written: 0, skipped: [{ reason: "host_xml_invalid" }] };
	if (envelopes.length === 0) return { xml, written: 0, skipped: [] };
	const element = findTagBlock(xml, parent);
	const edits = element ? envelopeEdits(element.content, envelopes, element.start) : [];
	if (edits.length === 0) {
		return { xml, written: 0, skipped: [{ reason: "envelopes_container_missing", parent }] };
	}
	return { xml: applyEdits(xml, edits), written: envelopes.length, skipped: [] };
}

export function appendMainTrackAutomation(xml: string, envelopes: readonly string[]): XmlWriteResult {
	return appendAutomationEnvelopes(xml, "MainTrack", envelopes);
}

/** The same for a track by its path. */
export function appendTrackAutomation(
	xml: string,
	trackPath: string,
	envelopes: readonly string[],
): XmlWriteResult {
	const { xml: changed, inserted } = insertTrackAutomationEnvelopes(xml, trackPath, envelopes);
	const failed = envelopes.length > 0 && inserted === 0;
	return { xml: changed, written: inserted, skipped: failed ? [whyNotWritten(xml, trackPath)] : [] };
}

export function insertTrackAutomationEnvelopes(
	xml: string,
	trackPath: string,
	envelopes: readonly string[],
): { xml: string; inserted: number } {
	const track = resolveTrackBlock(xml, trackPath);
	const edits = track && envelopes.length > 0 ? envelopeEdits(track.xml, envelopes, track.start) : [];
	return { xml: applyEdits(xml, edits), inserted: edits.length > 0 ? envelopes.length : 0 };
}

function whyNotWritten(xml: string, trackPath: string): SkipRecord {
	if (!findTagBlock(xml, "LiveSet")) return { reason: "live_set_missing" };
	if (!findLiveSetMainTracksBlock(xml)) return { reason: "tracks_block_missing" };
	const tracks = collectTopLevelTracks(xml);
	const track = findTrackByPath(tracks, trackPath);
	if (track) {
		const hasContainer = countTag(track.xml, "AutomationEnvelopes") > 0;
		return { reason: hasContainer ? "envelopes_inner_missing" : "envelopes_container_missing", trackPath };
	}
	const [groupName = "", child] = trackPath.split("/").map((part) => part.trim());
	const lacksGroup = child && !findTrackByName(tracks, groupName, "GroupTrack");
	return lacksGroup ? { reason: "group_not_found", groupName } : { reason: "track_not_found", trackPath };
}
