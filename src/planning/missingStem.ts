import type { LaneGroup } from "../analysis/stems/roleLanes.ts";
import { type Message, tell } from "../core/messages.ts";

/** Why a stem that the set could play gets no lane in it. Without a group, its role has none. */
export function explainMissingLane(about: { song: string; file: string }, group?: LaneGroup): Message {
	return group
		? tell("stem_without_lane", { ...about, group: group.name })
		: tell("stem_role_unknown", about);
}
