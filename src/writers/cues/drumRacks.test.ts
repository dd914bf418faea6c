import { expect, test } from "vitest";
import { readNextPointeeId } from "../../live-set/ids.ts";
import { injectDrumRacks } from "./drumRacks.ts";

const SLOT = "<Devices />\n<SignalModulations />";
const EMPTIED_SLOT = "<Devices>\n</Devices>\n<SignalModulations />";
const track = (name: string, devices: string) =>
	`<MidiTrack Id="9"><Name Value="${name}" /><Sends><Devices /></Sends>${devices}</MidiTrack>`;
const set = `<LiveSet><NextPointeeId Value="900" /><Tracks>${[
	track("CLICK", SLOT),
	track("GUIDE", EMPTIED_SLOT),
	track("FULL", `<Devices><DrumGroupDevice /></Devices>${SLOT}`),
	track("BARE", "<Devices />"),
].join("")}</Tracks></LiveSet>`;
const rack =
	'<DrumGroupDevice Id="0"><LomId Value="0" /><AutomationTarget Id="3" /><PointeeId Value="3" />' +
	'<Path Value="@@PROJECT_ROOT@@/Clap.wav" /></DrumGroupDevice>';

test("each track gets one rack, with ids of its own and the sounds of the project", () => {
	const racks = ["CLICK", "FULL", "GUIDE", "BARE", "GONE"].map((name): [string, string] => [name, rack]);
	const { xml, injected, skipped } = injectDrumRacks(
		set,
		new Map([...racks, ["NONE", ""]]),
		"C:\\Shows\\R&B $&",
	);
	expect(injected).toEqual(["CLICK", "GUIDE"]);
	expect(skipped).toEqual([
		"FULL (rack already present)",
		"BARE (no instrument Devices slot)",
		"GONE (track not found)",
		"NONE (no device)",
	]);
	const injectedRack = (id: number) =>
		`<Devices>\n${rack.replaceAll('"3"', `"${id}"`).replace("@@PROJECT_ROOT@@", () => "C:/Shows/R&amp;B $&amp;")}\n</Devices>`;
	expect(xml).toContain(
		track(
			"CLICK",
			SLOT.replace("<Devices />", () => injectedRack(10)),
		),
	);
	expect(xml).toContain(
		track(
			"GUIDE",
			EMPTIED_SLOT.replace("<Devices>\n</Devices>", () => injectedRack(11)),
		),
	);
	expect(readNextPointeeId(xml)).toBe(12);
	expect(injectDrumRacks(xml, new Map(racks), "/").xml).toBe(xml);
});
