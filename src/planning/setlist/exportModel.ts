import { clamp } from "../../core/clamp.ts";
import { roundTo } from "../../core/numbers.ts";
import {
	type BuildSettings,
	createProjectModel,
	type MidiDeviceEntry,
	type ProjectModel,
	type ProjectSettings,
} from "../../core/project/projectModel.ts";
import { createSongModel, type SongModel, type StemAssignment } from "../../core/project/songModel.ts";
import type { TemplateRoutingConfig } from "../../core/project/templateRoutingRecords.ts";
import { gainOfAutoMix } from "./automaticMix.ts";
import { changingClickOf } from "./changingClick.ts";
import { heardClickOf } from "./clickOfSong.ts";
import { migrateSongFlagsToSeconds } from "./sectionKeys.ts";
import {
	clickInShow,
	hasIntroCue,
	type SetlistSong,
	type SetlistStem,
	type SongOptions,
} from "./setlistSong.ts";
import { levelInShow, muteOf, spareStems } from "./songMix.ts";

/** What the page holds of a project. */
export interface SetlistProject {
	/** The device in an exported set tells by it whose set is open. */
	id: string;
	name: string;
	settings: ProjectSettings;
	/** Null takes the template's own. */
	routingConfig: TemplateRoutingConfig | null;
	/** In play order. */
	songs: readonly SetlistSong[];
}

/** The project as planning and the build see it. */
export function buildProjectModel({
	id,
	name,
	settings,
	routingConfig,
	songs,
}: SetlistProject): ProjectModel {
	const models = songs.map((song, index) => buildSongModel(song, index > 0, settings));
	const project = createProjectModel({
		id,
		name,
		setlist: { id: "setlist_1", name, songs: models, order: models.map(({ id }) => id) },
		templateRoutingConfig: routingConfig,
		settings,
	});
	Object.assign(project.buildSettings, exportBuildSettings(settings));
	return project;
}

/** Its type names every option, so that the compiler misses one that is left out. */
function buildSongModel(
	setlistSong: SetlistSong,
	hasPrevious: boolean,
	{ songGapBars, autoMixStems }: ProjectSettings,
): SongModel & Record<keyof SongOptions, unknown> {
	const song = migrateSongFlagsToSeconds(setlistSong);
	const spare = spareStems(song);
	const { id, name, bpm, bpmSource, key, keySource, timeSignature, durationSeconds, sections } = song;
	return {
		...createSongModel({
			id,
			name,
			bpm,
			bpmSource: bpmSource ?? "user",
			key,
			keySource,
			timeSignature,
			durationSeconds,
			lengthBeats: bpm && durationSeconds ? Math.max(1, (durationSeconds * bpm) / 60) : null,
			sections,
			sectionCueLeads: song.sectionCueLeads,
			reviewStatus: "confirmed",
			stemAssignments: song.stems.map((stem) => ({
				...assignStem(stem, name, autoMixStems),
				isSpare: spare.has(stem),
			})),
		}),
		timeSignatureSource: song.timeSignatureSource,
		analysisSource: song.analysisSource,
		integratedLufs: song.integratedLufs,
		keyConfidence: song.keyConfidence,
		bpmHint: song.bpmHint,
		heardClick: heardClickOf(song),
		changingClick: changingClickOf(song),
		placementGapBars: song.placementGapBars ?? null,
		click: clickInShow(song, { hasPrevious, songGapBars }),
		introCue: hasIntroCue(song),
		sectionCues: song.sectionCues ?? {},
		sectionLoops: song.sectionLoops ?? {},
		sectionPause: song.sectionPause ?? {},
		sectionQuickJump: song.sectionQuickJump ?? {},
		sectionLoopFull: song.sectionLoopFull ?? {},
		ableSet: { ...song.ableSet },
		midiScenes: song.midiScenes ?? {},
	};
}

function assignStem(stem: SetlistStem, songName: string, autoMixStems: boolean): StemAssignment {
	const { audioAnalysis, loudnessLufs: integratedLufs, peakDbfs } = stem;
	return {
		id: stem.id,
		originalFileName: stem.fileName,
		filePath: stem.path,
		assignedStemSlot: stem.role,
		detectedRole: stem.role,
		songName,
		readable: true,
		reviewStatus: "confirmed",
		stemCategory: "song",
		volumeDb: levelInShow(stem, autoMixStems),
		volumeDbSource: stem.volumeDbSource,
		muted: muteOf(stem),
		measured: audioAnalysis && { ...audioAnalysis, integratedLufs, peakDbfs },
	};
}

function exportBuildSettings(settings: ProjectSettings): BuildSettings {
	const { songGapBars, warp, ableSet, deepSections, autoMixStems, midiEnabled, midiDevices } = settings;
	return {
		timelineGapBars: songGapBars,
		warpEnabled: warp,
		ableSet,
		deepSections,
		autoMixStems,
		midiEnabled,
		midiDevices: midiDevices.map(describeMidiDevice),
	};
}

/** Scene names are the page's own. */
function describeMidiDevice({ sceneNames: _, ...device }: MidiDeviceEntry): MidiDeviceEntry {
	const { channel, cc, sceneCount } = device;
	return {
		...device,
		channel: toWholeNumber(channel, 1, 16),
		cc: cc === undefined ? cc : toWholeNumber(cc, 0, 127),
		sceneCount: sceneCount === undefined ? sceneCount : toWholeNumber(sceneCount, 1, 128),
	};
}

function toWholeNumber(value: number, lowest: number, highest: number): number {
	return clamp(Math.round(value) || 0, lowest, highest);
}

/** How loud every song is that was measured; null when none was. */
export function loudnessSourcesBySongId(
	songs: readonly SetlistSong[],
	autoMixStems: boolean,
): Record<string, number> | null {
	const measured = songs.flatMap((song) => {
		const { id, integratedLufs } = song;
		const mixed = autoMixStems ? gainOfAutoMix(song) : 0;
		return integratedLufs === undefined ? [] : [[id, roundTo(2, integratedLufs + mixed)] as const];
	});
	return measured.length > 0 ? Object.fromEntries(measured) : null;
}
