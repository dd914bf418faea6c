"""The exact tempo of a metronome track and where its beats lie, from a line through the moments of its pulses."""

from dataclasses import dataclass, replace

import numpy as np

FASTEST_COUNT_BPM = 210
STEADY_SECONDS = 0.008
# From 500 Hz to 5 kHz, where a click cuts through the music; drums lie below, hi-hats above.
CLICK_BANDS = range(16, 34)
# Chords that ring until the next one may be as steady as a count.
LONGEST_CLICK_SECONDS = 0.2
SILENCE = 0.001
# Enough to hear the tempo in which a click begins.
FIRST_PULSES = 8


@dataclass
class Click:
    bpm: float
    # The share of the pulses that lie on the line.
    steadiness: float
    # Nothing but short, piercing sounds without a break, and a different one for each bar.
    is_unmistakable: bool
    # How far its beats lie after those that are counted from the start of the file; before them when negative.
    offset_seconds: float
    # Otherwise all of this is about the tempo in which it begins.
    keeps_tempo: bool = True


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
        audible = np.flatnonzero(self.result() > SILENCE)
        if len(audible) == 0:
            return None, None
        return audible[0] / self.per_second, (audible[-1] + 1) / self.per_second


def measure_click(peak_levels, levels, levels_per_second):
    """None when the pulses are no count."""
    peaks, peaks_per_second = peak_levels.result(), peak_levels.per_second
    leaps = find_pulses(peaks, peaks_per_second)
    # One that the file's end cuts off sounds like no other.
    leaps = leaps[leaps < len(peaks) - round(LONGEST_CLICK_SECONDS * peaks_per_second)]
    click = measure_count(leaps, peak_levels, levels, levels_per_second)
    if click is None and is_even(leaps):
        beginning = measure_count(leaps[:FIRST_PULSES], peak_levels, levels, levels_per_second)
        return beginning and replace(beginning, keeps_tempo=False)
    return click


def is_even(pulses):
    """Whether nearly every pulse comes after the same time as the one before, as those of a click do at any tempo."""
    steps = np.diff(pulses)
    return len(steps) > 2 * FIRST_PULSES and np.mean(abs(np.diff(steps)) < 0.1 * steps[1:]) > 0.9


def measure_count(leaps, peak_levels, levels, levels_per_second):
    """None when the pulses keep no tempo."""
    peaks, peaks_per_second = peak_levels.result(), peak_levels.per_second
    longest = round(LONGEST_CLICK_SECONDS * peaks_per_second)
    if len(leaps) < 4:
        return None
    pulses = peak_levels.exactly(leaps)
    steps = np.diff(pulses) / np.median(np.diff(pulses))
    # Rests and doubled beats keep their place in the count.
    counts = np.concatenate([[0], np.cumsum(np.round(2 * steps) / 2)])
    steady = np.ones(len(pulses), bool)
    for _ in range(3):
        beat, first = np.polyfit(counts[steady], pulses[steady], 1)
        steady = np.abs(pulses - first - beat * counts) < STEADY_SECONDS * peaks_per_second
        if steady.sum() < max(4, 0.8 * len(pulses)):
            return None

    starts = (leaps / peaks_per_second * levels_per_second).astype(int)
    spectra = np.array([levels[start : start + 5].mean(axis=0) for start in starts])
    sounds = tell_sounds_apart(10 * np.log10(spectra + 1e-6 * levels.max()))
    bpm = 60 * peaks_per_second / beat
    is_unmistakable = (
        len(pulses) >= 16
        and steady.all()
        and (np.diff(counts) == 1).all()
        and np.median(peaks[leaps + longest]) < 0.01 * peaks.max()
        and np.isin(spectra.argmax(axis=1), CLICK_BANDS).all()
        and any(len(places_apart(sounds, counts, beats)[1]) == 1 for beats in range(3, 8))
    )
    parts, place = parts_of_beat(sounds, counts, bpm)
    return Click(
        bpm / parts,
        float(steady.mean()),
        bool(is_unmistakable),
        offset_seconds=nearest_to_zero(first + place * beat, parts * beat) / peaks_per_second,
    )


def find_pulses(peaks, per_second):
    """Where the level leaps to what is loud for this file from what was much quieter a moment ago."""
    attack, quiet = round(0.008 * per_second), round(0.03 * per_second)
    earlier = np.concatenate([np.zeros(attack + quiet, peaks.dtype), peaks[: len(peaks) - attack - 1]])
    recent = np.lib.stride_tricks.sliding_window_view(earlier, quiet).max(axis=1)
    leaps = np.flatnonzero((peaks > 0.1 * peaks.max()) & (peaks > 3 * recent[: len(peaks)]))
    return leaps[np.diff(leaps, prepend=-quiet) >= quiet]


def tell_sounds_apart(heard):
    """Numbers the different sounds, given in decibels by band, in the order in which they are first heard."""
    known = []
    sounds = []
    for sound in heard:
        alike = [np.sqrt(np.mean((sound - other) ** 2)) < 3 for other in known]
        if not any(alike):
            known.append(sound)
            alike.append(True)
        sounds.append(alike.index(True))
    return np.array(sounds)


def places_apart(sounds, counts, every):
    """The first of every so many places, the sounds there and the others, if none is in both; else empty sets."""
    for first in range(every):
        chosen = counts % every == first
        here, elsewhere = set(sounds[chosen]), set(sounds[~chosen])
        if not here & elsewhere:
            return first, here, elsewhere
    return 0, set(), set()


def parts_of_beat(sounds, counts, bpm):
    """How many pulses make a beat, and the first one on a beat: those in between have one sound of their own."""
    for parts in (2, 3, 4):
        place, on_beat, between = places_apart(sounds, counts, parts)
        if len(between) == 1 and (len(on_beat) > 1 or (parts == 2 and bpm > 140)):
            return parts, place
    return (2 if bpm > FASTEST_COUNT_BPM else 1), 0


def nearest_to_zero(place, step):
    """The same place in the step that begins or ends at 0."""
    return place - round(place / step) * step
