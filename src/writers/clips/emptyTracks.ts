import { type Message, tell } from "../../core/messages.ts";

/** A track that should have got clips and got none is not in the set, or has no place for them. */
export function tellOfEmptyTracks(clipsWritten: Readonly<Record<string, number>>): Message[] {
	return Object.entries(clipsWritten)
		.filter(([, count]) => count === 0)
		.map(([track]) => tell("track_missing", { track }));
}
