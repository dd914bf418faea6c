import { type ShowTrack, showTracks } from "./showTracks.ts";

/** The layout of the reference set, the only one that a build accepts. */
export const GOLD_PLAYBACK_PROFILE_ID = "TIRMO_QX_PRE08_GOLD";

/** The layout, as the steps that make it from an empty set. */
export interface GoldPlaybackProfile {
	id: string;
	referenceStructureName: string;
	operations: TrackOperation[];
}

export interface TrackOperation {
	type: `create_${ShowTrack["kind"]}_track`;
	name: string;
	/** The group that the track stands in. */
	parent: string | null;
}

/** For clicks and guides that songs bring along; a set of this layout can do without. */
const OPTIONAL_TRACKS = ["Click Audio", "Guide Audio"];

export function getGoldPlaybackProfile(): GoldPlaybackProfile {
	return {
		id: GOLD_PLAYBACK_PROFILE_ID,
		referenceStructureName: GOLD_PLAYBACK_PROFILE_ID,
		operations: createTracks(showTracks, null),
	};
}

/** How many tracks a set of this layout has at least. */
export function countProfileTracks(kind: ShowTrack["kind"]): number {
	return createTracks(showTracks, null).filter(({ type }) => type === `create_${kind}_track`).length;
}

function createTracks(tracks: readonly ShowTrack[], parent: string | null): TrackOperation[] {
	return tracks
		.filter(({ name }) => !OPTIONAL_TRACKS.includes(name))
		.flatMap(({ kind, name, members }) => [
			{ type: `create_${kind}_track` as const, name, parent },
			...createTracks(members, name),
		]);
}
