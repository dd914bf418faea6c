import { lanePriorityTier } from "../../analysis/stems/lanePriority.ts";
import { ROLE_LANES } from "../../analysis/stems/stemRoles.ts";
import { groupBy } from "../../core/groupBy.ts";
import { type Message, tell } from "../../core/messages.ts";
import { explainMissingLane, needsLane } from "../missingStem.ts";
import { roleInShow } from "./roleInShow.ts";
import type { SetlistSong, SetlistStem } from "./setlistSong.ts";
import { isPlayableStem, spareStems } from "./songMix.ts";

/** Which stems of a song an export will leave out of the set, and why. */
export function findStemsLeftOut(song: SetlistSong): Message[] {
	const about = ({ fileName: file }: SetlistStem) => ({ song: song.name, file });
	const spare = spareStems(song);
	const stems = song.stems.filter(isPlayableStem).flatMap((stem) => {
		const role = roleInShow(stem, song);
		const muted = Boolean(stem.muted);
		const rank = lanePriorityTier({ ...stem, role, muted, isSpare: spare.has(stem) });
		return needsLane({ ...stem, role }) ? [{ stem, rank, group: ROLE_LANES.get(role) }] : [];
	});
	const withoutLane = Array.from(groupBy(stems, ({ group }) => group)).flatMap(([group, sameGroup]) =>
		sameGroup.toSorted((a, b) => a.rank - b.rank).slice(group?.lanes.length ?? 0),
	);
	return [
		...song.stems
			.filter((stem) => !isPlayableStem(stem))
			.map((stem) => tell("stem_format_unsupported", about(stem))),
		...song.stems
			.filter((stem) => isPlayableStem(stem) && stem.durationSeconds === 0)
			.map((stem) => tell("source_unreadable", about(stem))),
		...withoutLane
			.filter(({ stem }) => !spare.has(stem))
			.map(({ stem, group }) => explainMissingLane(about(stem), group)),
	];
}
