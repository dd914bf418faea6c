"""What the stems of a song tell together, where each alone would tell too little."""

from __future__ import annotations

from dataclasses import dataclass

import numpy as np

from .harmony import measure_key
from .loudness import integrated_loudness
from .meter import count_eighths, measure_meter
from .rhythm import find_beat, find_echoes, self_likeness
from .steadiness import keeps_tempo
from .structure import measure_sections

# A song without a pulse changes in the time of a usual bar.
USUAL_BPM, USUAL_BEATS = 120, 4
# How little the tempo of a song differs from stem to stem.
SAME_TEMPO = 0.005


@dataclass
class Stem:
    """What its song needs of a stem. Pictures come with the number of their rows in a second."""

    is_full_mix: bool
    duration: float
    energies: np.ndarray
    peaks: tuple[np.ndarray, float]
    levels: tuple[np.ndarray, float]
    notes: tuple[np.ndarray, float]
    # None for sound without notes, and for sound in which nothing strikes.
    note_use: np.ndarray | None
    # By band.
    onsets: np.ndarray | None
    echoes: tuple[np.ndarray, float] | None


class Song:
    def __init__(self, stems):
        self.stems = stems
        self.duration = max(stem.duration for stem in stems)
        echoes = [stem.echoes for stem in stems if stem.echoes]
        self.frames_per_second = max((per_second for _, per_second in echoes), default=0)
        onsets = [stem.onsets for stem in stems if stem.onsets is not None]
        self.onsets = add_up(onsets) if onsets else None
        self.beat = self.pulse = self.odd_meter = None
        if onsets:
            together = self.onsets.sum(axis=1)
            repetitions = find_echoes(together[:, None])
            self.pulse = self_likeness(repetitions)
            self.beat, _, _ = find_beat(together, repetitions, self.frames_per_second)
        if self.beat:
            beat, self.odd_meter = count_eighths(self.beat, self.pulse)
            self.beat = beat if self.odd_meter else self.beat
        self.likeness = self_likeness(add_up([values for values, _ in echoes])) if echoes else None

    def loudness(self, with_full_mix):
        sounding = [stem.energies for stem in self.stems if with_full_mix or not stem.is_full_mix]
        return integrated_loudness(add_up(sounding))

    def key(self):
        return measure_key([stem.note_use for stem in self.stems if stem.note_use is not None])

    def exact_tempo(self, bpm, is_sure):
        """All stems together tell what one leaves open: how six eighths are counted and, if it rests a lot, a little."""
        if self.beat is None:
            return bpm
        beat = 60 * self.frames_per_second / bpm
        if self.odd_meter or not is_sure:
            beat, _ = count_eighths(beat, self.pulse)
        octaves = np.round(np.log2(beat / self.beat))
        if abs(self.beat * 2**octaves / beat - 1) > SAME_TEMPO:
            return bpm
        return 60 * self.frames_per_second / (beat if octaves else self.beat)

    def keeps_tempo(self):
        if self.onsets is None:
            return None
        # The beats of an odd bar lie between those of the bar before.
        beat = self.beat / 2 if self.odd_meter else self.beat
        return keeps_tempo(self.onsets, beat, self.frames_per_second)

    def meter(self, bpm):
        if bpm is None or self.likeness is None:
            return None
        return self.odd_meter or measure_meter(self.likeness, 60 / bpm * self.frames_per_second)

    def sections(self, bpm, meter, deep):
        bar_seconds = 60 / (bpm or USUAL_BPM) * (meter.beats if meter else USUAL_BEATS)
        return measure_sections(self.stems, bar_seconds, self.duration, deep)


def add_up(series):
    """The sum of several series that begin together."""
    total = np.zeros((max(map(len, series)), *series[0].shape[1:]))
    for values in series:
        total[: len(values)] += values
    return total
