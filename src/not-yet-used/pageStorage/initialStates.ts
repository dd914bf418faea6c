// Waits for a page that runs without the application.

/** What the parts of a page begin with. Every call gives records of its own. */

export const createAppState = () => ({ screen: "welcome", projectId: null, notifications: [] });

export const createPlaybackState = () => ({
	status: "idle",
	currentSongId: null,
	currentBeat: 1,
	currentBar: 1,
	locator: "01.01.01",
	loopEnabled: false,
	remoteStatus: "online",
	connection: "mock_connected",
});

export const createProjectState = () => ({
	project: null,
	setlist: [],
	selectedSongId: null,
	importWarnings: [],
	importProgress: null,
	importReport: null,
	stemValidationReport: null,
	buildPlan: null,
	verifyReport: null,
	knownSongs: [],
	presets: [],
	presetCompatibility: null,
});

export const createUiState = () => ({
	activeMenu: null,
	activeTab: "General",
	activeSongRow: 0,
	inspector: "Inspector",
	statusText: "Remote online & Verbunden",
	pinnedFolders: [],
	folderEntries: {},
	activeFolder: null,
	folderPathByRoot: {},
	sidebarCollapsed: false,
	inspectorCollapsed: true,
	inspectorHeight: 280,
	templateTab: "stem_groups",
	buildPlanTab: "summary",
	issueCenterFilters: { severity: "all", source: "all", userFixable: "all", query: "" },
	mappingFilters: { status: "all", confidence: "all", song: "all", category: "all", query: "" },
	mappingSelectedIds: [],
	mappingBulkDraft: { songName: "", stemSlot: "Misc", status: "OK" },
	knownSongsText: "",
	presetSelectionId: null,
	importListPage: 1,
	importPageSize: 100,
	importFilters: { type: "all", query: "" },
	importProgressSubscribed: false,
	importProgressUnsub: null,
	preAnalysisOptions: {
		analyzeBpm: true,
		analyzeKey: true,
		analyzeSections: true,
		generateLtc: true,
		normalizeLoudness: true,
	},
	assistantHelpOpen: false,
	assistantDetailsOpen: false,
	help: { activeActionId: null, activeButtonLabel: "", activeHelpSource: "step", disabledReason: "" },
});
