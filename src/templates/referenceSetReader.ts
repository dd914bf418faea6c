import { existsSync } from "node:fs";
import { GOLD_PLAYBACK_PROFILE_ID } from "../live-set/goldPlaybackProfile.ts";
import { readAlsXml } from "../live-set/setFile.ts";
import { countTag } from "../live-set/tagBlocks.ts";
import {
	collectTopLevelTracks,
	parseTrackId,
	readTrackGroupId,
	type TrackEntry,
	type TrackType,
} from "../live-set/tracks.ts";
import { listSetLocators } from "./setLocators.ts";

/** What a build could take from a set that already holds the whole layout of a show. */
export interface ReferenceProfile {
	status: "ok" | "failed";
	sourceAlsPath: string | null;
	message?: string;
	trackCount: number;
	groups: ReferenceTrack[];
	tracks: ReferenceTrack[];
	/** Times in beats; null when the set has no number there. */
	locators: { name: string | null; time: number | null }[];
	referenceStructureName: typeof GOLD_PLAYBACK_PROFILE_ID;
	supportedForBuild: {
		trackStructure: boolean;
		groupStructure: boolean;
		clipStructure: "planned";
		automation: "planned";
	};
}

export interface ReferenceTrack {
	order: number;
	type: TrackType;
	name: string | null;
	id: number | null;
	/** The id of the group track that holds it; -1 outside every group. */
	trackGroupId: number;
	parentGroupId: number;
	audioClipCount: number;
	midiClipCount: number;
}

/** Reads a reference set. Throws when the file is there but cannot be read. */
export function analyzePlaybackReferenceAls(sourceAlsPath: string | null): ReferenceProfile {
	const setText = sourceAlsPath && existsSync(sourceAlsPath) ? readAlsXml(sourceAlsPath) : null;
	const tracks = collectTopLevelTracks(setText ?? "").map(referenceTrack);
	const groups = tracks.filter(({ type }) => type === "GroupTrack");
	return {
		status: setText === null ? "failed" : "ok",
		sourceAlsPath,
		...(setText === null && { message: "Reference ALS not found." }),
		trackCount: tracks.length,
		groups,
		tracks,
		locators: listSetLocators(setText ?? "").map(({ name = null, time = "0" }) => ({
			name,
			time: Number.isNaN(Number(time)) ? null : Number(time),
		})),
		referenceStructureName: GOLD_PLAYBACK_PROFILE_ID,
		supportedForBuild: {
			trackStructure: setText !== null,
			groupStructure: groups.length > 0,
			clipStructure: "planned",
			automation: "planned",
		},
	};
}

function referenceTrack({ type, name, xml }: TrackEntry, index: number): ReferenceTrack {
	const groupId = readTrackGroupId(xml) ?? -1;
	return {
		order: index + 1,
		type,
		name: name ?? null,
		id: parseTrackId(xml, type) ?? null,
		trackGroupId: groupId,
		parentGroupId: groupId,
		audioClipCount: countTag(xml, "AudioClip"),
		midiClipCount: countTag(xml, "MidiClip"),
	};
}
