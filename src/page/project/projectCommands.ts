import type { TemplateRoutingConfig } from "../../core/project/templateRoutingRecords.ts";
import { applyTemplateRoutingUpdate } from "../../templates/templateRoutingConfig.ts";
import { noteChange } from "../notices.ts";
import { state, update } from "../store.ts";
import type { RoutingRow } from "./routing.ts";

export function renameProject(name: string): void {
	noteChange();
	update({ project: { ...state.project, name } });
}

export function toggleTimecode(): void {
	changeRouting(({ ltcConfig }) => ({ ltcConfig: { ...ltcConfig, enabled: !ltcConfig.enabled } }));
}

export function setRoutingOutput({ id, role }: RoutingRow, output: string): void {
	const redirect = <Track extends { id: string }>(track: Track) =>
		track.id === id ? { ...track, output } : track;
	changeRouting(({ busTracks, technicalTracks, outputRouting }) => ({
		busTracks: busTracks.map(redirect),
		technicalTracks: technicalTracks.map(redirect),
		outputRouting: { ...outputRouting, [role === "ltc_main" ? "ltc" : role]: output },
	}));
}

function changeRouting(change: (config: TemplateRoutingConfig) => Partial<TemplateRoutingConfig>): void {
	const { routingConfig } = state;
	if (routingConfig) {
		noteChange();
		update({ routingConfig: applyTemplateRoutingUpdate(routingConfig, change(routingConfig)) });
	}
}
