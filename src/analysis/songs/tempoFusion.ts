import { numberOr, roundTo } from "../../core/numbers.ts";
import type { AudioEngineFileResult } from "../engine/engineRecords.ts";

/** What the engine measured in a stem, with the stem's role label. */
export interface StemResult extends AudioEngineFileResult {
	assignedStemSlot?: string | null;
	role?: string | null;
}

export interface TempoAggregate {
	bpm: number | null;
	confidence: number;
	/** "click_onset_regression", "none", or the rule that decided. */
	source: string;
	/** How many estimates speak for the tempo. */
	agreementCount: number;
	/** The tempos behind the decision. */
	samples: number[];
}

export interface FusedTempo extends TempoAggregate {
	/** At most three other readings of the beat for the user to choose from. */
	alternatives: number[];
	/** Why it was decided so. */
	fusion: { anchored: "click" } | FusionDetails | null;
}

export interface FusionDetails {
	familyCount: number;
	/** The winning family's share of all weight, and the chosen level's share of its family. */
	famShare: number;
	levelShare: number;
	conflicted: boolean;
	/** No second estimate, or no second method, confirms the tempo. */
	soloWitness: boolean;
	levelRule: LevelRule;
	/** "beat_this:drums" */
	winnerSources: string[];
}

type LevelRule = "metronomic_witness" | "cross_engine" | "performance_band" | "weight";

/** One method's estimate of one stem's tempo. */
export interface TempoCandidate {
	bpm: number;
	weight: number;
	source: "librosa" | "beat_this";
	role: string;
	/** How much the beat intervals vary; only "beat_this" tells. */
	ibiCv?: number | null;
	/** The engine's own second method found the same. */
	isChecked?: boolean;
}

/** Estimates of about one tempo, or of tempos that are one but for doubling and halving. */
export interface TempoGroup {
	/** The weighted mean of its members. */
	bpm: number;
	score: number;
	members: TempoCandidate[];
}

const RATIO_TOL = 0.04;
const AGREEMENT_TOL = 0.001;
const CLICK_CONF = 0.98;
const CONFLICT_CAP = 0.65;
const CONFLICT_RATIO = 0.6;
const MIN_FAM_SHARE = 0.55;
const INAUDIBLE_SECONDS = 0.01;
const USUAL_SONG_SECONDS = 240;
const METRONOMIC_IBI_CV = 0.05;
const NON_CLICK_CAP = 0.85;
const SOLO_CAP = 0.6;

const NO_TEMPO: FusedTempo = {
	bpm: null,
	confidence: 0,
	source: "none",
	agreementCount: 0,
	samples: [],
	alternatives: [],
	fusion: null,
};

/** Decides a song's tempo from every estimate for every stem. A measured click needs no vote. */
export function fuseTempo(stemResults: readonly StemResult[]): FusedTempo {
	const { candidates, clickAnchor } = collectTempoCandidates(stemResults);
	if (clickAnchor) {
		const bpm = toHundredths(clickAnchor.bpm);
		return {
			bpm,
			confidence: Math.min(CLICK_CONF, clickAnchor.confidence),
			source: "click_onset_regression",
			agreementCount: 1,
			samples: [bpm],
			alternatives: octavesOf(clickAnchor.bpm).map(toHundredths),
			fusion: { anchored: "click" },
		};
	}
	const families = clusterOctaveFamilies(candidates);
	const [family, rivalFamily] = families;
	const levels = family ? voteLevel(family) : [];
	const choice = chooseLevel(levels);
	if (!family || !choice) return NO_TEMPO;
	const { level, rule } = choice;
	const rivalLevel = levels.find((other) => other !== level);

	const famShare = shareOf(family.score, weightOf(candidates));
	const levelShare = shareOf(level.score, family.score);
	const conflicted =
		rivals(rivalFamily, family) ||
		rivals(rivalLevel, level) ||
		(families.length > 1 && famShare < MIN_FAM_SHARE);
	const isConfirmed = hasBothSources(candidates) || level.members.some(({ isChecked }) => isChecked);
	const soloWitness = level.members.length < 2 || !isConfirmed;
	const confidence = Math.min(
		0.35 + 0.45 * famShare + 0.2 * levelShare,
		conflicted ? CONFLICT_CAP : NON_CLICK_CAP,
		soloWitness ? SOLO_CAP : NON_CLICK_CAP,
	);

	const alternatives = rivalLevel ? [rivalLevel.bpm] : octavesOf(level.bpm);
	const rivalTempo = rivalFamily && voteLevel(rivalFamily)[0]?.bpm;
	if (rivalTempo && !alternatives.some((bpm) => sameLevel(bpm, rivalTempo))) alternatives.push(rivalTempo);

	return {
		bpm: toHundredths(wholeTempo(steadyTempo(level.members), lengthOf(stemResults))),
		confidence: toHundredths(confidence),
		source: conflicted ? "tempo_fusion:conflict" : "tempo_fusion:consensus",
		agreementCount: level.members.length,
		samples: level.members.map(({ bpm }) => toHundredths(bpm)),
		alternatives: alternatives.map(toHundredths),
		fusion: {
			familyCount: families.length,
			famShare: toHundredths(famShare),
			levelShare: toHundredths(levelShare),
			conflicted,
			soloWitness,
			levelRule: rule,
			winnerSources: level.members.map(({ source, role }) => `${source}:${role || "?"}`),
		},
	};
}

interface ClickAnchor {
	bpm: number;
	confidence: number;
}

export function collectTempoCandidates(stemResults: readonly StemResult[]): {
	candidates: TempoCandidate[];
	clickAnchor: ClickAnchor | null;
} {
	const candidates: TempoCandidate[] = [];
	let clickAnchor: ClickAnchor | null = null;
	for (const result of stemResults.filter(({ ok }) => ok !== false)) {
		const role = tempoRoleOf(result);
		const bpm = usableTempo(result.tempoBpm);
		const beatThisBpm = usableTempo(result.beatThisBpm);
		const isClick =
			result.tempoSource === "click_onset_regression" &&
			(role.includes("click") || result.clickDetected === true);
		if (isClick && bpm) {
			const confidence = numberOr(result.tempoConfidence, CLICK_CONF);
			if (!clickAnchor || confidence > clickAnchor.confidence) clickAnchor = { bpm, confidence };
			continue;
		}
		if (bpm) {
			const weight = librosaWeight(result, role);
			const isChecked = result.tempoMethodsAgreed === true;
			candidates.push({ bpm, weight, source: "librosa", role, isChecked });
		}
		if (beatThisBpm) {
			const weight = beatThisWeight(result, role);
			const ibiCv = numberOr(result.beatThisIbiCv, null);
			candidates.push({ bpm: beatThisBpm, weight, source: "beat_this", role, ibiCv });
		}
	}
	return { candidates, clickAnchor };
}

/** By what a role's label contains, how much each method's estimate for such a stem counts. */
const WEIGHTS_BY_ROLE = [
	{ words: ["drum", "kick", "beat"], librosa: 1, beatThis: 2 },
	{ words: ["808", "bass", "instrumental", "synthbass"], librosa: 0.7, beatThis: 1.5 },
	{ words: ["lead", "vox", "vocal", "bgv", "adlib", "choir", "back"], librosa: 0.5, beatThis: 0.75 },
];
const OTHER_WEIGHTS = { librosa: 0.5, beatThis: 1 };

function weightsOf(role: string) {
	return WEIGHTS_BY_ROLE.find(({ words }) => words.some((word) => role.includes(word))) ?? OTHER_WEIGHTS;
}

function librosaWeight(result: StemResult, role: string): number {
	return weightsOf(role).librosa * numberOr(result.tempoConfidence, 0.5);
}

/** An even pulse counts most. */
function beatThisWeight(result: StemResult, role: string): number {
	return weightsOf(role).beatThis / (1 + 2 * Math.max(0, numberOr(result.beatThisIbiCv, 2)));
}

/** The role label in lower case. */
export function tempoRoleOf({ assignedStemSlot, role }: StemResult): string {
	return (assignedStemSlot ?? role ?? "").toLowerCase();
}

function usableTempo(value: unknown): number | null {
	const bpm = numberOr(value, 0);
	return bpm > 20 && bpm < 400 ? bpm : null;
}

/** Heaviest first. */
export function clusterOctaveFamilies(candidates: readonly TempoCandidate[]): TempoGroup[] {
	return cluster(candidates, canonicalBase);
}

/** The concrete tempos inside a family, heaviest first. */
function voteLevel(family: TempoGroup): TempoGroup[] {
	return cluster(family.members, (bpm) => bpm);
}

function cluster(candidates: readonly TempoCandidate[], tempoOf: (bpm: number) => number): TempoGroup[] {
	const groups: TempoGroup[] = [];
	for (const candidate of candidates) {
		const bpm = tempoOf(candidate.bpm);
		const group = groups.find((other) => sameLevel(other.bpm, bpm));
		if (!group) {
			groups.push({ bpm, score: candidate.weight, members: [candidate] });
			continue;
		}
		const score = group.score + candidate.weight;
		if (score > 0) group.bpm = (group.bpm * group.score + bpm * candidate.weight) / score;
		group.score = score;
		group.members.push(candidate);
	}
	return groups.sort((a, b) => b.score - a.score);
}

/**
 * The tempo on which most of the weight agrees. A stem that is heard a little off, a bass for example, must
 * not pull the click away from the drums: half a percent is more than a second by the end of a song.
 */
function steadyTempo(members: readonly TempoCandidate[]): number {
	const camps = members.map((member) =>
		members.filter(({ bpm }) => Math.abs(bpm / member.bpm - 1) <= AGREEMENT_TOL),
	);
	const [camp = []] = camps.toSorted((a, b) => weightOf(b) - weightOf(a));
	const weight = weightOf(camp);
	const mean = camp.reduce((sum, member) => sum + member.bpm * member.weight, 0) / weight;
	return weight > 0 ? mean : (camp[0]?.bpm ?? 0);
}

/** Studios work at whole and half tempos; where nobody could hear the difference by the end, it is that one. */
function wholeTempo(bpm: number, songSeconds: number | null): number {
	const whole = Math.round(bpm * 2) / 2;
	return Math.abs(whole / bpm - 1) * (songSeconds ?? USUAL_SONG_SECONDS) < INAUDIBLE_SECONDS ? whole : bpm;
}

/** Music can be heard at half or double its tempo. Whoever wrote a tempo into the file names knows which it is. */
export function countedAsNamed(bpm: number, namedBpm: number | null | undefined): number {
	if (!namedBpm) return bpm;
	return [bpm / 2, bpm * 2].find((tempo) => Math.abs(tempo / namedBpm - 1) < 0.03) ?? bpm;
}

function lengthOf(stemResults: readonly StemResult[]): number | null {
	const lengths = stemResults.map(({ durationSeconds }) => numberOr(durationSeconds, 0));
	return Math.max(0, ...lengths) || null;
}

/** The tempo doubled or halved until it lies between 60·√2 and 120·√2. */
function canonicalBase(bpm: number): number {
	let base = bpm;
	while (base >= 120 * Math.SQRT2) base /= 2;
	while (base < 60 * Math.SQRT2) base *= 2;
	return base;
}

export function sameLevel(a: number, b: number): boolean {
	return Math.abs(a - b) / Math.max(a, b) < RATIO_TOL;
}

/**
 * Which of a family's tempos is the beat: the first rule that names one decides. A slow beat is a beat too:
 * the usual range decides only between tempos that weigh about the same, and where no drums were heard.
 */
function chooseLevel(levels: readonly TempoGroup[]): { level: TempoGroup; rule: LevelRule } | null {
	const confirmed = levels.filter(({ members }) => hasBothSources(members));
	const ofDrums = levels.find(({ members }) => members.some(({ role }) => role.includes("drum")));
	const [heaviest] = levels;
	const playable = levels.find(
		(level) => level.bpm >= 95 && level.bpm <= 185 && heaviest && rivals(level, heaviest),
	);
	const choices: [LevelRule, TempoGroup | undefined][] = [
		["metronomic_witness", onlyOne(levels.filter(({ members }) => members.some(isMetronomic)))],
		["cross_engine", onlyOne(confirmed)],
		["performance_band", confirmed.length === 0 && !ofDrums ? playable : undefined],
		["weight", ofDrums ?? heaviest],
	];
	for (const [rule, level] of choices) if (level) return { level, rule };
	return null;
}

function onlyOne(levels: readonly TempoGroup[]): TempoGroup | undefined {
	return levels.length === 1 ? levels[0] : undefined;
}

function isMetronomic({ ibiCv }: TempoCandidate): boolean {
	return typeof ibiCv === "number" && ibiCv < METRONOMIC_IBI_CV;
}

function hasBothSources(candidates: readonly TempoCandidate[]): boolean {
	return new Set(candidates.map(({ source }) => source)).size === 2;
}

function rivals(other: TempoGroup | undefined, leader: TempoGroup): boolean {
	return other !== undefined && other.score > CONFLICT_RATIO * leader.score;
}

function weightOf(candidates: readonly TempoCandidate[]): number {
	return candidates.reduce((total, { weight }) => total + weight, 0);
}

function shareOf(part: number, whole: number): number {
	return part / (whole || 1);
}

function octavesOf(bpm: number): number[] {
	return [bpm * 2, bpm / 2];
}

function toHundredths(value: number): number {
	return roundTo(2, value);
}
