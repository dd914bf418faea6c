import { type LaneGroup, ROLE_LANES, TIMECODE_GROUP } from "../analysis/stems/stemRoles.ts";
import { type Message, tell } from "../core/messages.ts";

/** Where a song's own timecode is muted, the generated one plays in its place. */
export function needsLane({ role, muted = false }: { role: string; muted?: boolean }): boolean {
	return !muted || ROLE_LANES.get(role)?.name !== TIMECODE_GROUP;
}

/** Why a stem that the set could play gets no lane in it. Without a group, its role has none. */
export function explainMissingLane(about: { song: string; file: string }, group?: LaneGroup): Message {
	return group
		? tell("stem_without_lane", { ...about, group: group.name })
		: tell("stem_role_unknown", about);
}
