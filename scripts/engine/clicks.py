"""The exact tempo of a metronome track and where its beats lie, from a line through the moments of its pulses."""

from dataclasses import dataclass

import numpy as np

SLOWEST_COUNT_BPM, FASTEST_COUNT_BPM = 40, 210
STEADY_SECONDS = 0.008
# From 500 Hz to 5 kHz, where a click cuts through the music; drums lie below, hi-hats above.
CLICK_BANDS = range(16, 34)
# Chords that ring until the next one may be as steady as a count.
LONGEST_CLICK_SECONDS = 0.2
SILENCE = 0.001
# Of the song's loudest moment. So loud may a guitar's amplifier be before the first note, or the click in the drums.
HUM = 0.02
# Enough to hear the tempo in which a click begins.
FIRST_PULSES = 8
# Enough to hear which of its pulses lie on a beat.
FEW_BARS = 32
# A share of the pulses: the sounds of a click come again and again, words that are spoken between them do not.
LEAST_OFTEN = 0.05
EVEN_SECONDS = 0.005
# By which part the steps of a band vary that plays at one tempo.
SAME_TEMPO = 0.03


@dataclass
class Click:
    # Of one that changes its tempo for good, the one in which it begins.
    bpm: float
    # The share of the pulses that lie on the line.
    steadiness: float
    # Nothing but short, piercing sounds without a break, and a different one for each bar.
    is_unmistakable: bool
    # How far its beats lie after those that are counted from the start of the file; before them when negative.
    offset_seconds: float
    # When it sounds on a beat, and when it does so with the sound that begins a bar.
    beats: np.ndarray
    accents: np.ndarray


@dataclass
class Line:
    """The even steps of a count, in seconds."""

    first: float
    step: float
    # The step on which each pulse lies.
    counts: np.ndarray
    # Which pulses lie on their step.
    steady: np.ndarray


class PeakLevels:
    """The highest sample of about every millisecond, and where in it the sound rises to that."""

    def __init__(self, rate):
        self.length = round(rate / 1000)
        self.per_second = rate / self.length
        self.rest = np.empty(0, np.float32)
        self.blocks = []
        self.rises = []

    def feed(self, mono):
        samples = np.concatenate([self.rest, np.abs(mono)])
        whole = len(samples) // self.length * self.length
        blocks = samples[:whole].reshape(-1, self.length)
        highest = blocks.max(axis=1)
        self.blocks.append(highest)
        self.rises.append((blocks >= highest[:, None] / 2).argmax(axis=1) / self.length)
        self.rest = samples[whole:]

    def result(self):
        return np.concatenate(self.blocks)

    def exactly(self, places):
        """Some clicks only count in, and a millisecond in two bars becomes a tenth of a second by the song's end."""
        return places + np.concatenate(self.rises)[places]

    def sound_range(self):
        """When the first sound begins and the last one ends, in seconds."""
        peaks = self.result()
        audible = np.flatnonzero(peaks > SILENCE)
        if len(audible) == 0:
            return None, None
        return first_sound(peaks, self.per_second, peaks.max()), (audible[-1] + 1) / self.per_second


def first_sound(peaks, per_second, loudest):
    """Of a file that stays below all that counts, its own loudest moment."""
    return np.argmax(peaks >= min(peaks.max(), max(SILENCE, HUM * loudest))) / per_second


def measure_click(peak_levels, levels, levels_per_second, is_named=False):
    """None when the pulses are no count. Only one that is named a click may change its tempo, or speak."""
    peaks, per_second = peak_levels.result(), peak_levels.per_second
    longest = round(LONGEST_CLICK_SECONDS * per_second)
    leaps = find_pulses(peaks, per_second)
    # One that the file's end cuts off sounds like no other.
    leaps = leaps[leaps < len(peaks) - longest]
    pulses = peak_levels.exactly(leaps) / per_second
    line = fit_line(pulses)
    if len(pulses) < 4 or (line is None and not is_named):
        return None

    starts = (leaps / per_second * levels_per_second).astype(int)
    spectra = np.array([levels[start : start + 5].mean(axis=0) for start in starts])
    sounds = tell_sounds_apart(10 * np.log10(spectra + 1e-6 * levels.max()))
    line = line or fit_beginning(pulses)
    if line is None:
        # With words between the pulses, nothing is even.
        often = comes_often(sounds)
        leaps, pulses, spectra, sounds = leaps[often], pulses[often], spectra[often], sounds[often]
        line = fit_line(pulses) or fit_beginning(pulses)
    if line is None:
        return None

    counted = sounds[: len(line.counts)]
    is_unmistakable = (
        len(pulses) >= 16
        and line.steady.all()
        and (np.diff(line.counts) == 1).all()
        and np.median(peaks[leaps + longest]) < 0.01 * peaks.max()
        and np.isin(spectra.argmax(axis=1), CLICK_BANDS).all()
        and any(len(here) == 1 for beats in range(3, 8) for _, here, _ in places_apart(counted, line.counts, beats))
    )
    parts, place, between = parts_of_beat(counted, line)
    is_beat = ~np.isin(sounds, between)
    if len(line.steady) == len(pulses):
        is_beat &= line.steady | comes_often(sounds)
    return Click(
        60 / line.step / parts,
        float(line.steady.mean()),
        bool(is_unmistakable),
        offset_seconds=nearest_to_zero(line.first + place * line.step, parts * line.step),
        beats=pulses[is_beat],
        accents=pulses[is_beat][find_accents(sounds[is_beat], spectra.argmax(axis=1)[is_beat])],
    )


def fit_line(pulses):
    """None when the pulses keep no tempo."""
    if len(pulses) < 4:
        return None
    steps = np.diff(pulses) / np.median(np.diff(pulses))
    # Rests and doubled beats keep their place in the count.
    counts = np.concatenate([[0], np.cumsum(np.round(2 * steps) / 2)])
    near = np.ones(len(pulses), bool)
    # A few that slow down at the end pull at the line, and leave it one after the other.
    for _ in range(6):
        step, first = np.polyfit(counts[near], pulses[near], 1)
        distances = abs(pulses - first - step * counts)
        near = distances <= max(STEADY_SECONDS, 2 * np.median(distances))
    steady = distances < STEADY_SECONDS
    return Line(first, step, counts, steady) if steady.sum() >= max(4, 0.8 * len(pulses)) else None


def fit_beginning(pulses):
    """The even steps in which a click begins that does not keep them. Where it wanders around one tempo, that counts."""
    if not is_even(pulses):
        return None
    _, _, even_steps = even_runs(pulses)[0]
    line = fit_line(pulses[: max(FIRST_PULSES, even_steps + 1)])
    steps = np.diff(pulses)
    usual_step = steps[abs(steps / np.median(steps) - 1) < 0.1].mean()
    if line and 8 * even_steps < len(pulses) and abs(usual_step / line.step - 1) < SAME_TEMPO:
        line.step = usual_step
    return line


def is_even(pulses):
    """Whether nearly every pulse comes after the same time as the one before, as those of a click do at any tempo."""
    steps = np.diff(pulses)
    return len(steps) > 2 * FIRST_PULSES and np.mean(abs(np.diff(steps)) < 0.1 * steps[1:]) > 0.9


def comes_often(sounds):
    return np.bincount(sounds)[sounds] >= max(2, LEAST_OFTEN * len(sounds))


def find_accents(sounds, pitches):
    """The beats that begin a bar, as far as they have a sound of their own."""
    times = np.bincount(sounds, minlength=1)
    accents = np.flatnonzero(times[sounds] < 0.7 * times.max())
    # In six eighths, two sounds may take turns. The higher one is the accent.
    if np.count_nonzero(times) == 2 and np.diff(sounds).all():
        accents = np.flatnonzero(sounds == sounds[pitches.argmax()])
    # Struck by hand, no two beats are the same.
    beats_between = np.bincount(np.diff(accents), minlength=1)
    is_regular = beats_between.argmax() > 1 and 2 * beats_between.max() > len(accents) - 1
    return accents if is_regular else accents[:0]


def find_pulses(peaks, per_second):
    """Where the level leaps to what is loud for this file from what was much quieter a moment ago."""
    attack, quiet = round(0.008 * per_second), round(0.03 * per_second)
    earlier = np.concatenate([np.zeros(attack + quiet, peaks.dtype), peaks[: len(peaks) - attack - 1]])
    recent = np.lib.stride_tricks.sliding_window_view(earlier, quiet).max(axis=1)
    leaps = np.flatnonzero((peaks > 0.1 * peaks.max()) & (peaks > 3 * recent[: len(peaks)]))
    return leaps[np.diff(leaps, prepend=-quiet) >= quiet]


def tell_sounds_apart(heard):
    """Numbers the different sounds, given in decibels by band, in the order in which they are first heard."""
    firsts, sounds = [], []
    for index, sound in enumerate(heard):
        alike = np.mean((heard[firsts] - sound) ** 2, axis=1) < 3**2
        if not alike.any():
            firsts.append(index)
            alike = np.append(alike, True)
        sounds.append(alike.argmax())
    return np.array(sounds)


def places_apart(sounds, counts, every):
    """Each first of every so many places that has sounds of its own, with these and the others."""
    for first in range(every):
        chosen = counts % every == first
        here, elsewhere = set(sounds[chosen]), set(sounds[~chosen])
        if here and not here & elsewhere:
            yield first, here, elsewhere


def parts_of_beat(sounds, line):
    """How many pulses make a beat, the first one on a beat, and the one sound that those in between have."""
    bpm = 60 / line.step
    # An odd bar changes the places.
    breaks = np.flatnonzero(np.diff(line.counts) != 1) + 1
    stretches = np.split(np.arange(len(sounds)), breaks)
    stretch = next((stretch for stretch in stretches if len(stretch) >= FIRST_PULSES), max(stretches, key=len))
    stretch = stretch[:FEW_BARS]
    for parts in (parts for parts in (2, 3, 4) if bpm / parts > SLOWEST_COUNT_BPM):
        for place, on_beat, between in places_apart(sounds[stretch], np.arange(len(stretch)), parts):
            if len(between) == 1 and (len(on_beat) > 1 or (parts == 2 and bpm > 140)):
                return parts, line.counts[stretch[0]] + place, list(between)
    # Metronomes strike each of six, nine or twelve eighths, and accent the first. Three that are no faster are a waltz.
    is_fast = bpm >= FASTEST_COUNT_BPM
    longest = len(stretch) // 2 if bpm / 3 > SLOWEST_COUNT_BPM else 0
    for eighths in range(3 if is_fast else 6, longest + 1, 3):
        for place, _, between in places_apart(sounds[stretch], np.arange(len(stretch)), eighths):
            if len(between) == 1:
                return 3, line.counts[stretch[0]] + place, []
    return (2 if is_fast else 1), 0, []


def nearest_to_zero(place, step):
    """The same place in the step that begins or ends at 0."""
    return place - np.round(place / step) * step


def even_runs(moments):
    """Each as its first and its last moment, and the number of even steps from one to the other."""
    runs = []
    while len(moments) > 0:
        end = min(2, len(moments))
        while end < len(moments) and lies_evenly(moments[: end + 1]):
            end += 1
        runs.append([round(float(moments[0]), 4), round(float(moments[end - 1]), 4), end - 1])
        moments = moments[end:]
    return runs


def lies_evenly(moments):
    return abs(moments - np.linspace(moments[0], moments[-1], len(moments))).max() < EVEN_SECONDS
