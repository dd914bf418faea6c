import type { StemRole } from "../analysis/stems/stemRoles.ts";
import { isReferenceRole } from "../analysis/stems/stemTempoOrder.ts";
import { type Message, tell } from "../core/messages.ts";
import { roundTo } from "../core/numbers.ts";
import type { HeardClick, StemMeasurement } from "../core/project/songModel.ts";
import { meterBeatsForSong } from "../core/sections/sectionGrid.ts";
import { formatDurationMSS } from "../live-set/ableSetNotation.ts";
import {
	AUDIBLE_OFFSET_SECONDS,
	barsIn,
	isMultiple,
	lastsLikeCount,
	SHORTEST_COUNT_BARS,
	type SongInBars,
} from "./countMeasures.ts";
import { meterPulseGrid } from "./pulseGrid.ts";
import { findStemsAtOtherTempo } from "./stemsAtOtherTempo.ts";

interface SongWithClick extends SongInBars {
	title: string;
	durationSeconds: number;
	/** Whether the set makes a click, unless the song brings one. */
	clickOn: boolean;
	/** Of the count before its files. */
	countInBars: number;
	heardClick: HeardClick;
	/** Whether the user has chosen cues for its sections. */
	hasSectionCues: boolean;
}

interface StemOfSong {
	fileName: string;
	role: StemRole;
	muted: boolean;
	/** Of its last sound; 0 where that is not known. */
	endSeconds: number;
	/** With the silence at its end. */
	durationSeconds: number | null;
	/** What the engine measured in it, if anything. */
	audioAnalysis?: Partial<StemMeasurement>;
}

/** A bar or two, less the last beat. What is struck by hand keeps no tempo for so long. */
const LEAST_STEPS_OF_TEMPO = 6;
/** Nobody hears a smaller difference between a count and what follows. */
const SAME_TEMPO = 0.03;
/** Many clicks end on purpose, before a free ending. */
const USUAL_END_BARS = 4;
/** Few play before their own drums, and what was heard as four bars of three quarters may be two of six eighths. */
const LONGEST_COUNT_TO_DRUMS_BARS = 4.9;

/**
 * Where the click leaves the band alone or plays beside the music or one of its stems, where others hear one, too, and
 * where the band does not hear the cues that were chosen for it, or hears them late.
 */
export function findClickFaults(song: SongWithClick, stems: readonly StemOfSong[]): Message[] {
	return [
		...findClickForAll(song, stems),
		...findClickOfBandFaults(song, stems),
		...findStemsCutOff(song, stems),
		// In a medley, a stem may play in one part only.
		...(song.heardClick.isLost ? [] : findStemsAtOtherTempo(song, soundingMusic(stems))),
		...findFaultsOfCount(song, stems),
		...findFaultsOfCues(song, stems),
	];
}

/** A song's own guide is the only voice. The generated one follows the beats of a click file, also of a muted one. */
function findFaultsOfCues(song: SongWithClick, stems: readonly StemOfSong[]): Message[] {
	const { title, clickOn, heardClick, hasSectionCues } = song;
	if (!hasSectionCues) return [];
	const guide = stems.find(({ role, muted }) => role === "cue" && !muted);
	if (guide) return [tell("guide_instead_of_cues", { song: title, file: guide.fileName })];
	const click = stems.find(({ role }) => role === "click");
	const { clickBeats, clickFits } = click?.audioAnalysis ?? {};
	const isMade = clickOn && click?.muted !== false;
	const staysWithMusic = !heardClick.isLost || (clickBeats && clickFits !== false);
	// Of a generated click that leaves the music, the song is told already.
	return isMade || staysWithMusic ? [] : [tell("cues_lose_music", { song: title })];
}

function findFaultsOfCount(song: SongWithClick, stems: readonly StemOfSong[]): Message[] {
	const { title, clickOn, countInBars, heardClick, hasSectionCues } = song;
	const { clickSeconds, firstBarSeconds, isGuess, musicSeconds } = heardClick.opening;
	const sounds = (sought: StemRole) => stems.some(({ role, muted }) => role === sought && !muted);
	const hasClick = sounds("click");
	// Beside the music, the generated click counts nobody in, and who has switched it off for that leaves it so.
	const isBeside = findFaultsOfMadeClick(song, stems).some(({ code }) => code !== "click_of_other_music");
	if (!hasClick && isBeside) return [];
	// The count of the set ends at the first bar. Without one, the whole beginning is silent.
	const silentSeconds = musicSeconds - (countInBars > 0 ? firstBarSeconds : 0);
	const longestBars = sounds("drums") ? LONGEST_COUNT_TO_DRUMS_BARS : undefined;
	const shortestBars = hasClick || countInBars > 0 ? undefined : SHORTEST_COUNT_BARS;
	// The band's own may begin with the music.
	const isLed = clickOn || (hasClick && clickSeconds < musicSeconds - AUDIBLE_OFFSET_SECONDS);
	const isCountedTwice = isLed && countInBars > 0 && lastsLikeCount(silentSeconds, song, { longestBars });
	const isNotCountedIn = !isLed && !sounds("cue") && lastsLikeCount(silentSeconds, song, { shortestBars });
	// A wrong bar misleads nobody where the set counts nothing.
	const isCounted = countInBars > 0 || hasSectionCues || (clickOn && !hasClick);
	return [
		...(isCountedTwice ? [tell("counted_in_twice", { song: title })] : []),
		...(isNotCountedIn ? [tell("not_counted_in", { song: title })] : []),
		...(isGuess && isCounted ? [tell("first_bar_guessed", { song: title })] : []),
	];
}

/** Playbacks for small shows have the click on one side and the music on the other. */
function findClickForAll({ title }: SongWithClick, stems: readonly StemOfSong[]): Message[] {
	return stems
		.filter(({ muted, audioAnalysis }) => !muted && audioAnalysis?.clickOnOneSide)
		.map(({ fileName: file }) => tell("click_on_one_side", { song: title, file }));
}

function findClickOfBandFaults(song: SongWithClick, stems: readonly StemOfSong[]): Message[] {
	const { title, clickOn, heardClick } = song;
	const sounding = stems.filter(({ muted }) => !muted);
	const ownClick = sounding.find(({ role }) => role === "click");
	if (!ownClick && clickOn)
		return [...findFaultsOfMadeClick(song, stems), ...findClickAfterMusic(song, stems)];
	const { strayFile } = heardClick;
	if (!ownClick) return strayFile ? [tell("no_click_fits", { song: title, file: strayFile })] : [];
	const { fileName: file, endSeconds, audioAnalysis } = ownClick;
	const about = { song: title, file };
	if (audioAnalysis?.clickFits === false) return [tell("click_leaves_music", about)];
	const time = formatDurationMSS(endSeconds) ?? "";
	const early = clickOn ? "click_ends_early" : "only_click_ends_early";
	return [
		...findFaultsOfBeats(song, ownClick),
		...(endsEarly(endSeconds, endOfMusic(stems), song)
			? [tell(heardClick.isLost ? "changing_click_ends_early" : early, { ...about, time })]
			: []),
	];
}

/** Sections, cues and the count follow the beats of a click, unless it keeps another tempo than the song has. */
function findFaultsOfBeats(song: SongWithClick, { fileName: file, audioAnalysis }: StemOfSong): Message[] {
	const { title, bpm, heardClick } = song;
	const { missedBpm } = heardClick;
	if (missedBpm) return [tell("bars_at_other_tempo", { song: title, bpm, heard: missedBpm })];
	if (audioAnalysis?.clickLiesBeside) return [tell("own_click_beside_music", { song: title, file })];
	const heard = findOtherFirstTempo(song, audioAnalysis);
	return heard ? [tell("counted_in_at_other_tempo", { song: title, bpm, heard })] : [];
}

/** The tempo in which the band's click begins, where the set counts to it in another one; else null. */
function findOtherFirstTempo(song: SongWithClick, click?: StemOfSong["audioAnalysis"]): number | null {
	const { bpm, meter, clickOn, countInBars, heardClick } = song;
	const [first, last, steps] = click?.clickBeats?.[0] ?? [0, 0, 0];
	const isLedTo = countInBars > 0 || (clickOn && barsIn(heardClick.opening.clickSeconds, song) > 1);
	if (!isLedTo || steps < LEAST_STEPS_OF_TEMPO) return null;
	const { pulseBeats } = meterPulseGrid(meter, meterBeatsForSong(song));
	const struckBpm = (60 * steps) / (last - first);
	// Some clicks strike eighths.
	const heard =
		(pulseBeats * struckBpm) / Math.max(1, Math.round(struckBpm / (click?.tempoBpm ?? struckBpm)));
	// The set may count every second beat, or their halves.
	const times = Math.max(heard / bpm, bpm / heard);
	return Math.abs(times / Math.round(times) - 1) > SAME_TEMPO ? roundTo(1, heard) : null;
}

function findFaultsOfMadeClick(song: SongWithClick, stems: readonly StemOfSong[]): Message[] {
	const { title, bpm } = song;
	const { isLost, missedMeter, missedBpm: heard, strayFile: file, offsetSeconds } = song.heardClick;
	if (isLost) return [tell("click_loses_music", { song: title })];
	if (missedMeter) return [tell("click_in_other_meter", { song: title, heard: missedMeter })];
	if (heard) return [tell("click_at_other_tempo", { song: title, bpm, heard })];
	if (file) return [tell("click_of_other_music", { song: title, file, bpm })];
	if (!isOnBeats(offsetSeconds, song)) return [tell("click_beside_music", { song: title })];
	const isUnsure = offsetSeconds === null && beginsBetweenBeats(song, stems);
	return isUnsure ? [tell("click_may_lie_between", { song: title })] : [];
}

/**
 * Without a click, the place of the beats is only known to half of one. Where most stems begin is a hint: a single one
 * may have a pick-up, or play off the beat as in reggae.
 */
function beginsBetweenBeats(song: SongWithClick, stems: readonly StemOfSong[]): boolean {
	const music = soundingMusic(stems);
	const between = music.filter(({ audioAnalysis }) => {
		const beats = ((audioAnalysis?.firstSoundSeconds ?? 0) * song.bpm) / 60;
		return Math.abs((beats % 1) - 0.5) < 0.15;
	});
	const isSoon = barsIn(song.heardClick.opening.musicSeconds, song) < SHORTEST_COUNT_BARS;
	return isSoon && between.length > music.length / 2;
}

/** The band's click may count only every second beat. */
function isOnBeats(offsetSeconds: number | null | undefined, { bpm }: SongInBars): boolean {
	return isMultiple(offsetSeconds ?? 0, 60 / bpm);
}

/** Without drums, a song is as long as its full mix, also if that is silent. */
function findClickAfterMusic(song: SongWithClick, stems: readonly StemOfSong[]): Message[] {
	const musicEnd = endOfMusic(stems);
	const isInSong = (seconds: number) =>
		seconds < song.durationSeconds + 1 && endsEarly(musicEnd, seconds, song);
	const mix = stems.find(
		({ role, muted, durationSeconds }) => role === "master" && muted && isInSong(durationSeconds ?? 0),
	);
	return mix ? [tell("click_outlasts_music", { song: song.title, file: mix.fileName })] : [];
}

/** Music fades or ends with a bar, and so do loops. */
function findStemsCutOff(song: SongWithClick, stems: readonly StemOfSong[]): Message[] {
	const musicEnd = endOfMusic(stems);
	const isCutOff = ({ audioAnalysis }: StemOfSong) => {
		const { lastSoundSeconds, durationSeconds } = audioAnalysis ?? {};
		if (!lastSoundSeconds || !durationSeconds || !endsEarly(durationSeconds, musicEnd, song)) return false;
		const endsInSound = durationSeconds - lastSoundSeconds < AUDIBLE_OFFSET_SECONDS;
		return endsInSound && !isMultiple(durationSeconds, (meterBeatsForSong(song) * 60) / song.bpm);
	};
	return soundingMusic(stems)
		.filter(isCutOff)
		.map(({ fileName: file }) => tell("stem_truncated", { song: song.title, file }));
}

function endOfMusic(stems: readonly StemOfSong[]): number {
	return Math.max(...soundingMusic(stems).map(({ endSeconds }) => endSeconds));
}

function soundingMusic(stems: readonly StemOfSong[]): StemOfSong[] {
	return stems.filter(({ role, muted }) => !muted && !isReferenceRole(role));
}

function endsEarly(endSeconds: number, lastSeconds: number, song: SongInBars): boolean {
	return endSeconds > 0 && barsIn(lastSeconds - endSeconds, song) > USUAL_END_BARS;
}
