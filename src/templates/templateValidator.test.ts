import { expect, test } from "vitest";
import type { TemplateRoutingConfig } from "./templateRoutingConfig.ts";
import { applyTemplateRoutingUpdate, createDefaultTemplateRoutingConfig } from "./templateRoutingConfig.ts";
import { type RoutedStem, validateTemplateRoutingConfig } from "./templateValidator.ts";

const config = createDefaultTemplateRoutingConfig();
const guideOff = "StemSlot Guide Vocals ohne aktiven Ziel-Track: Guide +GUIDE";

function stems(slot: string, count = 1, changes: Partial<RoutedStem> = {}): RoutedStem[] {
	return Array.from({ length: count }, (_, index) => ({
		assignedStemSlot: slot,
		detectedRole: "Misc",
		songName: "Intro",
		originalFileName: `${slot} ${index + 1}.wav`,
		filePath: "",
		reviewStatus: "ok",
		...changes,
	}));
}

function withTrack(name: string, changes: { enabled?: boolean; output?: string }): TemplateRoutingConfig {
	return applyTemplateRoutingUpdate(config, {
		technicalTracks: config.technicalTracks.map((track) =>
			track.name === name ? { ...track, ...changes } : track,
		),
	});
}

const miscIgnored = applyTemplateRoutingUpdate(config, {
	stemSlotRouting: config.stemSlotRouting.map((route) =>
		route.stemSlot === "Misc" ? { ...route, targetType: "ignore" } : route,
	),
});

test("the routing of a new project only warns, on the simple template and on others", () => {
	expect(
		validateTemplateRoutingConfig(config, { templateStructureMode: "simple_base_template" }),
	).toMatchObject({
		status: "warning",
		blockers: [],
		warnings: [
			guideOff,
			"Misc-Dateien brauchen noch eine Entscheidung. LISTEN ONLY ist im einfachen Default-Template nicht erforderlich.",
		],
	});
	const { warnings, infos } = validateTemplateRoutingConfig(config);
	expect(warnings).toEqual([
		guideOff,
		"Optionales StemSlot-Routing auf deaktivierte Gruppe: Misc -> LISTEN ONLY",
		"Misc zeigt auf LISTEN ONLY, aber LISTEN ONLY ist deaktiviert. Aktiviere LISTEN ONLY oder route Misc auf Instrumental/FX/Ignore.",
	]);
	expect(infos).toHaveLength(12);
});

test.each<[string, TemplateRoutingConfig | undefined, RoutedStem[], string[]]>([
	["no routing at all", undefined, [], ["Keine aktive Stem-Gruppe vorhanden."]],
	[
		"a required track that is off",
		withTrack("11 CLICK", { enabled: false }),
		[],
		["Required Track deaktiviert: 11 CLICK"],
	],
	[
		"a click without an output",
		withTrack("11 CLICK", { output: " " }),
		[],
		["Output leer bei required Track: 11 CLICK", "Click aktiviert, aber kein Output."],
	],
	[
		"stems of an unknown slot, a line for each",
		config,
		stems("Strings", 2),
		["Kein Routing für StemSlot Strings.", "Kein Routing für StemSlot Strings."],
	],
	[
		"stems without any place",
		miscIgnored,
		[...stems("Misc", 2), ...stems("Misc", 1, { reviewStatus: "ignored" })],
		[
			"Misc ohne aktives Ziel (2 Dateien betroffen). Beispiele: Misc 1.wav, Misc 2.wav Bitte Misc zu aktivem Ziel zuordnen oder Listen Only aktivieren.",
		],
	],
])("%s stops the export", (_, routing, imported, blockers) => {
	const validationSettings = { blockBuildOnUnroutedMisc: true };
	const result = validateTemplateRoutingConfig(routing, { stems: imported, validationSettings });
	expect(result).toMatchObject({ status: "blocker", blockers });
});

test.each([
	["more stems than lanes", stems("Drums", 6), "Lane Overflow bei Intro in Gruppe DRUMS: 6/5"],
	[
		"a whole mix without a route",
		stems("Stereo Mix"),
		'Optionaler StemSlot "Stereo Mix" ohne Routing übersprungen: Stereo Mix 1.wav.',
	],
])("%s: the export goes on with a warning", (_, imported, warning) => {
	const { blockers, warnings } = validateTemplateRoutingConfig(config, { stems: imported });
	expect(blockers).toEqual([]);
	expect(warnings).toContain(warning);
});
