/** How one project uses its template: where stems, technical tracks and buses go, and what is automated. */
export interface TemplateRoutingConfig {
	id: string;
	projectId: string | null;
	profileId: string;
	profileName: string;
	profileVersion: string;
	createdAt: string;
	updatedAt: string;
	stemGroups: RoutingStemGroup[];
	technicalTracks: RoutingTechnicalTrack[];
	busTracks: BusTrackEntry[];
	stemSlotRouting: StemSlotRoute[];
	/** The output of each role, in step with the outputs of the bus and technical tracks. */
	outputRouting: Record<string, string>;
	automationConfig: AutomationConfigEntry[];
	sectionConfig: { enabled: boolean; targetTrack: string };
	guideConfig: { enabled: boolean; targetTrack: string; fallbackTrack: string };
	ltcConfig: { enabled: boolean; targetTrack: string };
	validation: { blockers: string[]; warnings: string[]; infos: string[] };
	userOverrides: Record<string, unknown>;
	/** The channels that the page offers in its pickers. */
	outputs?: string[];
}

export interface RoutingStemGroup {
	id: string;
	/** The group track's exact name in the template, like the names of lanes, buses and tracks below. */
	name: string;
	enabled: boolean;
	required: boolean;
	laneCount: number;
	laneNames: string[];
	busTrack: string;
	output: string;
	colorRole: string;
}

export interface RoutingTechnicalTrack {
	id: string;
	name: string;
	role: string;
	enabled: boolean;
	required: boolean;
	output: string;
	mode: "template_defined";
	preserveIfPresent: boolean;
	createIfMissing: boolean;
	status: "planned" | "optional_disabled";
}

export interface BusTrackEntry {
	id: string;
	name: string;
	role: string;
	output: string;
}

export interface StemSlotRoute {
	stemSlot: string;
	targetType: "group" | "technical_track" | "ignore";
	targetGroupName: string | null;
	targetTrackName: string | null;
	laneAllocation: "automatic" | "fixed";
	output: string | null;
	targetBusTrack: string | null;
	/** Where stems go while the target itself is off. */
	fallbackGroupName: string | null;
	fallbackTrackName: string | null;
	required: boolean;
	status: "planned" | "needs_review" | "ignored";
}

export interface AutomationConfigEntry {
	type: string;
	enabled: boolean;
	writeMode: string;
	resetAtSongEnd: boolean;
	riskLevel: string;
	status: string;
}
