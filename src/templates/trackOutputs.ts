import type { RoutingTechnicalTrack, TemplateRoutingConfig } from "../core/project/templateRoutingRecords.ts";
import { stemGroups } from "../live-set/showTracks.ts";

const ROLES_WITH_OUTPUT: readonly string[] = ["click", "cue", "ltc_main"];

/** The tracks beside the buses for which the user chooses an output. */
export function tracksWithOutput({ technicalTracks }: TemplateRoutingConfig): RoutingTechnicalTrack[] {
	return technicalTracks.filter(({ enabled, role }) => enabled && ROLES_WITH_OUTPUT.includes(role));
}

/** The output of every track that follows the user's choice, by the track's name. */
export function chosenOutputs(config: TemplateRoutingConfig | null): Map<string, string> {
	if (!config) return new Map();
	const chosen = [...config.busTracks, ...tracksWithOutput(config)];
	return new Map(
		chosen.flatMap(({ name, output }) => {
			const group = Object.values(stemGroups).find((group) => group.name === name);
			const members = group?.members.filter((member) => member.output !== "Group") ?? [];
			return [name, ...members.map((member) => member.name)].map((track) => [track, output] as const);
		}),
	);
}
