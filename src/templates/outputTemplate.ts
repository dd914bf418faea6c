/** The output channel of each role until the user picks another. */
export const DEFAULT_OUTPUT_ROUTING = {
	click: "11",
	cue: "12",
	ltc: "8",
	bus_drums: "1/2",
	bus_instrumental: "3/4",
	bus_bgv: "5/6",
	bus_bass: "7",
	bus_lead_vocal: "9/10",
};
