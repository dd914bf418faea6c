"""The tempo, from the moments at which something begins to sound."""

from __future__ import annotations

from dataclasses import dataclass

import numpy as np
from scipy import fft
from scipy.ndimage import maximum_filter1d, median_filter, uniform_filter1d

BAND_GROUPS = 8
TEMPOS = np.geomspace(40, 240, 1200)
# Most songs are counted at about 100, hardly any at half or double that.
USUAL_TEMPOS = -1.9 * np.log2(TEMPOS / 100) ** 2
SAME_TEMPO = 0.04
# Drums and plucked strings reach several times as much; what swells and fades stays well below.
LEAST_ONSET = 0.12
# Of the whole length; later, too little is left to compare.
LATEST_ECHO = 0.75
# What does not even come back after a bar has no beat.
LEAST_REPETITION = 0.1
# In frames; within so few, beats that differ by a percent stay together.
GRID_STEP = 100
# Shares of the rhythm that lie on halves and quarters of the beat; with less, its place in the file is not sure.
LEAST_HALVES, LEAST_QUARTERS = 0.2, 0.3


@dataclass
class Rhythm:
    bpm: float
    confidence: float
    methods_agree: bool
    # How far its beats lie after the nearest half beat that is counted from the start of the file.
    offset_seconds: float | None


def measure_rhythm(levels, frames_per_second):
    """The rhythm, its onsets by band and their echoes; none for sound without a pulse, or in which nothing strikes."""
    onsets = find_onsets(levels, frames_per_second)
    if len(onsets) < 4 * frames_per_second or np.percentile(onsets.max(axis=1), 99) < LEAST_ONSET:
        return None, None, None
    onsets = balance(onsets)
    echoes = find_echoes(onsets)
    together = onsets.sum(axis=1)
    beat, certainty, agree = find_beat(together, echoes, frames_per_second)
    if beat is None:
        return None, onsets, echoes
    offset = find_offset(together, beat)
    return Rhythm(
        bpm=60 * frames_per_second / beat,
        confidence=0.95 * certainty,
        methods_agree=agree,
        offset_seconds=None if offset is None else offset / frames_per_second,
    ), onsets, echoes


def find_beat(onsets, echoes, frames_per_second):
    """Its length in frames, how likely it is, and whether both methods agree; None for sound without a pulse."""
    likeness = self_likeness(echoes)
    tempo, certainty, agree = choose_tempo(onsets, likeness, frames_per_second)
    beat = 60 * frames_per_second / tempo
    if likeness_after(np.array([3, 4]) * beat, likeness).max() < LEAST_REPETITION:
        return None, 0, False
    return fit_beat(onsets, beat), certainty, agree


def choose_tempo(onsets, likeness, frames_per_second):
    """The likeliest tempo, how likely it is, and whether the second method alone hears it in that octave.

    Both methods answer in logarithms of likelihood, with weights fitted to pieces of known tempo.
    """
    pulsing = pulsation(onsets, frames_per_second)
    evidence = repetition(likeness, frames_per_second) + pulsing + USUAL_TEMPOS
    best = np.argmax(evidence)
    chances = np.exp(evidence - evidence[best])
    is_same = abs(TEMPOS / TEMPOS[best] - 1) < SAME_TEMPO
    octave = abs(np.log2(TEMPOS / TEMPOS[best])) < 0.5
    agree = bool(is_same[octave][np.argmax(pulsing[octave])])
    return TEMPOS[best], chances[is_same].sum() / chances.sum(), agree


def find_onsets(levels, frames_per_second):
    """How much louder each part of the spectrum gets from moment to moment, above what is usual around it."""
    loudness = np.log1p(10 * np.sqrt(levels / max(levels.max(), 1e-9)))
    rises = np.maximum(0, loudness[2:] - loudness[:-2])
    rises = rises.reshape(len(rises), BAND_GROUPS, -1).mean(axis=2)
    return np.maximum(0, rises - uniform_filter1d(rises, round(frames_per_second), axis=0))


def balance(onsets):
    """Lets quieter parts have their say beside the loudest, and forgives hands that are no machine's."""
    strength = np.sqrt((onsets**2).mean(axis=0))
    return uniform_filter1d(onsets / np.sqrt(strength + 0.1 * strength.max()), 3, axis=0)


def find_echoes(onsets):
    """How much of the rhythm comes back after every number of frames. Those of sounds that play together add up."""
    onsets = onsets - onsets.mean(axis=0)
    size = fft.next_fast_len(2 * len(onsets), real=True)
    spectrum = fft.rfft(onsets, size, axis=0)
    return fft.irfft((spectrum.real**2 + spectrum.imag**2).sum(axis=1), size)[: int(len(onsets) * LATEST_ECHO)]


def self_likeness(echoes):
    """How like itself the rhythm is after every number of frames: 1 for an exact repetition."""
    overlap = 1 - np.linspace(0, LATEST_ECHO, len(echoes), endpoint=False)
    return echoes / echoes[0] / overlap


def repetition(likeness, frames_per_second):
    """First method: a rhythm is like itself after a bar of four or three beats, and beats divide evenly."""
    near = maximum_filter1d(likeness, 3)

    def after(beats):
        return np.interp(beats * 60 * frames_per_second / TEMPOS, np.arange(len(near)), near, right=0)

    bar = np.maximum(after(4), 0.9 * after(3))
    return 12.5 * bar + 4 * after(1 / 2) + 6 * after(1 / 3) - 4.7 * after(3 / 4)


def pulsation(onsets, frames_per_second):
    """Second method: how strong a tempo and its multiples are in the spectrum of the onsets."""
    length = round(8 * frames_per_second)
    padded = np.pad(onsets, (0, max(0, length - len(onsets))))
    windows = np.lib.stride_tricks.sliding_window_view(padded, length)[:: length // 2]
    windows = (windows - windows.mean(axis=1, keepdims=True)) * np.hanning(length)
    spectrum = np.sqrt((np.abs(fft.rfft(windows, 8 * length)) ** 2).mean(axis=0))
    tempos = np.arange(len(spectrum)) * 60 * frames_per_second / (8 * length)
    strength = sum(np.interp(multiple * TEMPOS, tempos, spectrum) for multiple in range(1, 5))
    return 7 * np.log(strength / strength.max() + 0.01)


def fit_beat(onsets, beat):
    """The length near `beat` whose even grid meets the onsets best, from the first to the last."""
    onsets = onsets - onsets.mean()
    stretches = np.linspace(0.99, 1.01, 2001)
    frames = np.arange(len(onsets))
    starts = frames[::GRID_STEP]
    turns = -2j * np.pi / beat
    even, stretched = np.exp(turns * frames), np.exp(turns * np.outer(1 / stretches - 1, starts))
    fit = 0
    for parts in range(1, 5):
        steps = np.add.reduceat(onsets * even**parts, starts)
        fit += np.abs(stretched**parts @ steps) ** 2
    return beat * stretches[np.argmax(fit)]


def find_offset(onsets, beat):
    """Where the beats lie, to half a beat; None where that is not sure."""
    place = find_place(onsets - onsets.mean(), np.arange(1, len(onsets) + 1) / beat)
    return None if place is None else place * beat


def find_place(onsets, beats):
    """How far a rhythm lies behind the beats that are counted at its moments, to half of one; None for triplets and for
    soft sounds, which seem to begin late."""
    halves, thirds, quarters, sixths = (part_on_beats(onsets, parts * beats) for parts in (2, 3, 4, 6))
    whole = np.abs(onsets).sum()
    is_even = max(abs(halves), abs(quarters)) > max(abs(thirds), abs(sixths))
    if not is_even or abs(halves) < LEAST_HALVES * whole or abs(quarters) < LEAST_QUARTERS * whole:
        return None
    # The quarters tell it more exactly, and the halves which of them it is.
    place, quarter = np.angle(quarters) / 8 / np.pi, np.angle(halves) / 4 / np.pi
    place += round(4 * (quarter - place)) / 4
    return place - round(2 * place) / 2


def part_on_beats(onsets, beats):
    """What comes back with every beat: how much of the rhythm, as a length, and where in the beat, as an angle."""
    return onsets @ np.exp(2j * np.pi * beats)


def likeness_after(frames, likeness):
    """Forgives a rhythm that is a little early or late, or falls between two frames; 0 beyond the end."""
    forgiving = maximum_filter1d(uniform_filter1d(likeness, 3), 5)
    return np.interp(frames, np.arange(len(likeness)), forgiving, right=0)


def percussive_share(levels):
    """The share of the sound that is gone again within moments; what lasts longer is a note."""
    sparse = levels[::4]
    lasting = np.minimum(sparse, median_filter(sparse, (9, 1)))
    return 1 - float(lasting.sum() / sparse.sum())
