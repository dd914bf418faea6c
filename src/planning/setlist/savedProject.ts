import { makeId, nowIso } from "../../core/ids.ts";
import { isRecord } from "../../core/isRecord.ts";
import { separatorOf } from "../../core/project/projectLayout.ts";
import type { ProjectModel } from "../../core/project/projectModel.ts";
import type { SongModel, StemAssignment } from "../../core/project/songModel.ts";
import { SECTION_FLAG_MAPS } from "../../core/sections/sectionEditing.ts";
import { fileNameOf } from "../../import/songs/songFolders.ts";
import { applyAutoMixToSongStems } from "./automaticMix.ts";
import type { SetlistProject } from "./exportModel.ts";
import { recallHeardTempo } from "./heardTempo.ts";
import { migrateSongFlagsToSeconds } from "./sectionKeys.ts";
import { settleSections } from "./sectionsInShow.ts";
import { completeGapsSet, noteThatItFits, SET_FOR_STEMS } from "./setByHand.ts";
import {
	type AnalysisMode,
	createProjectSettings,
	createSetlistSong,
	filesOfSong,
	type SetlistPhase,
	type SetlistSong,
	type SetlistStem,
} from "./setlistSong.ts";
import { onlyMusicOf } from "./songMix.ts";

/** What the page saves of a project. */
export interface SavedProject extends SetlistProject {
	analysisMode: AnalysisMode;
	dismissedHints: string[];
	/** Where the project lay then. */
	folder: string | null;
}

/** The project file. */
export interface ProjectFileSnapshot extends SavedProject {
	/** Higher as soon as an older version of the program would lose something of the file. */
	schemaVersion: typeof SCHEMA_VERSION;
	kind: typeof FILE_KIND;
	savedAt: string;
}

export interface ReopenedProject extends SavedProject {
	songs: SetlistSong[];
	phase: SetlistPhase;
}

/** Older versions also wrote project files that hold the build's model of the project and its songs. */
interface ProjectFile extends Partial<Omit<ProjectFileSnapshot, "songs">> {
	songs?: (SetlistSong | SongModel)[];
	setlist?: { songs?: SongModel[] };
	project?: Partial<ProjectModel>;
}

const FILE_KIND = "gigloom-project";
const SCHEMA_VERSION = 1;

export function createSavedProject(input: Partial<SavedProject>): SavedProject {
	return {
		id: makeId("project"),
		name: "Untitled Project",
		analysisMode: null,
		settings: createProjectSettings(),
		routingConfig: null,
		songs: [],
		dismissedHints: [],
		folder: null,
		...input,
	};
}

export function createSnapshot(project: SavedProject): ProjectFileSnapshot {
	return {
		schemaVersion: SCHEMA_VERSION,
		kind: FILE_KIND,
		savedAt: nowIso(),
		...project,
		songs: project.songs.map(migrateSongFlagsToSeconds),
	};
}

/** Opened and saved by this version, it would lose what only the newer one knows. */
export function isFromNewerVersion(file: unknown): boolean {
	return isRecord(file) && typeof file.schemaVersion === "number" && file.schemaVersion > SCHEMA_VERSION;
}

/** Null when the file holds no project, or one with damaged records. */
export function readSavedProject(file: unknown): ReopenedProject | null {
	try {
		const project = isRestorableProject(file) ? restoreProject(file) : null;
		const isWhole = project?.songs.every(({ stems, sections = [] }) =>
			[...stems, ...sections].every(isRecord),
		);
		return isWhole ? project : null;
	} catch {
		return null;
	}
}

function restoreProject(file: ProjectFile): ReopenedProject {
	const { project = {} } = file;
	const lists = [file.songs, file.setlist?.songs, project.setlist?.songs];
	const songs = (lists.find((list) => list?.length) ?? []).map(readSong);
	completeGapsSet(songs);
	const { analysisMode = songs.length > 0 ? "manual" : null } = file;
	return {
		id: file.id ?? project.id ?? makeId("project"),
		name: file.name ?? project.name ?? "Untitled Project",
		settings: createProjectSettings(file.settings ?? project.settings ?? {}),
		routingConfig: file.routingConfig ?? project.templateRoutingConfig ?? null,
		songs,
		analysisMode,
		dismissedHints: file.dismissedHints ?? [],
		folder: typeof file.folder === "string" ? file.folder : null,
		phase: songs.length === 0 ? "empty" : analysisMode ? "ready" : "imported",
	};
}

/** Stems that lie in the project's folder are where that is now, be it on another system. */
export function followFolder({ songs, folder: former }: SavedProject, folder: string | null): void {
	if (!former || !folder) return;
	for (const stem of songs.flatMap(filesOfSong)) {
		const { path = "" } = stem;
		const place = path.startsWith(former) ? path.slice(former.length) : "";
		if (/^[\\/]/.test(place)) stem.path = folder + place.replaceAll(separatorOf(former), separatorOf(folder));
	}
}

function isRestorableProject(file: unknown): file is ProjectFile {
	return isRecord(file) && (file.kind === FILE_KIND || Array.isArray(file.songs) || isRecord(file.project));
}

function readSong(song: SetlistSong | SongModel): SetlistSong {
	const fields = "stems" in song ? takeOlderClick(song) : describeModelSong(song);
	// Older files do not tell whose work a song holds, and without a source their meter is what an export hears.
	const older = { editedByUser: true, timeSignatureSource: undefined };
	return completeOlderSong(settleSections(createSetlistSong({ ...older, ...fields })));
}

/** Older files only tell where the band's click lies. */
function takeOlderClick({
	clickPath: path,
	...song
}: SetlistSong & { clickPath?: string | null }): SetlistSong {
	if (!path) return song;
	const ownClick = { id: makeId("stem"), fileName: fileNameOf(path), path, role: "Click", isOwnClick: true };
	return { ownClick, ...song };
}

/** What an analysis by this version would have left, without a change to a show that was rehearsed. */
function completeOlderSong(song: SetlistSong): SetlistSong {
	song.heard ??= recallHeardTempo(song);
	if (song.heard || song.analysisSource === "audio") song.filesCountIn ??= false;
	// Older versions turned it down, and new songs would be louder.
	if (onlyMusicOf(song).length === 1) applyAutoMixToSongStems(song);
	for (const what of SET_FOR_STEMS) if (!song.madeFor?.[what]) noteThatItFits(song, what);
	return song;
}

/** What model songs and the page's songs have in common. */
const SHARED_FIELDS = [
	"id",
	"name",
	"bpm",
	"bpmSource",
	"key",
	"keySource",
	"timeSignature",
	"timeSignatureSource",
	"durationSeconds",
	"sections",
	"placementGapBars",
	"click",
	"introCue",
	"ableSet",
	"midiScenes",
	...SECTION_FLAG_MAPS,
] as const;

function describeModelSong(song: SongModel): Partial<SetlistSong> {
	const shared = SHARED_FIELDS.flatMap((field) => (song[field] == null ? [] : [[field, song[field]]]));
	const stems = song.stemAssignments.map(readStem);
	return { ...Object.fromEntries(shared), stems, isEmptySlot: stems.length === 0 };
}

/** Not every older build gave its stems an id, a name and a role. */
function readStem(stem: Partial<StemAssignment>): SetlistStem {
	const { id, originalFileName, filePath = "", assignedStemSlot, detectedRole } = stem;
	const { volumeDb, volumeDbSource, muted } = stem;
	return {
		id: id || makeId("stem"),
		fileName: originalFileName || fileNameOf(filePath),
		path: filePath,
		role: assignedStemSlot || detectedRole || "Misc",
		volumeDb,
		volumeDbSource,
		// Where nobody had set it, the build wrote false.
		...(muted && { muted }),
	};
}

/** Null for a file that does not lie where a project has it: saving must not replace another project's. */
export function deriveProjectPathFromFile(filePath: string): string | null {
	return /^(.+?)(?:[\\/]GigLoom)?[\\/]project\.gigloom\.json$/i.exec(filePath)?.[1] ?? null;
}
