import type { StemModel } from "../core/project/stemModel.ts";
import type {
	AutomationConfigEntry,
	RoutingStemGroup,
	RoutingTechnicalTrack,
	StemSlotRoute,
	TemplateRoutingConfig,
} from "../core/project/templateRoutingRecords.ts";
import type { ValidationSettings } from "../core/project/validationSettings.ts";
import type { FindingStatus } from "./findings.ts";
import type { TemplateStructureMode } from "./manifest/manifestVerification.ts";

/** An imported stem, as far as its way into the set matters. */
export type RoutedStem = Pick<
	StemModel,
	"assignedStemSlot" | "detectedRole" | "songName" | "originalFileName" | "filePath" | "reviewStatus"
> & { userOverrides?: { status?: string } | null };

/** What speaks against a routing configuration, as lines for the user. */
export interface TemplateRoutingValidation extends Lines {
	status: FindingStatus;
	miscUnroutedCount: number;
	miscUnroutedExamples: string[];
}

interface Lines {
	blockers: string[];
	warnings: string[];
	infos: string[];
}

interface ValidationOptions {
	stems?: readonly RoutedStem[];
	validationSettings?: Partial<ValidationSettings>;
	templateStructureMode?: TemplateStructureMode;
}

/** The configuration with everything findable by its name. */
interface Routing {
	groups: Map<string, RoutingStemGroup>;
	tracks: Map<string, RoutingTechnicalTrack>;
	routes: Map<string, StemSlotRoute>;
}

const outputRequiredRoles = new Set(["click", "cue", "ltc_main", "ltc_drop_in"]);

const signalTracks = [
	["click", "Click"],
	["cue", "Cue"],
	["ltc_main", "LTC"],
] as const;

const NON_BLOCKING_OPTIONAL_SLOTS: ReadonlySet<string> = new Set([
	"Master",
	"Full Mix",
	"FullMix",
	"fullmix",
	"Stereo Mix",
	"Mixdown",
]);

/** Whether a slot is that of a whole song's mix: beside its stems, a show can do without it. */
export function isNonBlockingOptionalSlot(slot: string): boolean {
	return NON_BLOCKING_OPTIONAL_SLOTS.has(slot.trim());
}

const miscInSimpleTemplate =
	"Misc-Dateien brauchen noch eine Entscheidung. LISTEN ONLY ist im einfachen Default-Template nicht erforderlich.";

/** Judges a project's routing before a build; every blocker line stops the export. */
export function validateTemplateRoutingConfig(
	config: Partial<TemplateRoutingConfig> = {},
	{
		stems = [],
		validationSettings = {},
		templateStructureMode = "prebuilt_template",
	}: ValidationOptions = {},
): TemplateRoutingValidation {
	const { stemGroups = [], technicalTracks = [], stemSlotRouting = [], automationConfig = [] } = config;
	const routing: Routing = {
		groups: new Map(stemGroups.map((group) => [group.name, group])),
		tracks: new Map(technicalTracks.map((track) => [track.name, track])),
		routes: new Map(stemSlotRouting.map((route) => [route.stemSlot, route])),
	};
	const isSimple = templateStructureMode === "simple_base_template";
	const lines: Lines = { blockers: [], warnings: [], infos: [] };

	if (!stemGroups.some(isOn)) addOnce(lines.blockers, "Keine aktive Stem-Gruppe vorhanden.");
	checkTechnicalTracks(technicalTracks, lines);
	checkRoutes(routing, new Set(stems.map(slotOf)), isSimple, lines);
	checkStems(stems, routing, lines);
	const miscUnrouted = hasMiscTarget(routing) ? [] : stems.filter(isOpenMisc).map(fileOf);
	if (miscUnrouted.length > 0) {
		const isBlocking = validationSettings.blockBuildOnUnroutedMisc === true && !isSimple;
		addOnce(isBlocking ? lines.blockers : lines.warnings, miscLine(miscUnrouted, isBlocking, isSimple));
	}
	checkLaneCounts(stems, routing, lines);
	checkAutoTune(automationConfig, technicalTracks, lines);
	checkGuide(routing, lines);

	return {
		status: lines.blockers.length > 0 ? "blocker" : lines.warnings.length > 0 ? "warning" : "ok",
		...lines,
		miscUnroutedCount: miscUnrouted.length,
		miscUnroutedExamples: miscUnrouted.slice(0, 5),
	};
}

function checkTechnicalTracks(tracks: RoutingTechnicalTrack[], { blockers, infos }: Lines): void {
	const lacksOutput = ({ output }: RoutingTechnicalTrack) => !output?.trim();
	for (const track of tracks) {
		const { name, enabled, required, role } = track;
		if (required && !enabled) addOnce(blockers, `Required Track deaktiviert: ${name}`);
		if (required && outputRequiredRoles.has(role) && lacksOutput(track)) {
			addOnce(blockers, `Output leer bei required Track: ${name}`);
		}
		if (!required && !enabled) addOnce(infos, `Optionaler Track deaktiviert: ${name}`);
	}
	for (const [role, signal] of signalTracks) {
		const track = tracks.find((track) => track.enabled && track.role === role);
		if (track && lacksOutput(track)) addOnce(blockers, `${signal} aktiviert, aber kein Output.`);
	}
}

function checkRoutes(routing: Routing, usedSlots: Set<string>, isSimple: boolean, lines: Lines): void {
	const { blockers, warnings } = lines;
	for (const route of routing.routes.values()) {
		const { stemSlot, targetType, targetGroupName, targetTrackName, required } = route;
		if (targetType === "technical_track" && !isOn(trackOf(route, routing))) {
			addOnce(warnings, `StemSlot ${stemSlot} ohne aktiven Ziel-Track: ${targetTrackName}`);
		}
		if (targetType !== "group" || isOn(groupOf(route, routing))) continue;
		if (stemSlot === "Misc" && isSimple) {
			addOnce(warnings, miscInSimpleTemplate);
		} else if (required || usedSlots.has(stemSlot)) {
			addOnce(blockers, `StemSlot ${stemSlot} zeigt auf deaktivierte/fehlende Gruppe: ${targetGroupName}`);
		} else {
			addOnce(
				warnings,
				`Optionales StemSlot-Routing auf deaktivierte Gruppe: ${stemSlot} -> ${targetGroupName}`,
			);
		}
	}
	const misc = routing.routes.get("Misc");
	const isListenOnly = misc?.targetType === "group" && misc.targetGroupName === "LISTEN ONLY";
	if (!isSimple && isListenOnly && !isOn(groupOf(misc, routing))) {
		addOnce(
			warnings,
			"Misc zeigt auf LISTEN ONLY, aber LISTEN ONLY ist deaktiviert. Aktiviere LISTEN ONLY oder route Misc auf Instrumental/FX/Ignore.",
		);
	}
}

function checkStems(stems: readonly RoutedStem[], routing: Routing, { blockers, warnings }: Lines): void {
	for (const stem of stems) {
		const slot = slotOf(stem);
		const route = routing.routes.get(slot);
		if (route) {
			if (route.targetType === "group" && slot !== "Misc" && !isOn(groupOf(route, routing))) {
				addOnce(blockers, `Importierter StemSlot ${slot} hat kein aktives Ziel.`);
			}
		} else if (isNonBlockingOptionalSlot(slot)) {
			addOnce(warnings, `Optionaler StemSlot "${slot}" ohne Routing übersprungen: ${fileOf(stem)}.`);
		} else if (slot !== "Ignore") {
			// One line for each stem, so that their number shows.
			blockers.push(`Kein Routing für StemSlot ${slot}.`);
		}
	}
}

function miscLine(files: string[], isBlocking: boolean, isSimple: boolean): string {
	const affected =
		files.length > 1
			? ` (${files.length} Dateien betroffen). Beispiele: ${files.slice(0, 5).join(", ")}`
			: "";
	const advice = isBlocking
		? "Bitte Misc zu aktivem Ziel zuordnen oder Listen Only aktivieren."
		: `misc_unrouted_review_required. Bulk-Edit: Misc -> Instrumental/FX/Ignore${
				isSimple ? ". LISTEN ONLY ist hier optional." : " oder LISTEN ONLY aktivieren."
			}`;
	return `Misc ohne aktives Ziel${affected} ${advice}`;
}

/** Warns of songs with more stems for a group than it has lanes. */
function checkLaneCounts(stems: readonly RoutedStem[], routing: Routing, { warnings }: Lines): void {
	const groupsOfSongs = new Map<string, RoutingStemGroup[]>();
	for (const stem of stems) {
		const route = routing.routes.get(slotOf(stem));
		const group = route?.targetType === "group" && groupOf(route, routing);
		if (!stem.songName || !group) continue;
		groupsOfSongs.set(stem.songName, [...(groupsOfSongs.get(stem.songName) ?? []), group]);
	}
	for (const [song, groups] of groupsOfSongs) {
		for (const group of new Set(groups)) {
			const count = groups.filter((other) => other === group).length;
			if (count > group.laneCount) {
				addOnce(warnings, `Lane Overflow bei ${song} in Gruppe ${group.name}: ${count}/${group.laneCount}`);
			}
		}
	}
}

function checkAutoTune(
	automation: AutomationConfigEntry[],
	tracks: RoutingTechnicalTrack[],
	{ warnings }: Lines,
): void {
	const isWanted = automation.some((entry) => entry.type === "auto_tune" && isOn(entry));
	const hasTrack = tracks.some((track) => track.role === "autotune_control_group" && isOn(track));
	if (isWanted && !hasTrack) addOnce(warnings, "AutoTune aktiviert, aber AUTO TUNE Track deaktiviert.");
}

function checkGuide(routing: Routing, { warnings }: Lines): void {
	const route = routing.routes.get("Guide Vocals");
	if (route?.targetType !== "technical_track") return;
	if (!isOn(trackOf(route, routing)) && !isOn(routing.tracks.get("12 CUE"))) {
		addOnce(warnings, "Guide Vocals Routing ohne Guide/Cue Track.");
	}
}

function hasMiscTarget(routing: Routing): boolean {
	const misc = routing.routes.get("Misc");
	if (misc?.targetType !== "group") return misc?.targetType === "technical_track";
	return isOn(groupOf(misc, routing)) || isOn(routing.groups.get(misc.fallbackGroupName ?? ""));
}

function isOpenMisc(stem: RoutedStem): boolean {
	const isIgnored = stem.reviewStatus === "ignored" || stem.userOverrides?.status === "Ignorieren";
	return slotOf(stem) === "Misc" && !isIgnored;
}

function slotOf({ assignedStemSlot, detectedRole }: RoutedStem): string {
	return assignedStemSlot || detectedRole || "Misc";
}

function fileOf({ originalFileName, filePath }: RoutedStem): string {
	return originalFileName || filePath || "unknown";
}

function groupOf({ targetGroupName }: StemSlotRoute, { groups }: Routing): RoutingStemGroup | undefined {
	return groups.get(targetGroupName ?? "");
}

function trackOf({ targetTrackName }: StemSlotRoute, { tracks }: Routing): RoutingTechnicalTrack | undefined {
	return tracks.get(targetTrackName ?? "");
}

function isOn(target: { enabled: boolean } | undefined): boolean {
	return target?.enabled === true;
}

function addOnce(lines: string[], line: string): void {
	if (!lines.includes(line)) lines.push(line);
}
