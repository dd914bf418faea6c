import { type Message, tell, wordNotes } from "../../core/messages.ts";
import type { ProjectSettings } from "../../core/project/projectModel.ts";
import type { ClickOptions } from "../../core/project/songModel.ts";
import { isSurround } from "../../core/text.ts";
import { findClickFaultsOfSong } from "../../planning/setlist/clickOfSong.ts";
import { findRepeatedSongs, knownSongOf } from "../../planning/setlist/repeatedSongs.ts";
import {
	findStrangeTransition,
	mayNoLongerFit,
	noteGapSet,
	noteThatItFits,
	SET_FOR_STEMS,
} from "../../planning/setlist/setByHand.ts";
import { clickInShow, type SetlistSong, type SetlistStem } from "../../planning/setlist/setlistSong.ts";
import {
	doubledStems,
	isPlayableStem,
	keepDoubledStems,
	spareStems,
} from "../../planning/setlist/songMix.ts";
import { analysisIsOutdated, songHasAnalyzableStems } from "../../planning/setlist/songsToAnalyse.ts";
import { findStemsLeftOut } from "../../planning/setlist/stemsLeftOut.ts";
import { hasRoomForTimecode } from "../../writers/timecode/canonicalSlotPlan.ts";
import { routingRows } from "../project/routing.ts";
import type { PageState } from "../store.ts";
import { getLang, t } from "../texts/texts.ts";

/** "red": an export is impossible. There is no green: the settings are always worth a look. */
export interface ExportStatus {
	level: "red" | "yellow";
	label: string;
	items: StatusItem[];
}

export interface StatusItem {
	text: string;
	/** About what was set by hand, until the user changes it or finds that it still fits. */
	doubt?: Doubt;
}

export interface Doubt {
	affected: SetlistSong[];
	/** To be called with each of them. */
	confirm(song: SetlistSong): void;
}

type StatusFields = Show & Pick<PageState, "analysisMode" | "routingConfig" | "missingStems" | "appSettings">;

interface Show {
	songs: SetlistSong[];
	project: { settings: Pick<ProjectSettings, "songGapBars"> };
}

export function computeStatus(fields: StatusFields): ExportStatus {
	const { songs, analysisMode, routingConfig, missingStems } = fields;
	if (songs.length === 0) return impossible(t("status.addSongs"));
	if (!analysisMode) return impossible(t("status.chooseMode"));
	if (routingConfig && routingRows(routingConfig).length < 2) return impossible(t("status.minRoutings"));
	const examined = examineSongs(fields);
	const incomplete = examined.filter(({ song }) => missingValues(song).length > 0);
	if (incomplete.length > 0) {
		// Who enters the tempo of a file that cannot be read has done it for nothing.
		const faults = incomplete.flatMap((song) => song.faults);
		// A video or thunder
		const isWithoutTempo = incomplete.some(({ song }) => !song.bpm && song.analysisSource === "audio");
		return impossible(
			...wordNotes(faults, getLang()),
			...incomplete.map(({ song }) =>
				t("status.songMissing", { name: song.name, missing: missingValues(song).join(" & ") }),
			),
			...(isWithoutTempo ? [t("status.anyBpm")] : []),
		);
	}
	const isDayFull = routingConfig?.ltcConfig.enabled !== false && !hasRoomForTimecode(songs.length);
	const notes = [
		...(isDayFull ? [tell("timecode_day_full")] : []),
		...examined.flatMap((song) => [...nameMissingFiles(song, missingStems), ...song.faults]),
		...findRepeatedSongs(examined.map(({ known }) => known)),
	];
	return {
		level: "yellow",
		label: t("status.exportWithHints"),
		items: [
			...findOutdated(fields, examined),
			...findUnmatched(fields),
			...inItems(...wordNotes(notes, getLang())),
			...examined.flatMap(askAboutOlderMixes),
			// It is there in every show, so it must not keep anybody from what is new.
			...inItems(t("status.checkSettings")),
		],
	};
}

/** The set gets their new audio, with the tempo and the sections of the old. */
export function findOutdated(show: Show, examined = examineSongs(show)): StatusItem[] {
	const unheard = show.songs.filter(analysisIsOutdated);
	const values = { songs: listNames(unheard), action: t("sidebar.analyzeNew") };
	return [
		...(unheard.length > 0 ? [{ text: t("status.outdated", values) }] : []),
		...findDoubts(show, examined),
	];
}

/** They play at their own level beside all others. */
function findUnmatched({ songs, appSettings }: StatusFields): StatusItem[] {
	if (!appSettings?.loudnessNormalize) return [];
	const unheard = songs.filter((song) => song.analysisSource !== "audio" && songHasAnalyzableStems(song));
	const values = { songs: listNames(unheard), action: t("reanalyze.label") };
	return unheard.length > 0 ? inItems(t("status.unmatched", values)) : [];
}

function findDoubts({ songs, project }: Show, examined: readonly ExaminedSong[]): StatusItem[] {
	const ofStems = SET_FOR_STEMS.flatMap((what): StatusItem[] => {
		const affected = examined.flatMap(({ song, unfitting }) => (unfitting.includes(what) ? song : []));
		const text = t(`status.byHand.${what}`, { songs: listNames(affected) });
		const confirm = (song: SetlistSong) => noteThatItFits(song, what);
		return affected.length > 0 ? [{ text, doubt: { affected, confirm } }] : [];
	});
	const ofTransitions = songs.flatMap((song): StatusItem[] => {
		const previous = findStrangeTransition(song, songs, project.settings.songGapBars);
		if (!previous) return [];
		const transition = song.placementGapBars === 0 ? "seamless" : "overlap";
		const text = t(`status.byHand.${transition}`, { song: song.name, previous: previous.name });
		return [{ text, doubt: { affected: [song], confirm: () => noteGapSet(song, songs) } }];
	});
	return [...ofStems, ...ofTransitions];
}

/** What sounds twice to the program may be two parts to whoever has heard it. */
function askAboutOlderMixes({ song, olderMixes }: ExaminedSong): StatusItem[] {
	const doubt = { affected: [song], confirm: keepDoubledStems };
	return wordNotes(olderMixes, getLang()).map((text) => ({ text, doubt }));
}

function listNames(songs: readonly SetlistSong[]): string {
	return songs.map(({ name }) => name).join(", ");
}

/** The export plays old and new as they are, and tells nothing of it. */
export function findOlderMixes(show: Show): Message[] {
	const examined = examineSongs(show);
	return [
		...examined.flatMap(({ olderMixes }) => olderMixes),
		...findRepeatedSongs(examined.map(({ known }) => known)),
	];
}

function nameMissingFiles({ song, needed }: ExaminedSong, missing: PageState["missingStems"]): Message[] {
	const files = needed.filter(({ path }) => missing.has(path));
	return files.map(({ fileName: file }) => tell("source_missing", { song: song.name, file }));
}

type ExaminedSong = ReturnType<typeof examineSong>;

/** The status is drawn after every key, and going through the stems of a whole show takes longer than that. */
const lastExamined = new WeakMap<SetlistSong, { facts: string; examined: ExaminedSong }>();

function examineSongs({ songs, project: { settings } }: Show): ExaminedSong[] {
	return songs.map((song, index) => {
		const click = clickInShow(song, { hasPrevious: index > 0, songGapBars: settings.songGapBars });
		const facts = JSON.stringify([song, click]);
		const last = lastExamined.get(song);
		const examined = last?.facts === facts ? last.examined : examineSong(song, click);
		lastExamined.set(song, { facts, examined });
		return examined;
	});
}

function examineSong(song: SetlistSong, click: ClickOptions) {
	const about = ({ fileName: file }: SetlistStem) => ({ song: song.name, file });
	const surround = song.stems.filter((stem) => isPlayableStem(stem) && isSurround(stem));
	// What the notes after the export would say, too.
	const faults = [
		...findStemsLeftOut(song),
		...surround.map((stem) => tell("stem_front_pair", about(stem))),
		...findClickFaultsOfSong(song, click),
	];
	const olderMixes = doubledStems(song).map((stem) => tell("older_mix_sounds_too", about(stem)));
	// A note that names the tempo of the music says more than a doubt.
	const isTempoTold = faults.some(
		({ code }) => code === "click_at_other_tempo" || code === "bars_at_other_tempo",
	);
	const unfitting = SET_FOR_STEMS.filter(
		(what) => mayNoLongerFit(song, what) && (what !== "tempo" || !isTempoTold),
	);
	const spare = spareStems(song);
	const needed = song.stems.filter((stem) => !spare.has(stem));
	return { song, known: knownSongOf(song), needed, faults, olderMixes, unfitting };
}

/** What a song needs before it can have its place in the show, by name. */
function missingValues({ bpm, durationSeconds }: SetlistSong): string[] {
	return [
		...((bpm ?? 0) > 0 ? [] : [t("status.missing.bpm")]),
		...(durationSeconds > 0 ? [] : [t("status.missing.dur")]),
	];
}

function impossible(...texts: string[]): ExportStatus {
	return { level: "red", label: t("status.exportImpossible"), items: inItems(...texts) };
}

function inItems(...texts: string[]): StatusItem[] {
	return texts.map((text) => ({ text }));
}
