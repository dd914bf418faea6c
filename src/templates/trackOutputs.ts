import type { RoutingTechnicalTrack, TemplateRoutingConfig } from "../core/project/templateRoutingRecords.ts";
import { showTracks, soundcheck, stemGroups } from "../live-set/showTracks.ts";

const ROLES_WITH_OUTPUT: readonly string[] = ["click", "cue", "ltc_main"];

/** The tracks beside the buses for which the user chooses an output. */
export function tracksWithOutput({ technicalTracks }: TemplateRoutingConfig): RoutingTechnicalTrack[] {
	return technicalTracks.filter(({ enabled, role }) => enabled && ROLES_WITH_OUTPUT.includes(role));
}

/** The output of every track that follows the user's choice, by the track's name or its path. */
export function chosenOutputs(config: TemplateRoutingConfig | null): Map<string, string> {
	if (!config) return new Map();
	const chosen = [...config.busTracks, ...tracksWithOutput(config)];
	return new Map(chosen.flatMap((track) => [...withMembers(track), ...inSoundcheck(track)]));
}

type TrackWithOutput = Pick<RoutingTechnicalTrack, "name" | "output">;

function withMembers({ name, output }: TrackWithOutput): [track: string, output: string][] {
	const group = Object.values(stemGroups).find((group) => group.name === name);
	const members = group?.members.filter((member) => member.output !== "Group") ?? [];
	return [name, ...members.map((member) => member.name)].map((track) => [track, output]);
}

/** Left and right are checked apart. Other tracks have the names of these, so they stand with their group. */
function inSoundcheck({ name, output }: TrackWithOutput): [path: string, output: string][] {
	const lines = showTracks.find((track) => track.name === name)?.output.split("/") ?? [];
	const chosenLines = lines.length > 1 ? output.split("/") : [];
	return soundcheck.members
		.filter((member) => lines.includes(member.output))
		.map((member) => [
			`${soundcheck.name}/${member.name}`,
			chosenLines[lines.indexOf(member.output)] ?? output,
		]);
}
