import { clamp } from "../../core/clamp.ts";
import { roundTo } from "../../core/numbers.ts";
import type { AbleSetOptions, ClickOptions } from "../../core/project/songModel.ts";
import { ABLESET_COLOR_NAMES } from "../../live-set/ableSetNotation.ts";
import { heardTempoInShow } from "../../planning/setlist/heardTempo.ts";
import { settleOwnClick } from "../../planning/setlist/ownClick.ts";
import { noteGapSet, noteThatItFits } from "../../planning/setlist/setByHand.ts";
import {
	changeStems,
	longestStemSeconds,
	type SetlistSong,
	type SetlistStem,
	setSongKey,
} from "../../planning/setlist/setlistSong.ts";
import { silentStems } from "../../planning/setlist/songMix.ts";
import { songIsAnalyzed, stemsToAnalyse } from "../../planning/setlist/songsToAnalyse.ts";
import { parseDurationInput } from "../helpers/durations.ts";
import { enteredNumber, enteredWhole } from "../helpers/numbers.ts";
import { noteChange } from "../notices.ts";
import { emit, state, update } from "../store.ts";
import type { SongTab } from "./songVocabulary.ts";

const MOST_TAGS = 16;
const LOWEST_BPM = 20;
const HIGHEST_BPM = 300;

export function activeSong(): SetlistSong | null {
	return state.songs.find(({ id }) => id === state.activeSongId) ?? null;
}

export function mutateActiveSong(change: (song: SetlistSong) => void): void {
	editSong(state.activeSongId, change);
}

/** For what the user does to a song, which is not removed unasked from then on. */
export function editSong(songId: string | null, change: (song: SetlistSong) => void): void {
	noteChange();
	mutateSong(songId, (song) => {
		change(song);
		song.editedByUser = true;
	});
}

export function mutateSong(songId: string | null, change: (song: SetlistSong) => void): void {
	mutateSongs(
		state.songs.filter(({ id }) => id === songId),
		change,
	);
}

/** The one way to change songs: the page is drawn again, once for all of them, and the changes are saved. */
export function mutateSongs(songs: readonly SetlistSong[], change: (song: SetlistSong) => void): void {
	for (const song of songs) change(song);
	if (songs.length > 0) emit();
}

export function setActiveTab(activeTab: SongTab): void {
	update({ activeTab });
}

export function closeDetail(): void {
	update({ activeSongId: null });
}

export function renameSong({ id }: SetlistSong, name: string): void {
	editSong(id, (song) => {
		song.name = name;
	});
}

/** An empty entry leaves the song without a tempo. "10" changes nothing: it was to be "105". */
export function setBpm(entry: string): void {
	const entered = enteredNumber(entry, 0, HIGHEST_BPM, 2) ?? 0;
	if (!entry.trim()) chooseTempo(null);
	else if (entered >= LOWEST_BPM) chooseTempo(entered);
}

/** A tempo that was measured stays on offer. */
export function chooseTempo(bpm: number | null): void {
	mutateActiveSong((song) => {
		if (song.heard?.bpm && song.bpmSource === "audio") song.tempoAlternatives = [song.heard.bpm];
		song.bpm = bpm && clamp(roundTo(2, bpm), LOWEST_BPM, HIGHEST_BPM);
		song.bpmSource = "user";
		noteThatItFits(song, "tempo");
		settleOwnClick(song);
	});
}

export function updateTimeSig(numerator: string, denominator: string): void {
	const part = (entry: string) => Math.max(1, enteredWhole(entry, -1, 32) || 4);
	mutateActiveSong((song) => {
		song.timeSignature = `${part(numerator)}/${part(denominator)}`;
		song.timeSignatureSource = "user";
		if (song.bpmSource === "audio") song.bpm = heardTempoInShow(song) ?? song.bpm;
		settleOwnClick(song);
	});
}

/** No stem is cut off. */
export function setDuration(entry: string): void {
	const entered = parseDurationInput(entry);
	if (entered === null) return;
	mutateActiveSong((song) => {
		song.durationSeconds = Math.max(entered, longestStemSeconds(song));
	});
}

export function commitKey(note: string, mode: "Major" | "Minor"): void {
	mutateActiveSong((song) => setSongKey(song, note, mode, "user", 1));
}

export function setStemRole(id: string, role: string): void {
	mutateActiveSong((song) => {
		changeHeardStems(song, () =>
			changeStem(song, id, (stem) => {
				stem.role = role;
				stem.isRoleGuessed = false;
			}),
		);
	});
}

/** The automatic mix leaves the level alone from now on. */
export function setStemVolume(id: string, volumeDb: number): void {
	mutateActiveSong((song) => {
		changeStem(song, id, (stem) => Object.assign(stem, { volumeDb, volumeDbSource: "manual" }));
	});
}

/** Back to the level that the automatic mix chose. */
export function resetStemVolume(id: string): void {
	mutateActiveSong((song) => {
		changeStem(song, id, (stem) => {
			Object.assign(stem, { volumeDb: stem.volumeDbAuto ?? 0, volumeDbSource: "auto" });
		});
	});
}

export function toggleStemMute(id: string): void {
	mutateActiveSong((song) => {
		const silent = silentStems(song);
		changeHeardStems(song, () =>
			changeStem(song, id, (stem) => {
				stem.muted = !silent.has(stem);
			}),
		);
	});
}

/** The analysis is outdated once it would hear something else: no guide, nor the click that came with the song. */
export function changeHeardStems(song: SetlistSong, change: () => void): void {
	const before = describeHeard(song);
	changeStems(song, change);
	if (describeHeard(song) !== before) markAnalysisStale(song);
}

/** What an analysis would hear. */
export function describeHeard(song: SetlistSong): string {
	const heard = stemsToAnalyse(song);
	return JSON.stringify(heard.map(({ path, role, fileModifiedMs }) => [path, role, fileModifiedMs]));
}

export function markAnalysisStale(song: SetlistSong): void {
	if (songIsAnalyzed(song)) song.analysisStale = true;
}

function changeStem({ stems }: SetlistSong, id: string, change: (stem: SetlistStem) => void): void {
	const stem = stems.find((candidate) => candidate.id === id);
	if (stem) change(stem);
}

/** A song of its own gap begins with the project's. */
export function togglePlacementOverride(): void {
	mutateActiveSong((song) => {
		song.placementGapBars = song.placementGapBars == null ? state.project.settings.songGapBars : null;
		noteGapSet(song, state.songs);
	});
}

export function clearPlacementOverride(): void {
	mutateActiveSong((song) => {
		song.placementGapBars = null;
	});
}

/** 0 is seamless, less overlaps with the song before. */
export function setPlacementGap(entry: string): void {
	mutateActiveSong((song) => {
		song.placementGapBars = enteredWhole(entry, -16, 64) ?? song.placementGapBars ?? 0;
		noteGapSet(song, state.songs);
	});
}

export function setClick(options: Partial<ClickOptions>): void {
	mutateActiveSong((song) => {
		song.click = { ...song.click, ...options };
		settleOwnClick(song);
	});
}

export function setIntroCue(isOn: boolean): void {
	mutateActiveSong((song) => {
		song.introCue = isOn;
	});
}

export function setAbleSetOption(option: "writeSectionLocators" | "nosong", isOn: boolean): void {
	mutateActiveSong((song) => {
		song.ableSet = { ...song.ableSet, [option]: isOn };
	});
}

/** Only AbleSet's own colours; an empty entry takes the colour away. */
export function setAsetColor(entry: string): void {
	const color = entry.trim().toLowerCase();
	if (color === "" || ABLESET_COLOR_NAMES.includes(color)) setAbleSetValue("color", color);
}

export function setAsetDesc(entry: string): void {
	setAbleSetValue("description", entry.trim());
}

/** Words with or without "#", with blanks or commas between them. */
export function setAsetTags(entry: string): void {
	const words = entry.split(/[\s,]+/).map((word) => word.replace(/^#/, ""));
	setAbleSetValue("tags", words.filter(Boolean).slice(0, MOST_TAGS));
}

/** An empty value takes the option away. */
function setAbleSetValue<Option extends "color" | "description" | "tags">(
	option: Option,
	value: NonNullable<AbleSetOptions[Option]>,
): void {
	mutateActiveSong((song) => {
		const { [option]: _replaced, ...others }: AbleSetOptions = song.ableSet ?? {};
		song.ableSet = value.length > 0 ? { ...others, [option]: value } : others;
	});
}
