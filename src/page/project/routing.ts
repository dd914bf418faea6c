import type { TemplateRoutingConfig } from "../../core/project/templateRoutingRecords.ts";
import { describeOutput } from "../../live-set/outputRouting.ts";
import { GIG_LOOM_TEMPLATE_PROFILE } from "../../templates/gigLoomAbletonTemplateProfile.ts";
import { createDefaultTemplateRoutingConfig } from "../../templates/templateRoutingConfig.ts";
import { tracksWithOutput } from "../../templates/trackOutputs.ts";
import { state, update } from "../store.ts";
import { t } from "../texts/texts.ts";

/** An output of the set for which the user chooses the channel. */
export interface RoutingRow {
	kind: "bus" | "tech";
	/** The track's. */
	id: string;
	role: string;
	label: string;
	output: string;
	tone: string;
}

const ROUTINGS = new Map([
	["bus_drums", { label: "Drums Bus", tone: "drums" }],
	["bus_instrumental", { label: "Instrumental Bus", tone: "other" }],
	["bus_bgv", { label: "Background Vocals Bus", tone: "vocals" }],
	["bus_bass", { label: "Bass Bus", tone: "bass" }],
	["bus_lead_vocal", { label: "Lead Vocal Bus", tone: "vocals" }],
	["click", { label: "Click", tone: "edge" }],
	["cue", { label: "Cue", tone: "edge" }],
	["ltc_main", { label: "LTC Timecode", tone: "edge" }],
]);

export function routingRows(config: TemplateRoutingConfig): RoutingRow[] {
	return [
		...config.busTracks.map((track) => routingRow("bus", track)),
		...tracksWithOutput(config).map((track) => routingRow("tech", track)),
	];
}

function routingRow(
	kind: RoutingRow["kind"],
	{ id, role, name, output }: TemplateRoutingConfig["busTracks"][number],
): RoutingRow {
	const row = { kind, id, role, output: describeOutput(output) ? output : templateOutput(id, output) };
	return { ...row, ...(ROUTINGS.get(role) ?? { label: name, tone: "edge" }) };
}

/** Older projects can say "Custom", which is no output: the set then keeps the template's. */
function templateOutput(id: string, output: string): string {
	const { busTracks, technicalTracks } = GIG_LOOM_TEMPLATE_PROFILE;
	return [...busTracks, ...technicalTracks].find((track) => track.id === id)?.output ?? output;
}

/** "1/2" is a stereo pair of channels, "7" a mono channel; "Main" has no width of its own. */
export function outputWidth(output: string): "Stereo" | "Mono" | null {
	if (/^\d+\/\d+$/.test(output)) return "Stereo";
	return /^\d+$/.test(output) ? "Mono" : null;
}

export function outputOptionLabel(output: string): string {
	const width = outputWidth(output);
	if (width) return `${output} · ${width}`;
	if (output === "No Output") return t("output.noOutput");
	return output === "Sends Only" ? t("output.sendsOnly") : output;
}

/** The channels to choose from, the present one always among them. */
export function routingChannelOptions({ outputs }: TemplateRoutingConfig, current: string): string[] {
	const offered = (outputs?.length ? outputs : GIG_LOOM_TEMPLATE_PROFILE.outputs).filter(describeOutput);
	return !current || offered.includes(current) ? offered : [current, ...offered];
}

/** A project gets its routing when its songs are ready for the first time. */
export function ensureRoutingConfig(): void {
	if (!state.routingConfig) update({ routingConfig: createDefaultTemplateRoutingConfig() });
}
