import { expect, test } from "vitest";
import { createDefaultTemplateRoutingConfig } from "../../templates/templateRoutingConfig.ts";
import { state, update } from "../store.ts";
import { setRoutingOutput, toggleTimecode } from "./projectCommands.ts";
import { routingRows } from "./routing.ts";

test("an output is changed at its track and in the routing that the build reads", () => {
	const routingConfig = createDefaultTemplateRoutingConfig();
	update({ routingConfig });
	for (const row of routingRows(routingConfig)) {
		if (["Bass Bus", "LTC Timecode"].includes(row.label)) setRoutingOutput(row, "Main");
	}
	const changed = state.routingConfig ?? routingConfig;
	expect(routingRows(changed).map(({ output }) => output)).toEqual(
		"1/2,3/4,5/6,Main,9/10,11,12,Main".split(","),
	);
	expect(changed.outputRouting).toEqual({ ...routingConfig.outputRouting, bus_bass: "Main", ltc: "Main" });
});

test("timecode is switched without losing its track", () => {
	const routingConfig = createDefaultTemplateRoutingConfig();
	update({ routingConfig });
	toggleTimecode();
	expect(state.routingConfig?.ltcConfig).toEqual({ ...routingConfig.ltcConfig, enabled: false });
	toggleTimecode();
	expect(state.routingConfig?.ltcConfig).toEqual(routingConfig.ltcConfig);
});
