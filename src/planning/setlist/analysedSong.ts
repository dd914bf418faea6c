import type { AudioEngineFileResult } from "../../analysis/engine/engineRecords.ts";
import {
	type AggregatorOptions,
	aggregateSong,
	aggregateSongLoudness,
	type SongAnalysisVerdict,
} from "../../analysis/songs/audioResultAggregator.ts";
import { DETECTABLE_METERS, getMeter, type MeterWitness } from "../../analysis/songs/songMeter.ts";
import { countedAsNamed } from "../../analysis/songs/tempoFusion.ts";
import { isReferenceRole } from "../../analysis/stems/stemTempoOrder.ts";
import { createStemMeasurement, FALLBACK_BPM } from "../../core/project/songModel.ts";
import { replaceSections, sectionsLosingOptions } from "../../core/sections/sectionedSong.ts";
import { resolveSectionsAfterAnalysis } from "../../core/sections/sectionGuard.ts";
import { LONGEST_REST_BARS, lastsLikeCount, SHORTEST_COUNT_BARS } from "../countMeasures.ts";
import { applyAutoMixToSongStems } from "./automaticMix.ts";
import { tellsBeats } from "./changingClick.ts";
import { type HeardTempo, heardTempoInShow, ODD_METERS } from "./heardTempo.ts";
import { keepsBeats, settleOwnClick } from "./ownClick.ts";
import { roleInShow } from "./roleInShow.ts";
import { sectionGrid, sectionsBeyondEnd, sectionsInShow } from "./sectionsInShow.ts";
import { keepSectionsOnBars } from "./sectionsOfNewMix.ts";
import { mayNoLongerFit, noteThatItFits, SET_FOR_STEMS } from "./setByHand.ts";
import { changeStems, filesOfSong, type SetlistSong, type SetlistStem, setSongKey } from "./setlistSong.ts";
import { silentStems } from "./songMix.ts";
import { findOpening } from "./songOpening.ts";
import { musicStems, songIsAnalyzed } from "./songsToAnalyse.ts";

/** So much later than they are played do some instruments seem to begin. */
const SOFT_BEGINNING_SECONDS = 0.04;

interface MeasuredStem {
	stem: SetlistStem;
	result: AudioEngineFileResult;
}

/**
 * Writes what the engine found in a song's stems into the song. `stems` are those that it heard, in that
 * order. Where it found nothing, the file names have to do. What the user chose stays.
 */
export function applySongAnalysis(
	song: SetlistSong,
	stems: readonly SetlistStem[],
	resultsByPath: Readonly<Record<string, AudioEngineFileResult>> | null,
	{ tempoFusion = true }: AggregatorOptions = {},
): void {
	const results = new Map(Object.entries(resultsByPath ?? {}));
	const measured = stems.flatMap((stem): MeasuredStem[] => {
		const result = results.get(stem.path);
		return result && result.ok !== false ? [{ stem, result }] : [];
	});
	takeHints(song);
	if (measured.length === 0) {
		// What was heard before still holds, or the song still waits for its analysis.
		song.analysisSource ??= "hint";
		settleOwnClick(song);
		return;
	}
	song.analysisSource = "audio";
	// The import cannot read how long compressed files are, nor hear that one is a click.
	changeStems(song, () => {
		for (const { stem, result } of measured) applyStemMeasurement(stem, result);
		// Of an old click that was deleted, nobody wants to be told any more.
		const { ownClick } = song;
		if (ownClick && results.get(ownClick.path)?.ok === false) ownClick.audioAnalysis = undefined;
	});
	const verdict = aggregateSong(
		measured.map(({ stem: { role }, result }) => ({ ...result, assignedStemSlot: role, role })),
		{ tempoFusion },
	);
	song.analysisStale = false;
	const heardBpm = verdict.bpm && countedAsNamed(verdict.bpm, song.bpmHint);
	const heardMeter = takeMeter(song, measured, heardBpm);
	song.heard = { bpm: heardBpm, meter: heardMeter };
	if (heardBpm) takeTempo(song, verdict, heardBpm);
	Object.assign(song.heard, hearSteadiness(song, measured));
	settleOwnClick(song);
	song.clickOffsetSeconds = offsetOfBeats(measured);
	// A show that was rehearsed with a count keeps it.
	song.filesCountIn = song.filesCountIn !== false && beginsWithCount(song);
	takeKey(song, verdict);
	takeSections(song, verdict);
	for (const what of SET_FOR_STEMS) if (!mayNoLongerFit(song, what)) noteThatItFits(song, what);
	song.integratedLufs = loudnessOf(song, measured) ?? song.integratedLufs;
	applyAutoMixToSongStems(song);
}

/** A run that failed takes no tempo and no key away that was measured before or chosen by the user. */
function takeHints(song: SetlistSong): void {
	if (song.bpmHint && !songIsAnalyzed(song)) {
		song.bpm = song.bpmHint;
		song.bpmSource = "hint";
	}
	if (song.keyHint && song.keySource !== "audio" && song.keySource !== "user") {
		song.key = song.keyHint;
		song.keySource = "hint";
	}
}

/** A click that lasts knows it better than the music. */
function hearSteadiness(
	song: SetlistSong,
	measured: readonly MeasuredStem[],
): Pick<HeardTempo, "isSteady" | "losesClick"> {
	const results = measured.map(({ result }) => result);
	const click = results.find((result) => tellsBeats(song, result));
	const heard = { bpm: heardTempoInShow(song) ?? 0, offsetSeconds: click?.clickOffsetSeconds ?? 0 };
	const keepsTempo = click
		? keepsBeats(song, click, heard)
		: results.find((result) => typeof result.keepsTempo === "boolean")?.keepsTempo;
	return { isSteady: keepsTempo === true, losesClick: keepsTempo === false };
}

/** Of the band's click or, where none fits, of the music if all of it lies beside the song's beats. */
function offsetOfBeats(measured: readonly MeasuredStem[]): number | undefined {
	const click = measured.find(
		({ result }) => result.clickDetected && result.clickFits !== false && !result.clickLiesBeside,
	);
	if (click) return click.result.clickOffsetSeconds ?? undefined;
	const offsets = measured.flatMap(({ result }) => result.beatOffsetSeconds ?? []);
	return offsets.every((offset) => Math.abs(offset) > SOFT_BEGINNING_SECONDS) ? offsets[0] : undefined;
}

/** Of the music that sounds together: a silent full mix would count everything twice. */
function loudnessOf(song: SetlistSong, measured: readonly MeasuredStem[]): number | null {
	const silent = silentStems(song);
	const sounding = measured.filter(({ stem }) => !isReferenceRole(stem.role) && !silent.has(stem));
	return aggregateSongLoudness(sounding.map(({ result }) => result)).integratedLufs;
}

function takeTempo(song: SetlistSong, verdict: SongAnalysisVerdict, heardBpm: number): void {
	if (hasChosenTempo(song)) {
		song.tempoAlternatives = [heardBpm];
		return;
	}
	song.bpm = heardTempoInShow(song);
	song.bpmSource = "audio";
	song.bpmConfidence = verdict.bpmConfidence;
	song.bpmDecisionSource = verdict.bpmSource;
	const tempos = [verdict.bpm ?? [], verdict.tempoAlternatives].flat();
	song.tempoAlternatives = tempos.filter((tempo) => tempo !== heardBpm);
}

function hasChosenTempo({ bpm, bpmSource }: SetlistSong): boolean {
	return bpmSource === "user" && Boolean(bpm);
}

/**
 * By the vote that the build takes too: the click must count what the page shows, so no meter that it cannot. Gives
 * what was heard, whatever the user or a name says.
 */
function takeMeter(song: SetlistSong, measured: readonly MeasuredStem[], heardBpm: number | null): string {
	const witnesses = measured.map(({ stem, result }): MeterWitness => {
		const { fileName, durationSeconds = null } = stem;
		return { role: roleInShow(stem, song), fileName, durationSeconds, audioAnalysis: result };
	});
	const countedBpm = hasChosenTempo(song) ? song.bpm : (heardBpm ?? song.bpm);
	const { meter, meterSource } = getMeter(
		{ name: song.name, timeSignature: "" },
		witnesses,
		countedBpm ?? FALLBACK_BPM,
	);
	const isKnown = meterSource !== "default_4_4" && DETECTABLE_METERS.includes(meter);
	if (isKnown && song.timeSignatureSource !== "user") {
		song.timeSignature = meter;
		song.timeSignatureSource = "audio";
	}
	const isHeard = (isKnown || ODD_METERS.includes(meter)) && meterSource !== "filename_pattern";
	return isHeard ? meter : "4/4";
}

/**
 * Stems that are sold begin with a bar or two for their click and guide. Without drums, these may be bars that a band
 * plays with its drummer. Nobody counts between the beats of the music.
 */
function beginsWithCount(song: SetlistSong): boolean {
	const hasDrums = musicStems(song.stems).some((stem) => roleInShow(stem, song) === "drums");
	const hasClick = filesOfSong(song).some(({ role }) => role === "Click");
	const { firstBarSeconds, musicSeconds } = findOpening(song);
	const { bpm } = sectionGrid(song);
	const beats = ((song.clickOffsetSeconds ?? 0) * bpm) / 60;
	const isCounted = hasClick || Math.abs(beats - Math.round(beats)) < 0.25;
	const grid = { bpm, meter: song.timeSignature };
	const shortestBars = hasClick ? LONGEST_REST_BARS : SHORTEST_COUNT_BARS;
	return hasDrums && isCounted && lastsLikeCount(musicSeconds - firstBarSeconds, grid, { shortestBars });
}

function takeKey(song: SetlistSong, { key, keyMode, keyConfidence }: SongAnalysisVerdict): void {
	if (!key || song.keySource === "user") return;
	const mode = /min/i.test(keyMode ?? "") ? "Minor" : "Major";
	setSongKey(song, key.toUpperCase(), mode, "audio", keyConfidence);
}

function takeSections(song: SetlistSong, verdict: SongAnalysisVerdict): void {
	const decision = resolveSectionsAfterAnalysis(song, verdict.sections);
	if (decision.changed) song.detectedSections = decision.detectedSections;
	keepSectionsOnBars(song, decision.changed);
	if (!decision.changed || decision.protected) return;
	const detected = decision.sections;
	// Until the user has found another tempo for new stems, their bars are those that were heard.
	const heard = mayNoLongerFit(song, "tempo") ? { ...song, bpm: heardTempoInShow(song) } : song;
	const sections = [...sectionsInShow(heard, detected), ...sectionsBeyondEnd(heard, detected)];
	const { bpm, meterBeats } = sectionGrid(heard);
	const halfBarSeconds = (meterBeats * 30) / bpm;
	// In every mix, an analysis finds some sections a bar late or not at all, and a loop needs its own.
	if (sectionsLosingOptions(song, sections, halfBarSeconds).length > 0) return;
	Object.assign(song, replaceSections(song, { sections, flagOps: [] }));
}

/** A stem without measured loudness keeps the levels that it had. */
export function applyStemMeasurement(stem: SetlistStem, result: AudioEngineFileResult): void {
	const { durationSeconds, integratedLufs = null, peakDbfs = null, clickDetected } = result;
	if (durationSeconds) stem.durationSeconds = durationSeconds;
	if (stem.isRoleGuessed && clickDetected) stem.role = "Click";
	if (integratedLufs !== null) {
		stem.loudnessLufs = integratedLufs;
		stem.peakDbfs = peakDbfs;
	}
	stem.audioAnalysis = createStemMeasurement(result);
}
