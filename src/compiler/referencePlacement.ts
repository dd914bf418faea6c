/*
 * Looks through a reference set for material that can be cloned: an audio clip from each track on
 * a fixed list of names, and one locator. Tracks come already parsed from the open set, while the
 * locator is searched for in the whole text. A missing track or clip is recorded as not found, but
 * a missing locator is replaced by a bundled one, so that part of the result has no "not found"
 * shape. Nothing in the set is changed.
 */
import type { SetText } from "../live-set/openSets.ts";
import { findTagBlock, readAttrValue } from "../live-set/tagBlocks.ts";
import { findTrackByName, parseTrackId, readTrackGroupId, type TrackEntry } from "../live-set/tracks.ts";
import { findLocatorList } from "./arrangementLocators.ts";
import { readFallbackLocatorDonor } from "./clips/clipDonors.ts";

/** Where the reference set keeps its clips and locators, and what can be cloned there. For support. */
export interface ReferenceVisiblePlacement {
	audioDonors: AudioDonorPlace[];
	locator: LocatorPlace;
}

/**
 * The short shape means that the track itself is missing. A track without a clip gives the long
 * shape, also with `donorAudioClipFound: false`, so that flag alone does not tell the two apart.
 */
type AudioDonorPlace =
	| { donorAudioClipFound: false }
	| {
			targetTrackName: string;
			targetTrackType: "AudioTrack";
			targetTrackId: number | null;
			parentGroupName: string | null;
			parentGroupId: number | null;
			arrangementContainerPath: "AudioTrack/Sample/ArrangerAutomation/Events/AudioClip";
			donorAudioClipFound: boolean;
			donorAudioClipId: string | null;
			donorAudioClipName: string | null;
			donorAudioClipXmlPreview: string | null;
			donorAudioClipXml: string | null;
	  };

interface LocatorPlace {
	locatorContainerFound: true;
	locatorContainerPath: "LiveSet/Locators/Locators/Locator" | "LiveSet/Locators/Locator" | "LiveSet/Locators";
	donorLocatorFound: true;
	donorLocatorSource: "reference" | "fallback_bundled_locator_template";
	donorLocatorXml: string;
	donorLocatorXmlPreview: string;
}

/**
 * Matched by name, and the results keep this order. A set that lacks one of these tracks still
 * gets an entry for it.
 */
const INSPECTED_TRACKS = ["CLICK", "Guide +GUIDE", "Inst 1", "BV 1"];

export function inspectReferenceVisiblePlacement({ xml, tracks }: SetText): ReferenceVisiblePlacement {
	return {
		audioDonors: INSPECTED_TRACKS.map((name) => inspectAudioTrack(tracks, name)),
		locator: inspectLocators(xml),
	};
}

function inspectAudioTrack(tracks: readonly TrackEntry[], name: string): AudioDonorPlace {
	const track = findTrackByName(tracks, name, "AudioTrack");
	if (!track) return { donorAudioClipFound: false };
	const groupId = readTrackGroupId(track.xml);
	// A track that carries group id -1 gives `parentGroupId` -1 with a null `parentGroupName`, as
	// long as no group has that id.
	const group = tracks.find(({ type, xml }) => type === "GroupTrack" && parseTrackId(xml, type) === groupId);
	// Undefined when the track holds no clip. The clip fields below then become null, while those
	// about the track and its group stay filled.
	const clip = findTagBlock(track.xml, "AudioClip")?.content;
	return {
		targetTrackName: name,
		targetTrackType: "AudioTrack",
		targetTrackId: parseTrackId(track.xml) ?? null,
		parentGroupName: group?.name ?? null,
		parentGroupId: groupId ?? null,
		arrangementContainerPath: "AudioTrack/Sample/ArrangerAutomation/Events/AudioClip",
		donorAudioClipFound: clip !== undefined,
		donorAudioClipId: readAttrValue(clip ?? "", "AudioClip", "Id") ?? null,
		donorAudioClipName: readAttrValue(clip ?? "", "Name") ?? null,
		donorAudioClipXmlPreview: clip?.slice(0, 280) ?? null,
		donorAudioClipXml: clip ?? null,
	};
}

function inspectLocators(xml: string): LocatorPlace {
	const locators = findLocatorList(xml);
	// A set without a locator list is searched as empty text, which holds no locator, so both
	// cases end at the fallback on the next line.
	const ownLocator = findTagBlock(locators?.content ?? "", "Locator")?.content;
	const donorLocatorXml = ownLocator ?? readFallbackLocatorDonor();
	return {
		locatorContainerFound: true,
		locatorContainerPath: locators?.locatorPath ?? "LiveSet/Locators",
		donorLocatorFound: true,
		donorLocatorSource: ownLocator ? "reference" : "fallback_bundled_locator_template",
		donorLocatorXml,
		donorLocatorXmlPreview: donorLocatorXml.slice(0, 220),
	};
}
